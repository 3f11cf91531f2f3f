#include "scene/perlin_noise.h"

#include "core/random.h"

#include <numeric>
#include <utility>

namespace qorin {

namespace {

constexpr int Period = 4096;

// A corner finds its direction by chaining its three whole coordinates through the permutation. The
// directions stand in the order of the last link, which saves looking that one up.
struct NoiseTables {
    NoiseTables();

    std::array<std::uint16_t, Period> permutation;
    std::array<Vect3, Period> directions;
};

// Evenly spread over the sphere, as what falls beside it is drawn again.
Vect3 drawDirection(NoiseSequence& random)
{
    for (;;) {
        const float x = 2 * random.randomSigned(), y = 2 * random.randomSigned(),
                    z = 2 * random.randomSigned();
        const Vect3 direction{x, y, z};
        if (length(direction) <= 1)
            return normalised(direction);
    }
}

NoiseTables::NoiseTables()
{
    constexpr std::uint32_t Seed = 24; // another one would change the look of stored scenes
    NoiseSequence random(Seed);

    std::iota(permutation.begin(), permutation.end(), std::uint16_t{0});
    for (std::uint16_t& entry : permutation)
        std::swap(entry, permutation[static_cast<std::size_t>(random.next() % Period)]);

    std::array<Vect3, Period> drawn;
    for (Vect3& direction : drawn)
        direction = drawDirection(random);
    for (std::size_t i = 0; i < Period; ++i)
        directions[i] = drawn[permutation[i]];
}

// Made while the library is loaded, before there is a worker to read it.
const NoiseTables Tables;

// How much a corner counts at a distance from 0 to 1 along an axis.
float cornerWeight(float distance) { return (2 * distance - 3) * distance * distance + 1; }

// Where positions lie along one axis: in which cubes, and how the corners before and behind them count there.
struct AxisPlaces {
    explicit AxisPlaces(const Lanes& positions)
    {
        for (std::size_t lane = 0; lane < LaneCount; ++lane) {
            // Floats from the limits on are multiples of the period, and what is no number may as well be.
            constexpr Range Limits{-0x1p35f, 0x1p35f};
            const float position = Limits.clamp(positions[lane]);
            const int periods = static_cast<int>(position / Period);
            const float inPeriod = position - static_cast<float>(periods) * Period;
            const int towardsZero = static_cast<int>(inPeriod);
            const int cube = towardsZero - (inPeriod < static_cast<float>(towardsZero));
            const float offset = inPeriod - static_cast<float>(cube); // 0 to 1
            cubes[lane] = cube;
            offsets[0][lane] = offset;
            offsets[1][lane] = offset - 1;
            weights[0][lane] = cornerWeight(offset);
            weights[1][lane] = cornerWeight(1 - offset);
        }
    }

    std::array<int, LaneCount> cubes;
    std::array<Lanes, 2> offsets; // from the corner before, and from the one behind
    std::array<Lanes, 2> weights;
};

std::size_t wrapped(int index) { return static_cast<std::size_t>(index & (Period - 1)); }

} // namespace

Lanes perlinNoise(const PointLanes& points)
{
    const AxisPlaces x(points.x), y(points.y), z(points.z);

    std::array<Vect3, LaneCount> directions[2][2][2];
    for (std::size_t lane = 0; lane < LaneCount; ++lane) {
        for (int k = 0; k < 2; ++k) {
            const int linkZ = Tables.permutation[wrapped(z.cubes[lane] + k)];
            for (int j = 0; j < 2; ++j) {
                const int linkY = Tables.permutation[wrapped(y.cubes[lane] + j + linkZ)];
                for (int i = 0; i < 2; ++i)
                    directions[k][j][i][lane] = Tables.directions[wrapped(x.cubes[lane] + i + linkY)];
            }
        }
    }

    Lanes values;
    values.fill(0.5f);
    for (int k = 0; k < 2; ++k)
        for (int j = 0; j < 2; ++j)
            for (int i = 0; i < 2; ++i)
                for (std::size_t lane = 0; lane < LaneCount; ++lane)
                    values[lane] += x.weights[i][lane] * y.weights[j][lane] * z.weights[k][lane] *
                                    (x.offsets[i][lane] * directions[k][j][i][lane].x +
                                     y.offsets[j][lane] * directions[k][j][i][lane].y +
                                     z.offsets[k][lane] * directions[k][j][i][lane].z);
    for (float& value : values)
        value = Range{0, 1}.clamp(value);
    return values;
}

} // namespace qorin
