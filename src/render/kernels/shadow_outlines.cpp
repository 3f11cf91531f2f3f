#include "render/kernels/shadow_outlines.h"

#include "render/kernels/blocks.h"
#include "render/kernels/caster_search.h"
#include "render/kernels/highlights.h"

namespace qorin::QORIN_LEVEL {

namespace {

// The part of a face that lies in the tile, as what a light shines on.
class FaceInLight {
public:
    FaceInLight(const FrameData& frame, const TilePlace& tile, std::uint32_t sun, std::int32_t number,
                TileMemory& memory)
        : frame_(frame),
          tile_(tile),
          casters_(frame.realLights->casters),
          light_(frame.realLights->lights[sun]),
          sun_(static_cast<std::uint8_t>(1u << sun)),
          run_(memory.seen.runs[number]),
          shadows_(memory.seen.shadows.faces[number]),
          memory_(memory),
          own_(frame.view, casters_, *run_.shape)
    {
        cutOut();
        placeCorners();
    }

    FaceShade find()
    {
        const std::int32_t others = shadows_.outlines; // of another sun
        if (getsLight())
            CasterSearch<FaceInLight>(casters_, light_, *this).search();
        if (shade_ != FaceShade::Divided)
            shadows_.outlines = others;
        return shade_;
    }

    // What the search asks.
    const Vector<float>& low() const { return low_; }
    const Vector<float>& high() const { return high_; }
    float slack() const { return size_ * SlackShare; }
    float gap() const { return size_ * GapShare; }
    bool isOwn() const { return isOwn_; }
    bool wantsWidths() const { return false; }
    bool narrow() { return false; }
    bool isDark() const { return shade_ == FaceShade::Dark || shade_ == FaceShade::ByRays; }

    F8 most(const Vector<F8>& v) const
    {
        F8 highest = dot(rays_[0], v);
        for (int i = 1; i < count_; ++i)
            highest = max(dot(rays_[i], v), highest);
        return highest;
    }

    bool take(const PlacedShape& shape)
    {
        caster_ = &shape;
        isOwn_ = own_.isIt(shape, slack());
        return !isOwn_ || isAverted_ || !shape.mesh->isConvex || shape.isTwoSided;
    }

    I8 look(const Vector<F8> (&)[4]) { return allInts(-1); }

    void enter(const ShadowFace& face, unsigned, std::uint32_t, bool)
    {
        ShadowOutline outline;
        if (!project(face, outline))
            return;
        // So many, where a ray for each sample takes less. Edges are smoother with outlines.
        const int many = frame_.samples.groups == SampleGrid::PlainGroups ? 30 : 200;
        if (caster_->isTransparent || ++outlineCount_ > many)
            shade_ = FaceShade::ByRays;
        if (isDark())
            return;
        shade_ = FaceShade::Divided;
        memory_.seen.shadows.outlines.makeRoom(1);
        outline.next = shadows_.outlines;
        outline.sun = sun_;
        shadows_.outlines = static_cast<std::int32_t>(memory_.seen.shadows.outlines.count);
        memory_.seen.shadows.outlines[memory_.seen.shadows.outlines.count++] = outline;
    }

private:
    struct Corner {
        float x, y; // in the tile
    };
    static constexpr int MostCorners = 4 + 4 + 2; // each line that cuts a polygon adds up to one

    // The tile, without what lies beside the face.
    void cutOut()
    {
        corners_[0] = {-HalfTile, -HalfTile};
        corners_[1] = {HalfTile, -HalfTile};
        corners_[2] = {HalfTile, HalfTile};
        corners_[3] = {-HalfTile, HalfTile};
        count_ = 4;
        for (int i = 0; i < 4; ++i)
            cut(run_.edgeX[i], run_.edgeY[i], run_.edgeC[i]);
        const FrameView& view = frame_.view;
        if (run_.highestKey >= view.nearestKey) {
            cut(-run_.keyX, -run_.keyY, view.nearestKey - run_.keyC);
            cut(run_.keyX, run_.keyY, run_.keyC - view.farthestKey);
        }
        // It may be narrower than the rounding.
        if (count_ == 0) {
            const auto place = [](std::uint8_t middle) { return static_cast<float>(middle) / 2 - HalfTile; };
            corners_[count_++] = {place(run_.middleX), place(run_.middleY)};
        }
    }

    // Leaves where x * a + y * b + c >= 0.
    void cut(float a, float b, float c)
    {
        Corner left[MostCorners];
        int count = 0;
        const auto distanceOf = [&](const Corner& corner) { return corner.x * a + (corner.y * b + c); };
        for (int i = 0; i < count_; ++i) {
            const Corner &from = corners_[i], &to = corners_[i + 1 < count_ ? i + 1 : 0];
            const float first = distanceOf(from), second = distanceOf(to);
            if (first >= 0 && count < MostCorners)
                left[count++] = from;
            if ((first >= 0) != (second >= 0) && count < MostCorners) {
                const float part = first / (first - second);
                left[count++] = {from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part};
            }
        }
        count_ = count;
        std::memcpy(corners_, left, sizeof(Corner) * static_cast<std::size_t>(count));
    }

