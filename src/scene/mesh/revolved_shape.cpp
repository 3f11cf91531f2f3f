#include "scene/mesh/revolved_shape.h"

#include "core/trace.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

// Ring 0 is the first outline, and each following one closes a band of faces. Face i of a band lies along the
// edge that ends at point i of the profile.
class Turning {
public:
    Turning(QorShape& shape, const Revolution& solid, float sweep)
        : shape_(shape),
          solid_(solid),
          points_(solid.profile.size()),
          slices_(static_cast<std::size_t>(solid.slices)),
          sweep_(sweep)
    {
    }

    void build()
    {
        addRing(0);
        for (std::size_t slice = 1; slice <= slices_; ++slice) {
            if (slice == slices_ && isClosed())
                rings_.push_back(rings_.front());
            else
                addRing(slice);
            addBand(slice);
        }
        if (solid_.smoothingAngle)
            smooth(*solid_.smoothingAngle);
    }

private:
    static constexpr std::uint32_t None = 0xFFFFFFFF; // between points on the axis there is no face
    using Row = std::vector<std::uint32_t>;

    bool isClosed() const { return sweep_ == TwoPi; }
    std::size_t before(std::size_t point) const { return point ? point - 1 : points_ - 1; }
    std::size_t after(std::size_t point) const { return point + 1 < points_ ? point + 1 : 0; }

    void addRing(std::size_t slice)
    {
        const float part = static_cast<float>(slice) / static_cast<float>(slices_);
        const float angle = Pi - sweep_ / 2 + part * sweep_;
        Row ring;
        for (std::size_t i = 0; i < points_; ++i) {
            const auto [radius, height] = solid_.profile[i];
            if (slice > 0 && radius == 0) {
                ring.push_back(rings_.front()[i]);
                continue;
            }
            ring.push_back(shape_.addVertex({radius * std::sin(angle), radius * std::cos(angle), height}));
            const float along = static_cast<float>(i) / static_cast<float>(points_ - 1);
            shape_.editVertices().back().texCoord = Vect2{0.75f - 2 * part, 2 * along + 0.25f};
        }
        rings_.push_back(std::move(ring));
    }

    void addBand(std::size_t slice)
    {
        const Row &previous = rings_[slice - 1], &current = rings_[slice];
        Row band;
        for (std::size_t i = 0; i < points_; ++i) {
            const std::size_t start = before(i);
            // Along the axis, two corners are one.
            std::array corners{current[start], previous[start], previous[i], current[i]};
            const auto end = std::unique(corners.begin(), corners.end());
            band.push_back(end - corners.begin() < 3 ? None : shape_.addFace({corners.begin(), end}));
        }
        bands_.push_back(std::move(band));
    }

    void smooth(float angle)
    {
        const std::vector<bool> isRound = markSmooth(solid_.profile, angle);
        const bool roundSlices = angle >= sweep_ / static_cast<float>(slices_);
        for (std::size_t slice = 0; slice < slices_; ++slice) {
            const Row& band = bands_[slice];
            for (std::size_t i = 0; i < points_; ++i)
                if (isRound[i])
                    link(band[i], band[after(i)]);
            if (!roundSlices || (slice + 1 == slices_ && !isClosed()))
                continue;
            const Row& next = bands_[(slice + 1) % slices_];
            for (std::size_t i = 0; i < points_; ++i) {
                link(band[i], next[i]);
                if (isRound[before(i)])
                    link(band[i], next[before(i)]);
                if (isRound[i])
                    link(band[i], next[after(i)]);
            }
        }
    }

    void link(std::uint32_t a, std::uint32_t b)
    {
        if (a != None && b != None && !shape_.getFaces()[a].hasNeighbour(b))
            shape_.linkFaces(a, b);
    }

    QorShape& shape_;
    const Revolution& solid_;
    const std::size_t points_, slices_;
    const float sweep_;
    std::vector<Row> rings_, bands_;
};

} // namespace

QorShape* buildRevolvedShape(QorUniverse& universe, const Revolution& solid)
{
    const float sweep = TwoPi - solid.sweep < 0.001f ? TwoPi : solid.sweep;
    if (solid.profile.size() < 2 || !(sweep > 0))
        return nullptr;
    if (solid.slices < 1 || sweep / static_cast<float>(solid.slices) >= Pi) {
        traceMessage("Genvol, Revolution: trop peu de tranches");
        return nullptr;
    }
    QorShape& shape = universe.shapes.add({});
    Turning(shape, solid, sweep).build();
    shape.touch();
    if (solid.centered)
        shape.centerZ();
    return &shape;
}

QorShape* buildSphereShape(QorUniverse& universe, float radius, int steps,
                           std::optional<float> smoothingAngle)
{
    if (steps < 2)
        return nullptr;
    // The rings lie in the middle of their steps, and the poles in the planes of the rings next to them.
    PointList profile{{}};
    for (int i = 0; i < steps; ++i) {
        const float latitude = (static_cast<float>(i) + 0.5f) * Pi / static_cast<float>(steps) - Pi / 2;
        profile.push_back({radius * std::cos(latitude), radius * std::sin(latitude)});
    }
    profile.push_back({0, profile.back().y});
    profile.front().y = profile[1].y;
    return buildRevolvedShape(universe, {profile, 2 * steps, TwoPi, smoothingAngle, true});
}

} // namespace qorin
