#include "core/angles.h"
#include "scene/texture_projection.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(TextureProjection, LaysPointsOnThePlane)
{
    const PointLanes points{{2, 5, 5, 0, 1, -3, 0, 0}, {3, 0, 0, 0, 0, 0, 7, 0}, {4, 1, -1, 2, 0, 0, 0, -2}};
    const float diagonal = std::atan2(4.0f, std::sqrt(13.0f)) / TwoPi, slope = std::atan2(1.0f, 5.0f) / TwoPi;
    const struct {
        const char* name;
        Lanes u, v;
    } cases[] = {
        {"ParaX", points.y, points.z},
        {"ParaY", {-2, -5, -5, 0, -1, 3, 0, 0}, points.z},
        {"ParaZ", points.y, {-2, -5, -5, 0, -1, 3, 0, 0}},
        {"PerpX", {std::atan2(4.0f, 3.0f) / TwoPi, 0.25f, -0.25f, 0.25f, 0.5f, 0.5f, 0, -0.25f}, points.x},
        {"PerpY", {std::atan2(-4.0f, 2.0f) / TwoPi, -slope, slope, -0.25f, 0, -0.5f, -0.5f, 0.25f}, points.y},
        {"PerpZ", {std::atan2(3.0f, 2.0f) / TwoPi, 0, 0, 0.5f, 0, 0.5f, 0.25f, 0.5f}, points.z},
        {"Spherical",
         {std::atan2(3.0f, 2.0f) / TwoPi, 0, 0, 0.5f, 0, 0.5f, 0.25f, 0.5f},
         {diagonal, slope, -slope, 0.25f, 0, 0, 0, -0.25f}},
    };
    for (const auto& each : cases) {
        const PlaneLanes places = findKind(textureProjections(), each.name).project(points);
        for (std::size_t i = 0; i < LaneCount; ++i) {
            EXPECT_NEAR(places.x[i], each.u[i], 1e-7f) << each.name << ' ' << i;
            EXPECT_NEAR(places.y[i], each.v[i], 1e-7f) << each.name << ' ' << i;
        }
    }
}

TEST(TextureProjection, RunsEvenlyAroundAnAxis)
{
    const ProjectionParmizer& aroundZ = findKind(textureProjections(), "PerpZ");
    for (float angle = -3.14f; angle < 3.14f; angle += 0.001f) {
        PointLanes points{};
        points.x[5] = 100 * std::cos(angle);
        points.y[5] = 100 * std::sin(angle);
        ASSERT_NEAR(aroundZ.project(points).x[5], angle / TwoPi, 1e-7f);
    }
}

} // namespace
} // namespace qorin