    void placeCorners()
    {
        const FrameView& view = frame_.view;
        const float across = 1 / view.focalLength;
        const Vector<float> eye = vectorOf(casters_.eye);
        for (int i = 0; i < count_; ++i) {
            const auto [x, y] = corners_[i];
            // At the horizon, the plane of a face ends within the rounding.
            const float key = max(run_.keyX * x + (run_.keyY * y + run_.keyC), view.farthestKey),
                        z = view.isParallel ? -key : 1 / key, wide = view.isParallel ? 1 : z * across;
            const Vector<float> place{(x + tile_.x) * wide, (y + tile_.y) * wide, z};
            const Vector<float> way = turned(place, casters_.fromCamera), ray = rays_[i] = eye + way;
            const float size = roundedFrom(way, ray, eye);
            if (i == 0 || (view.isParallel ? size > size_ : z < nearest_)) {
                size_ = size;
                nearest_ = z;
            }
            low_ = i ? Vector<float>{min(ray.x, low_.x), min(ray.y, low_.y), min(ray.z, low_.z)} : ray;
            high_ = i ? Vector<float>{max(ray.x, high_.x), max(ray.y, high_.y), max(ray.z, high_.z)} : ray;
            way_ = vectorOf(light_.position) - place;
        }
    }

    // All of a face lies on the same side of a light.
    bool getsLight()
    {
        const Vector<float> normal = findFlatNormal(frame_.view, tile_, run_.keyX, run_.keyY, run_.keyC);
        const float facing = dot(normal, way_);
        isAverted_ = !(facing > 0);
        return facing > leastFacing(frame_, *run_.shape->look) * __builtin_sqrtf(dot(way_, way_));
    }

    // Where the face's part in the tile lies in the shadow of another one. False when it does not.
    bool project(const ShadowFace& face, ShadowOutline& outline)
    {
        const auto& [edges, sides, isBox, width] = face;
        const Columns columns =
            toColumns({&edges[0].normal.x, &edges[1].normal.x, &edges[2].normal.x, &edges[3].normal.x,
                       &edges[4].normal.x, &edges[5].normal.x, &sides[0].normal.x, &sides[1].normal.x});
        const float(&axes)[3][3] = casters_.fromCamera;
        const auto along = [&](int axis) {
            return columns.x * axes[axis][0] + columns.y * axes[axis][1] + columns.z * axes[axis][2];
        };
        const Vector<F8> normal{along(0), along(1), along(2)};
        F8 least = columns.w - dot(Vector<F8>{columns.x, columns.y, columns.z}, vectorOf(casters_.eye));
        F8 x, y, c;
        if (frame_.view.isParallel) {
            x = normal.x - normal.z * run_.keyX;
            y = normal.y - normal.z * run_.keyY;
            c = normal.x * tile_.x + normal.y * tile_.y - normal.z * run_.keyC - least;
        } else {
            // A floor may reach from the eye to the horizon, and rounding counts for more the farther away.
            constexpr float AtEnds = GapsAtEnds * GapShare;
            constexpr F8 Slacks{-GapShare, -GapShare, -GapShare,  -GapShare,
                                -AtEnds,   -AtEnds,   SlackShare, SlackShare};
            const F8 growth = Slacks * Growth * reach(normal);
            least -= growth * nearest_;
            const float across = 1 / frame_.view.focalLength;
            x = normal.x * across - least * run_.keyX;
            y = normal.y * across - least * run_.keyY;
            c = (normal.x * tile_.x + normal.y * tile_.y) * across + normal.z - growth - least * run_.keyC;
        }
        F8 lowest = all(1e38f), highest = all(-1e38f);
        for (int i = 0; i < count_; ++i) {
            const F8 distance = x * corners_[i].x + (y * corners_[i].y + c);
            lowest = min(distance, lowest);
            highest = max(distance, highest);
        }
        if (bits(highest >= 0.0f) != 0xFF)
            return false;
        const I8 cuts = lowest < 0.0f;
        if (!bits(cuts))
            shade_ = FaceShade::Dark;
        store(outline.x, cuts ? x : F8{});
        store(outline.y, cuts ? y : F8{});
        store(outline.c, cuts ? c : all(1));
        return true;
    }

    const FrameData& frame_;
    const TilePlace tile_;
    const ShadowCasters& casters_;
    const RealLight& light_;
    const std::uint8_t sun_;
    const FaceRun& run_;
    FaceShadows& shadows_;
    TileMemory& memory_;

    Corner corners_[MostCorners];
    Vector<float> rays_[MostCorners]; // where they are in the scene
    int count_;
    Vector<float> low_, high_;
    float size_, nearest_; // of the numbers that rounding errors come from, and where they are so large
    Vector<float> way_;    // from the face to the light, in the camera's space
    const OwnCaster own_;
    bool isAverted_ = false;

    FaceShade shade_ = FaceShade::Lit;
    int outlineCount_ = 0;
    const PlacedShape* caster_ = nullptr; // that is looked at
    bool isOwn_ = false;                  // it is the shape of the face
};

} // namespace

FaceShade findOutlines(const FrameData& frame, const TilePlace& tile, std::uint32_t sun, std::int32_t number,
                       TileMemory& memory)
{
    return FaceInLight(frame, tile, sun, number, memory).find();
}

} // namespace qorin::QORIN_LEVEL
