#include "core/shared_map.h"
#include "tests/dice.h"

#include <gtest/gtest.h>

#include <map>
#include <vector>

namespace qorin {
namespace {

using Map = SharedMap<int>; // 0 for none

std::map<std::uint64_t, int> contentOf(const Map& map)
{
    std::map<std::uint64_t, int> content;
    Map::compare({}, map, [&](std::uint64_t key, int, int value) { content[key] = value; });
    return content;
}

// Copies are taken all the way, and each has to stay as it was then.
TEST(SharedMapTest, KeepsEachCopyAsItWas)
{
    Dice dice;
    Map map;
    std::map<std::uint64_t, int> expected;
    std::vector<std::pair<Map, std::map<std::uint64_t, int>>> copies;
    for (int i = 1; i <= 5000; ++i) {
        std::uint64_t key = static_cast<std::uint64_t>(dice.below(300));
        if (dice.below(10) == 0)
            key = ~key << dice.below(40);
        if (dice.below(3) == 0) {
            map.erase(key);
            expected.erase(key);
        } else {
            map.set(key, i);
            expected[key] = i;
        }
        EXPECT_EQ(map.find(key), expected.contains(key) ? i : 0);
        if (dice.below(100) == 0)
            copies.emplace_back(map, expected);
    }
    for (const auto& [copy, content] : copies)
        EXPECT_EQ(contentOf(copy), content);
    EXPECT_EQ(contentOf(map), expected);

    const Map& before = copies[copies.size() / 2].first;
    std::map<std::uint64_t, int> rebuilt = contentOf(before);
    Map::compare(before, map, [&](std::uint64_t key, int then, int now) {
        EXPECT_EQ(then, before.find(key));
        EXPECT_NE(then, now);
        if (now)
            rebuilt[key] = now;
        else
            rebuilt.erase(key);
    });
    EXPECT_EQ(rebuilt, expected);
}

TEST(SharedMapTest, MergesWhatTwoHaveChanged)
{
    Dice dice;
    for (int round = 0; round < 200; ++round) {
        const std::uint64_t keys = std::uint64_t{1} << (1 + dice.below(20));
        const auto change = [&](Map map, int count) {
            for (int i = 0; i < count; ++i)
                map.set(static_cast<std::uint64_t>(dice.below(1000)) % keys, dice.below(4)); // 0 for none
            return map;
        };
        const Map before = change({}, dice.below(300)), after = change(before, dice.below(30)),
                  mine = change(before, dice.below(30));
        std::map<std::uint64_t, int> expected;
        for (std::uint64_t key = 0; key < 1000; ++key) {
            const int own = mine.find(key), merged = own == before.find(key) ? after.find(key) : own;
            if (merged)
                expected[key] = merged;
        }
        EXPECT_EQ(contentOf(Map::merge(mine, before, after)), expected);
    }
}

} // namespace
} // namespace qorin
