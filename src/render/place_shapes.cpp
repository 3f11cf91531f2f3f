#include "render/place_shapes.h"

#include "objects/qor_object.h"
#include "os/job_queue.h"
#include "render/kernels/kernels.h"
#include "scene/qor_material.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <bit>

namespace qorin {

namespace {

// Jobs of so many instances are long enough to be worth a worker's while.
constexpr std::size_t PartSize = 64;
// With as many parts as this, no worker runs out of work long before the others.
constexpr std::size_t EnoughParts = 64;
// A mesh of more clusters than this is seen in parts.
constexpr std::uint32_t FewClusters = 16;

} // namespace

// An object on its place, whose instances are to be walked.
struct ShapePlacer::Branch {
    const QorObject* object;
    Mat4 toPicture;
    const QorMaterial* material; // for what has none of its own
    bool isHighlighted;
};

// Some of the instances of a branch; or the mesh of the root itself.
struct ShapePlacer::Part {
    const Branch* branch;
    std::size_t first, count;
};

struct ShapePlacer::Found {
    PlacedShape shape;
    PixelRectangle rectangle;
};

// Goes through a part, or finds out what is to be divided further.
class ShapePlacer::Walk {
public:
    Walk(const FrameView& view, const PlacingOptions& options, std::vector<Found>& found)
        : view_(view),
          options_(options),
          found_(found),
          findRectangle_(getKernels().findRectangle)
    {
    }

    void walk(const Part& part)
    {
        const Branch& branch = *part.branch;
        if (showsMesh(*branch.object))
            return addMesh(branch);
        for (const PlacedInstance& placed :
             branch.object->getPlacedInstances().subspan(part.first, part.count))
            if (isDrawn(*placed.object, options_))
                walkAll(follow(branch, placed, options_));
    }

    static bool showsMesh(const QorObject& object)
    {
        return object.getShape() && !object.hasFlag(QorObject::HiddenByName);
    }

    static bool isDrawn(const QorObject& object, const PlacingOptions& options)
    {
        return !object.hasFlag(QorObject::Hidden) && !object.hasFlag(QorObject::AlwaysHidden) &&
               (options.showsLights || !object.getLightSource());
    }

    static Branch follow(const Branch& branch, const PlacedInstance& placed, const PlacingOptions& options)
    {
        Branch inner{placed.object, branch.toPicture, placed.material ? placed.material : branch.material,
                     branch.isHighlighted || placed.isSelected || placed.instance == options.highlighted};
        if (placed.isOnlyMoved)
            inner.toPicture.origin = placed.matrix.origin * branch.toPicture;
        else
            inner.toPicture = placed.matrix * branch.toPicture;
        return inner;
    }

private:
    void walkAll(const Branch& branch)
    {
        walk({&branch, 0, showsMesh(*branch.object) ? 0 : branch.object->getPlacedInstances().size()});
    }

    void addMesh(const Branch& branch)
    {
        const QorShape& mesh = *branch.object->getShape();
        const MeshArrays& arrays = mesh.getDrawnMesh().getArrays();
        Found found;
        PlacedShape& shape = found.shape;
        for (int axis = 0; axis < 3; ++axis)
            std::copy_n(&branch.toPicture.linear[axis].x, 3, shape.axes[axis]);
        std::copy_n(&branch.toPicture.origin.x, 3, shape.origin);
        shape.mesh = &arrays;
        shape.look = &branch.material->getDrawnLook();
        // A camera looks along z with y up and x to the right, which mirrors the scene.
        shape.isMirrored = determinant(branch.toPicture.linear) > 0;
        shape.isTwoSided = mesh.isTwoSided() || shape.look->isTwoSided;
        shape.isTransparent = shape.look->isTransparent;
        shape.isHighlighted = branch.isHighlighted;
        const bool isLarge = arrays.clusterCount > FewClusters;
        shape.clusterCount = isLarge ? 1 : arrays.clusterCount;
        if (!isLarge)
            return add(found, mesh.getBox());
        for (; shape.firstCluster < arrays.clusterCount; ++shape.firstCluster)
            add(found, arrays.clusters[shape.firstCluster].box);
    }

    void add(Found& found, const Box3& box)
    {
        if (box.valid() && findRectangle_(view_, found.shape, box, found.rectangle)) {
            found.shape.reachesNear = found.rectangle.reachesNear;
            found_.push_back(found);
        }
    }

