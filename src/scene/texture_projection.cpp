#include "scene/texture_projection.h"

#include "core/angles.h"

namespace qorin {

namespace {

// The angles of points of the plane, in turns from -0.5 to 0.5. Each is that of the smaller coordinate over
// the larger one, up to an eighth of a turn, mirrored into place. So far the polynomial is right to the
// seventh digit. A library's arc tangent takes one point at a time.
Lanes turns(const Lanes& x, const Lanes& y)
{
    Lanes result;
    for (std::size_t lane = 0; lane < LaneCount; ++lane) {
        const float width = std::abs(x[lane]), height = std::abs(y[lane]);
        const bool isSteep = height > width;
        const float larger = isSteep ? height : width, smaller = isSteep ? width : height;
        const float slope = larger > 0 ? smaller / larger : 0, s = slope * slope;
        const float sum =
            s * (-0.3333314528f +
                 s * (0.1999355085f +
                      s * (-0.1420889944f +
                           s * (0.1065626393f +
                                s * (-0.0752896400f +
                                     s * (0.0429096138f + s * (-0.0161657367f + s * 0.0028662257f)))))));
        const float eighth = (slope + slope * sum) / TwoPi;
        const float quarter = isSteep ? 0.25f - eighth : eighth;
        result[lane] = std::copysign(x[lane] > 0 ? quarter : 0.5f - quarter, y[lane]);
    }
    return result;
}

PlaneLanes alongX(const PointLanes& p) { return {p.y, p.z}; }
PlaneLanes alongY(const PointLanes& p) { return {p.x * -1, p.z}; }
PlaneLanes alongZ(const PointLanes& p) { return {p.y, p.x * -1}; }
PlaneLanes aroundX(const PointLanes& p) { return {turns(p.y, p.z), p.x}; }
PlaneLanes aroundY(const PointLanes& p) { return {turns(p.x, p.z * -1), p.y}; }
PlaneLanes aroundZ(const PointLanes& p) { return {turns(p.x, p.y), p.z}; }

PlaneLanes spherical(const PointLanes& p)
{
    Lanes fromAxis;
    for (std::size_t lane = 0; lane < LaneCount; ++lane)
        fromAxis[lane] = std::sqrt(p.x[lane] * p.x[lane] + p.y[lane] * p.y[lane]);
    return {turns(p.x, p.y), turns(fromAxis, p.z)};
}

constexpr ProjectionParmizer Projections[] = {
    {"ParaX", 1, {0, 0, 1}, alongX},        {"ParaY", 2, {0, 0, 1}, alongY},
    {"ParaZ", 3, {-1, 0, 0}, alongZ},       {"PerpX", 4, {1, 0, 0}, aroundX},
    {"PerpY", 5, {0, 1, 0}, aroundY},       {"PerpZ", 6, {0, 0, 1}, aroundZ},
    {"Spherical", 7, {0, 0, 1}, spherical},
};

} // namespace

std::span<const ProjectionParmizer> textureProjections() { return Projections; }

} // namespace qorin
