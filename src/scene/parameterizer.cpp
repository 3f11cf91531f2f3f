#include "scene/parameterizer.h"

namespace qorin {

namespace {

float x(float x, float, float) { return x; }
float y(float, float y, float) { return y; }
float z(float, float, float z) { return z; }
float fromX(float, float y, float z) { return std::sqrt(y * y + z * z); }
float fromY(float x, float, float z) { return std::sqrt(x * x + z * z); }
float fromZ(float x, float y, float) { return std::sqrt(x * x + y * y); }
float fromOrigin(float x, float y, float z) { return std::sqrt(x * x + y * y + z * z); }

template <float parameter(float x, float y, float z)>
Lanes ofEach(const PointLanes& points)
{
    Lanes result;
    for (std::size_t lane = 0; lane < LaneCount; ++lane)
        result[lane] = parameter(points.x[lane], points.y[lane], points.z[lane]);
    return result;
}

constexpr Parameterizer Parameterizers[] = {
    {"ParaX", "X", ofEach<x>},
    {"ParaY", "Y", ofEach<y>},
    {"ParaZ", "Z", ofEach<z>},
    {"PerpX", "WrapX", ofEach<fromX>},
    {"PerpY", "WrapY", ofEach<fromY>},
    {"PerpZ", "WrapZ", ofEach<fromZ>},
    {"FromOrg", "Spherical", ofEach<fromOrigin>},
    {"None", "Null", nullptr},
};

} // namespace

std::span<const Parameterizer> parameterizers() { return Parameterizers; }

} // namespace qorin
