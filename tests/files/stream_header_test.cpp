#include "files/stream_header.h"

#include <gtest/gtest.h>

#include <string>

namespace qorin {
namespace {

TEST(StreamHeader, HasItsFieldsWhereReadersLook)
{
    using namespace std::string_literals;
    const std::string expected = "? VARNO FILE\0\0\0\0"
                                 "QSTREAM\0\0\0\0\0\0\0\0\0"
                                 "\1\0\0\0\3\0\0\0\0\0\0\0\0\0\0\0"
                                 "SixteenLettersA\0"s;
    const StreamHeader header = makeStreamHeader("QSTREAM", 1, 3, "SixteenLettersAndMore");
    EXPECT_EQ(std::string(header.begin(), header.end()), expected);
}

} // namespace
} // namespace qorin
