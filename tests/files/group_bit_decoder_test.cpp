#include "files/group_bit_decoder.h"
#include "tests/bit_text.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

std::vector<std::int32_t> decodeAll(std::string_view bits)
{
    ByteWriter stored;
    storeBits(stored, bits);
    ByteReader reader(stored.bytes());
    std::vector<std::int32_t> numbers;
    for (GroupBitDecoder decoder{BitStream(reader)}; !decoder.atEnd();)
        numbers.push_back(decoder.decode());
    return numbers;
}

TEST(GroupBitDecoder, ReadsNumbersOfTheGroupsLengthAndOfTheirOwn)
{
    EXPECT_THAT(decodeAll(""), testing::IsEmpty());

    // Two bits state a length, most have the length 2; 1, -1 and a 0 of its own length.
    EXPECT_THAT(decodeAll("00 01  1 0  1 1  0 00"), testing::ElementsAre(1, -1, 0));

    // The longest number: five bits state a length, and 30 follow the highest one.
    EXPECT_THAT(decodeAll("11 11111  1 111111111111111111111111111111  0 11000 00"),
                testing::ElementsAre(-0x3fffffff, 2));

    // The code 1 is a second form of 0. What breaks off goes on with zeros.
    EXPECT_THAT(decodeAll("10 100  1  0 001 1"), testing::ElementsAre(0, -4));
}

TEST(GroupBitDecoder, StartsANewGroupAfter24Numbers)
{
    std::vector<std::int32_t> expected(24, 0);
    expected.push_back(-1);
    EXPECT_EQ(decodeAll("00 00  111111111111 111111111111  00 01  1 1"), expected);
}

} // namespace
} // namespace qorin
