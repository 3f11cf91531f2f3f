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

} // namespace
} // namespace qorin
