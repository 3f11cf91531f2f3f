#include "pictures/block_coder.h"
#include "tests/bit_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace qorin {
namespace {

// The block that has this one frequency, from the definition of the transform.
Block wave(int position, float size)
{
    const auto cosine = [](int place, int frequency) {
        return std::cos((2 * place + 1) * frequency * std::numbers::pi / 16) *
               (frequency == 0 ? std::sqrt(0.125) : 0.5);
    };
    Block block;
    for (int i = 0; i < 64; ++i)
        block.values[i] =
            static_cast<float>(size * cosine(i / 8, position / 8) * cosine(i % 8, position % 8));
    return block;
}

TEST(BlockTransform, TurnsEachWaveIntoItsFrequencyAndBack)
{
    for (int position = 0; position < 64; ++position) {
        const Block expected = wave(position, 3);
        Block block = expected;
        forwardDct8x8(block);
        for (int i = 0; i < 64; ++i)
            ASSERT_NEAR(block.values[i], i == position ? 3 : 0, 1e-5) << position << ", " << i;

        block = {};
        block.values[position] = 3;
        inverseDct8x8(block, position / 8);
        for (int i = 0; i < 64; ++i)
            ASSERT_NEAR(block.values[i], expected.values[i], 1e-5) << position << ", " << i;
    }
}

TEST(QuantTable, GrowsFinerWithTheQuality)
{
    const struct {
        float quality;
        int level;
        float mean, slowest, fastest;
    } cases[] = {
        {1, 3, 512, 512, 512},
        {7, 3, 512, 512, 512},
        {0, 2, 51.2f, 512 / 56.0f, 512 / 496.0f},
        {NAN, 2, 51.2f, 512 / 56.0f, 512 / 496.0f},
        {0, 1, 32, 256 / 56.0f, 256 / 496.0f},
        {0.2f, 1, 32, 256 / 23.0f, 256 / 199.0f},
    };
    for (const auto& c : cases) {
        const QuantTable table = makeQuantTable(c.quality, c.level);
        EXPECT_FLOAT_EQ(table.scale[0], c.mean) << c.quality;
        EXPECT_FLOAT_EQ(table.scale[1], c.slowest) << c.quality;
        EXPECT_FLOAT_EQ(table.scale[63], c.fastest) << c.quality;
        EXPECT_FLOAT_EQ(table.inverse[63], 1 / c.fastest) << c.quality;
    }
}

// Three blocks whose codes were written down by hand: the frequencies 2, 0, 0, -1, 4 and 12 in zigzag order;
// nothing at all; and the mean of the first again, alone.
struct BlockCodes : testing::Test {
    const QuantTable table = makeQuantTable(1, 3);
    ByteWriter stored;

    BlockCodes()
    {
        storeBits(stored, "00 1 01 11  1  010"); // 6, 0, 1
        storeBits(stored, "0 1 1");
        storeBits(stored, "1 1  0 00100  0 000 0000");
        storeBits(stored, "010");
        storeBits(stored, "1 0 010  0");
    }

    Block firstBlock() const
    {
        Block sum{};
        const struct {
            int position;
            float number;
        } frequencies[] = {{0, 2}, {16, -1}, {9, 4}, {2, 12}};
        for (const auto& frequency : frequencies) {
            const Block part = wave(frequency.position, frequency.number / 512);
            for (int i = 0; i < 64; ++i)
                sum.values[i] += part.values[i];
        }
        return sum;
    }
};

TEST_F(BlockCodes, AreWritten)
{
    PlaneWriters writers;
    for (Block block : {firstBlock(), Block{}, wave(0, 2 / 512.0f)})
        encodeBlock(table, block, writers);
    ByteWriter out;
    writers.store(out);
    EXPECT_EQ(out.bytes(), stored.bytes());
}

TEST_F(BlockCodes, AreRead)
{
    ByteReader reader(stored.bytes());
    PlaneReaders readers(reader);
    for (const Block& expected : {firstBlock(), Block{}, wave(0, 2 / 512.0f)}) {
        Block block;
        decodeBlock(table, readers, block);
        for (int i = 0; i < 64; ++i)
            ASSERT_NEAR(block.values[i], expected.values[i], 1e-6) << i;
    }
}

TEST(BlockCoder, RefusesWhatDoesNotFitInABlock)
{
    const struct {
        const char* counts;
        const char* runs;
        bool fits;
    } cases[] = {
        {"000 0110 101011", "000 0110 010011",
         true}, // 64 frequencies, 62 zeros between the first and the last
        {"000 0110 011011", "000 0110 010011", false}, // 65 frequencies
        {"000 0110 101011", "000 0110 001011", false}, // 64 zeros
    };
    for (const auto& c : cases) {
        ByteWriter stored;
        for (const char* bits : {c.counts, "", "", c.runs, ""})
            storeBits(stored, bits);
        ByteReader reader(stored.bytes());
        PlaneReaders readers(reader);
        Block block;
        if (c.fits)
            EXPECT_NO_THROW(decodeBlock(makeQuantTable(1, 3), readers, block)) << c.counts << " " << c.runs;
        else
            EXPECT_THROW(decodeBlock(makeQuantTable(1, 3), readers, block), Exception)
                << c.counts << " " << c.runs;
    }
}

} // namespace
} // namespace qorin
