#include "core/angles.h"
#include "scene/camera.h"

#include <gtest/gtest.h>

#include <cmath>

namespace qorin {
namespace {

TEST(Camera, KeepsItsLimitsAndCountsChanges)
{
    VisuParamsAttributes camera;
    EXPECT_TRUE(camera.setFocalLength(100));
    EXPECT_EQ(camera.getFocalLength(), 125);
    EXPECT_FALSE(camera.setFocalLength(3));
    EXPECT_TRUE(camera.setPosition({2e13f, 0, 0}));
    EXPECT_EQ(camera.getPosition().x, 1e13f);
    EXPECT_FALSE(camera.setViewWidth(500));
    EXPECT_EQ(camera.getChangeCount(), 2);
    camera.resetToDefault();
    EXPECT_EQ(camera.getFocalLength(), 350);
    EXPECT_EQ(camera.getChangeCount(), 3);
}

TEST(Camera, SeesTheSameAngleInEveryPicture)
{
    VisuParamsAttributes camera;
    for (const float size : {1.0f, 500.0f, 3000.0f})
        EXPECT_NEAR(camera.fieldOfView(size), 1.2405f, 1e-4f);
    camera.setFieldOfView(800, Pi / 2);
    EXPECT_NEAR(camera.getFocalLength(), 250, 1e-3f);
}

TEST(Camera, LooksAlongItsDirection)
{
    VisuParamsAttributes camera;
    camera.setViewWidth(1000);
    // From its place on the x axis the camera sees the origin straight ahead, at half the size.
    const Vect3 ahead = Vect3{0, 0, 0} * camera.viewTransform();
    EXPECT_TRUE(vectorsNear(ahead, {0, 0, 100}, 1e-3f));
}

TEST(Camera, DrawsNothingTooNear)
{
    VisuParamsAttributes camera;
    camera.setClipDistance(2);
    EXPECT_FLOAT_EQ(camera.nearDistance(1000), 0.01f);
    camera.setFrontClip(true);
    EXPECT_FLOAT_EQ(camera.nearDistance(1000), 2);
    camera.setClipDistance(0.001f);
    EXPECT_FLOAT_EQ(camera.nearDistance(1000), 0.01f);
}

} // namespace
} // namespace qorin
