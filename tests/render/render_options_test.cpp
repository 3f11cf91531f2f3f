#include "render/render_options.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(RenderOptions, ChangeTheTonesAndTheFilterOfTheNextFrame)
{
    RenderOptions options;
    options.setGamma(0.05f);
    EXPECT_EQ(options.getGamma(), 0.1f);
    EXPECT_EQ(options.getToneTable().bytes()[2048], 0); // a half to the power of ten
    options.setGamma(1);
    options.setBrightness(0.5f);
    EXPECT_EQ(options.getToneTable().bytes()[4095], 128);

    const auto box = options.getFilterKernel().weights();
    options.setAntialiasingFilterRadius(1);
    EXPECT_EQ(options.getAntialiasingFilterRadius(), 1.5f);
    EXPECT_EQ(options.getFilterKernel().weights(), box);
    options.setAntialiasingFilter(RenderOptions::Gaussian);
    const auto gaussian = options.getFilterKernel().weights();
    EXPECT_NE(gaussian, box);
    options.setAntialiasingFilter(17);
    EXPECT_EQ(options.getFilterKernel().weights(), gaussian);
}

TEST(RenderOptions, CountOnlyWhatChanges)
{
    RenderOptions options;
    options.setGamma(1);
    options.setReflections(true);
    options.setAntialiasingSensitivity(NAN); // stays within 0 and 1
    EXPECT_EQ(options.getAntialiasingSensitivity(), 0);
    EXPECT_EQ(options.getChangeCount(), 1);
    options.setAntialiasingFilter(RenderOptions::RaisedCosine);
    options.setBumpMapping(false);
    EXPECT_EQ(options.getChangeCount(), 3);
}

TEST(RenderOptions, TheMoreSensitiveTheLowerTheThreshold)
{
    RenderOptions options;
    EXPECT_NEAR(options.getRefinementThreshold(), 0.26496f, 1e-5f);
    options.setAntialiasingSensitivity(0);
    EXPECT_FLOAT_EQ(options.getRefinementThreshold(), 1);
    options.setAntialiasingSensitivity(1);
    EXPECT_EQ(options.getRefinementThreshold(), 0);
}

} // namespace
} // namespace qorin
