#include "core/bit_stream.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(BitStream, GivesBackFieldsOfEveryWidth)
{
    BitWriter writer;
    std::uint32_t field = 1;
    for (unsigned width = 0; width <= 32; ++width)
        writer.write(field *= 2654435769u, width); // the bits above the width must not get in
    ByteWriter out;
    writer.store(out);
    ASSERT_EQ(out.bytes().size(), 4u + 528 / 8);

    ByteReader reader(out.bytes());
    BitStream stream(reader);
    EXPECT_TRUE(reader.atEnd());
    field = 1;
    for (unsigned width = 0; width <= 32; ++width) {
        field *= 2654435769u;
        EXPECT_EQ(stream.take(width), field & ((std::uint64_t{1} << width) - 1)) << width;
    }
    EXPECT_TRUE(stream.atEnd());
}

TEST(BitStream, EndsWithZerosAndNotWithOtherBitsOfTheLastByte)
{
    // 68 bits, so that the first 64 can be read in one piece and the last ones cannot.
    std::vector<std::uint8_t> bytes(4 + 9, 0xff);
    bytes[0] = 68, bytes[1] = bytes[2] = bytes[3] = 0;
    ByteReader reader(bytes);
    BitStream stream(reader);
    stream.take(32);
    stream.take(28);
    EXPECT_EQ(stream.take(16), 0xffu);
    EXPECT_TRUE(stream.atEnd());
    EXPECT_EQ(stream.take(16), 0u);

    bytes[0] = 73; // a byte more than there is
    ByteReader tooShort(bytes);
    EXPECT_THROW(BitStream{tooShort}, Exception);
}

} // namespace
} // namespace qorin
