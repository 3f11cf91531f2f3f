#include "render/filter_kernel.h"
#include "render/filters.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(Filters, FadeFromOneToNothingAtTheirRadius)
{
    const auto check = [](const auto& filter, float atTheRadius) {
        EXPECT_EQ(filter(0), 1);
        EXPECT_NEAR(filter(2.4999f), atTheRadius, 1e-5f);
        EXPECT_EQ(filter(-1), filter(1));
    };
    check(GaussianFilter(2.5f), 0.001f);
    check(LanczosFilter(2.5f, 2), 0);
    check(LanczosFilter(2.5f, 3), 0);
    check(RaisedCosineFilter(2.5f), 0.001f);
    EXPECT_EQ(LanczosFilter(2.5f, 3)(2.6f), 0);
    EXPECT_EQ(RaisedCosineFilter(2.5f)(2.5f), 0);
    EXPECT_NEAR(LanczosFilter(2, 2)(0.5f), 0.5731592f, 1e-6f); // 2 sin(pi/2) sin(pi/4) / (pi/2)^2
}

// A corner, an edge and a middle cell, worked out from the distances 1.5 sqrt 2, sqrt 2.5 and sqrt 0.5.
TEST(FilterKernel, SamplesAFilterAndAddsUpToOne)
{
    const auto weights = FilterKernel(GaussianFilter(2.5f)).weights();
    EXPECT_NEAR(weights[0], 0.00244f, 5e-6f);
    EXPECT_NEAR(weights[1], 0.02226f, 5e-6f);
    EXPECT_NEAR(weights[5], 0.20303f, 5e-6f);
    for (std::size_t i = 0; i < 16; ++i)
        EXPECT_EQ(weights[i], weights[15 - i]) << i;
    for (const FilterKernel& kernel : {FilterKernel(), FilterKernel(LanczosFilter(1.5f, 3))})
        EXPECT_NEAR(std::accumulate(kernel.weights().begin(), kernel.weights().end(), 0.0), 1, 1e-6);
}

TEST(FilterKernel, AFilterTooNarrowForAnySampleLeavesTheBox)
{
    EXPECT_EQ(FilterKernel(RaisedCosineFilter(0.1f)).weights(), FilterKernel().weights());
}

} // namespace
} // namespace qorin