    const FrameView& view_;
    const PlacingOptions& options_;
    std::vector<Found>& found_;
    decltype(Kernels::findRectangle) findRectangle_;
};

ShapePlacer::ShapePlacer() = default;
ShapePlacer::~ShapePlacer() = default;

PlacedList ShapePlacer::place(const FrameView& view, const QorObject& root, const Mat4& toPicture,
                              const PlacingOptions& options)
{
    divide(root, toPicture, options);
    found_.resize(std::max(found_.size(), parts_.size()));
    JobQueue::forEach(static_cast<int>(parts_.size()), [&](int part, int) {
        std::vector<Found>& found = found_[static_cast<std::size_t>(part)];
        found.clear();
        Walk(view, options, found).walk(parts_[static_cast<std::size_t>(part)]);
    });
    return sort();
}

// A shop may hold thousands of products side by side, or aisles with bays with shelves. Small branches are
// opened here until there is enough to share out.
void ShapePlacer::divide(const QorObject& root, const Mat4& toPicture, const PlacingOptions& options)
{
    branches_.clear();
    parts_.clear();
    const auto addBranch = [&](const Branch& branch, std::vector<Part>& parts) {
        branches_.push_back(std::make_unique<Branch>(branch));
        const std::size_t count =
            Walk::showsMesh(*branch.object) ? 1 : branch.object->getPlacedInstances().size();
        for (std::size_t first = 0; first < count; first += PartSize)
            parts.push_back({branches_.back().get(), first, std::min(PartSize, count - first)});
    };
    if (!root.hasFlag(QorObject::Hidden))
        addBranch({&root, toPicture, &root.getUniverse()->getDefaultMaterial(), false}, parts_);

    for (bool isDivided = true; isDivided && parts_.size() < EnoughParts;) {
        isDivided = false;
        std::vector<Part> parts;
        for (const Part& part : parts_) {
            if (Walk::showsMesh(*part.branch->object) ||
                (part.count == 1 && part.branch->object == nullptr)) {
                parts.push_back(part);
                continue;
            }
            for (const PlacedInstance& placed :
                 part.branch->object->getPlacedInstances().subspan(part.first, part.count)) {
                if (!Walk::isDrawn(*placed.object, options))
                    continue;
                addBranch(Walk::follow(*part.branch, placed, options), parts);
                isDivided = true;
            }
        }
        parts_ = std::move(parts);
    }
}

// By the upper bits of the keys, in one pass. What is equally near stays in the order of the scene.
PlacedList ShapePlacer::sort()
{
    constexpr int DroppedBits = 15; // leaves steps of 0.4 %
    const auto bucketOf = [](float key) {
        // Grows with the key, also below zero.
        const auto bits = std::bit_cast<std::int32_t>(key);
        return (bits < 0 ? 0x7FFFFFFF - (bits & 0x7FFFFFFF) : bits | 0x80000000u) >> DroppedBits;
    };
    std::size_t count = 0;
    std::uint32_t lowest = 0xFFFFFFFF, highest = 0;
    for (std::size_t part = 0; part < parts_.size(); ++part) {
        for (Found& found : found_[part]) {
            found.shape.order = static_cast<std::uint32_t>(count++);
            const std::uint32_t bucket = bucketOf(found.rectangle.nearest);
            lowest = std::min(lowest, bucket);
            highest = std::max(highest, bucket);
        }
    }
    const std::size_t padded = count + 16;
    for (auto& side : rectangles_)
        side.resize(padded);
    nearest_.resize(padded);
    shapes_.resize(padded);
    if (count == 0)
        return {};

    buckets_.assign(highest - lowest + 2, 0);
    const auto placeOf = [&](const Found& found) -> std::uint32_t& {
        return buckets_[highest - bucketOf(found.rectangle.nearest) + 1];
    };
    for (std::size_t part = 0; part < parts_.size(); ++part)
        for (const Found& found : found_[part])
            ++placeOf(found);
    for (std::size_t i = 1; i < buckets_.size(); ++i)
        buckets_[i] += buckets_[i - 1];
    for (std::size_t part = 0; part < parts_.size(); ++part) {
        for (const Found& found : found_[part]) {
            const std::size_t place = (&placeOf(found))[-1]++;
            const PixelRectangle& rectangle = found.rectangle;
            rectangles_[0][place] = rectangle.left;
            rectangles_[1][place] = rectangle.bottom;
            rectangles_[2][place] = rectangle.right;
            rectangles_[3][place] = rectangle.top;
            nearest_[place] = rectangle.nearest;
            shapes_[place] = &found.shape;
        }
    }
    return {rectangles_[0].data(),
            rectangles_[1].data(),
            rectangles_[2].data(),
            rectangles_[3].data(),
            nearest_.data(),
            shapes_.data(),
            static_cast<std::uint32_t>(count)};
}

} // namespace qorin
