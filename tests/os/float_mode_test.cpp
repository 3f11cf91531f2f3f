#include "os/float_mode.h"

#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>
#include <limits>

namespace qorin {
namespace {

#if defined(__x86_64__)
TEST(FloatMode, FlushesDenormalsAndGivesTheModeBack)
{
    const volatile float smallest = std::numeric_limits<float>::min();
    const volatile float denormal = smallest / 2, many = 16, half = 2.5f;

    std::fesetround(FE_DOWNWARD);
    {
        const FloatModeGuard guard;
        {
            const FloatModeGuard inner;
        }
        EXPECT_EQ(smallest / 2, 0) << "as a result";
        EXPECT_EQ(denormal * many, 0) << "as an operand";
        EXPECT_EQ(std::lrint(half + 0.25f), 3) << "rounds to nearest";
    }
    EXPECT_NE(denormal * many, 0);
    EXPECT_EQ(std::lrint(half + 0.25f), 2);
    std::fesetround(FE_TONEAREST);
}
#endif

} // namespace
} // namespace qorin
