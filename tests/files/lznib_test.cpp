#include "files/lznib.h"
#include "tests/dice.h"

#include <gtest/gtest.h>

namespace qorin {

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes bytesOf(std::string_view text) { return Bytes(text.begin(), text.end()); }

// Packed bytes that other programs have written, and read.
TEST(LznibTest, WritesAndReadsTheKnownForm)
{
    const struct {
        Bytes plain, packed;
    } cases[] = {
        {{0x61}, {0x61, 0xFF}},
        {Bytes(5000, 0), {0x00, 0xFF, 0x00, 0xFF, 0x6F, 0x27, 0x01}},
        {bytesOf("abcabcabcabcabcabc"), {0x61, 0x3F, 0x62, 0x63, 0x04, 0x0C}},
    };
    for (const auto& [plain, packed] : cases) {
        EXPECT_EQ(packLznib(plain), packed);
        EXPECT_EQ(unpackLznib(packed, plain.size()), plain);
    }
}

// Bytes that repeat what stood at many distances, beside others that never repeat.
Bytes mixture(std::size_t size, unsigned seed)
{
    Dice dice(seed);
    Bytes bytes;
    while (bytes.size() < size) {
        const std::uint32_t length = 1 + dice.below(dice.below(10) ? 40 : 70000);
        const bool isNew = bytes.empty() || dice.below(4) == 0;
        const std::size_t from = isNew ? 0 : dice.below(static_cast<std::uint32_t>(bytes.size()));
        for (std::uint32_t i = 0; i < length; ++i)
            bytes.push_back(isNew ? static_cast<std::uint8_t>(dice.below(256)) : bytes[from + i]);
    }
    bytes.resize(size);
    return bytes;
}

TEST(LznibTest, GivesBackWhatWasPacked)
{
    for (const std::size_t size : {2, 9, 10, 2175, 2176, 2177, 2200, 300000, 900000}) {
        const Bytes plain = mixture(size, static_cast<unsigned>(size));
        const Bytes packed = packLznib(plain);
        EXPECT_EQ(unpackLznib(packed, plain.size()), plain) << size;
        EXPECT_LE(packed.size(), plain.size() + (plain.size() + 7) / 8 + 33) << size;
    }
}

TEST(LznibTest, StoresWhatNeverRepeatsAsItIs)
{
    Dice dice(1);
    Bytes noise(200000);
    for (std::uint8_t& byte : noise)
        byte = static_cast<std::uint8_t>(dice.below(256));
    const Bytes packed = packLznib(noise);
    EXPECT_LT(packed.size(), noise.size() + 200);
    EXPECT_EQ(unpackLznib(packed, noise.size()), noise);
}

TEST(LznibTest, GivesBackWhatStandsBeforeTheDamage)
{
    EXPECT_EQ(unpackLznib({}, 1), Bytes());
    EXPECT_EQ(unpackLznib(Bytes{0x61, 0xFF, 0x04, 0x0C}, 18), Bytes{0x61}); // from before the beginning
    const Bytes plain = mixture(70000, 7), packed = packLznib(plain);
    EXPECT_EQ(unpackLznib(packed, plain.size() + 1), plain);
    std::size_t last = 0;
    for (std::size_t length = 0; length < packed.size(); length += 7) {
        const Bytes start = unpackLznib(std::span(packed).first(length), plain.size());
        EXPECT_TRUE(std::ranges::equal(start, std::span(plain).first(start.size()))) << length;
        EXPECT_GE(start.size(), last) << length;
        last = start.size();
    }
    EXPECT_GT(last, plain.size() / 2);
}

} // namespace

} // namespace qorin
