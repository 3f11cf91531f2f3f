#include "core/random.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// The values of the published generators: another sequence would show other noise in stored scenes.
TEST(Random, TheSequencesAreTheSameEverywhere)
{
    RandomSequence sequence;
    EXPECT_EQ(sequence.nextUnit(), 16807.0f / 2147483648.0f);
    EXPECT_EQ(sequence.nextUnit(), 282475249.0f / 2147483648.0f);
    EXPECT_EQ(sequence.nextCentered(), 1622650073.0f / 2147483648.0f - 0.5f);

    NoiseSequence noise(1);
    for (const int expected : {41, 18467, 6334, 26500, 19169})
        EXPECT_EQ(noise.next(), expected);
}

TEST(Random, ValuesStayInTheirRange)
{
    for (const float value : randomTable(1999))
        ASSERT_TRUE(value >= -0.5f && value <= 0.5f) << value;
    NoiseSequence noise(24);
    for (int i = 0; i < 10000; ++i) {
        const float centered = noise.randomSigned(), unit = noise.randomUnit();
        ASSERT_TRUE(centered >= -0.5f && centered <= 0.5f && unit >= 0 && unit <= 1)
            << centered << ' ' << unit;
    }
}

} // namespace
} // namespace qorin
