#include "render/place_shapes.h"

#include "os/job_queue.h"
#include "os/large_vector.h"
#include "platform/work_limit.h"
#include "render/frame_view.h"
#include "render/kernels/kernels.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace qorin {

namespace {

// Jobs of so many instances are long enough to be worth a worker's while.
constexpr std::size_t PartSize = 64;
// With as many parts as this, no worker runs out of work long before the others.
constexpr std::size_t EnoughParts = 64;
// A mesh of more clusters than this is seen in parts.
constexpr std::uint32_t FewClusters = 16;
// Instances and parts of meshes between two looks at the limit. Most jobs have fewer.
constexpr std::uint32_t StepsPerLook = 4096;

} // namespace

// An object on its place, whose instances are to be walked.
struct ShapePlacer::Branch {
    const QorObject* object;
    Mat4 toPicture;
    const QorMaterial* material; // for what has none of its own
    bool isHighlighted;
    bool isStuckOn = false;
    const Branch* holder = nullptr;         // which is walked as long as this is
    const PlacedInstance* placed = nullptr; // in the holder
};

// Some of the instances of a branch; or the mesh of the root itself.
struct ShapePlacer::Part {
    const Branch* branch;
    std::size_t first, count;
};

// What is wanted of a scene: what a camera may see, or what casts shadows when there is no view.
struct ShapePlacer::Selection {
    const FrameView* view = nullptr;
    PlacingOptions options;

    bool isOver() const { return options.limit && options.limit->isOver(); }

    bool includesRoot(const QorObject& root) const
    {
        return !root.hasFlag(QorObject::Hidden) && (options.showsLights || !root.getLightSource());
    }
    bool includes(const QorObject& object) const
    {
        return includesRoot(object) && !object.hasFlag(QorObject::AlwaysHidden) &&
               (view || !object.hasFlag(QorObject::NoShadows));
    }
};

// What is found in one part.
struct ShapePlacer::Found {
    LargeVector<PlacedShape> shapes;
    LargeVector<PixelRectangle> rectangles; // of the shapes, when there is a view
    std::deque<TextureSpace> textureSpaces;

    void clear()
    {
        shapes.clear();
        rectangles.clear();
        textureSpaces.clear();
    }

    std::size_t countBytes() const
    {
        return shapes.size() * sizeof(PlacedShape) + rectangles.size() * sizeof(PixelRectangle) +
               textureSpaces.size() * sizeof(TextureSpace);
    }

    PlacedGroup group() const
    {
        PixelRectangle bounds{INT16_MAX, INT16_MAX, -1, -1, 0, false, false};
        for (const PixelRectangle& rectangle : rectangles) {
            bounds.left = std::min(bounds.left, rectangle.left);
            bounds.bottom = std::min(bounds.bottom, rectangle.bottom);
            bounds.right = std::max(bounds.right, rectangle.right);
            bounds.top = std::max(bounds.top, rectangle.top);
        }
        return {bounds, rectangles.data(), shapes.data(), static_cast<std::uint32_t>(shapes.size())};
    }
};

// Goes through a part, or finds out what is to be divided further.
class ShapePlacer::Walk {
public:
    // What comes first in the scene has the lower order. A part finds fewer shapes than 32 bits can count.
    Walk(const Selection& selection, std::size_t partNumber, Found& found)
        : selection_(selection),
          firstOrder_(std::uint64_t{partNumber} << 32),
          found_(found),
          kernels_(getKernels())
    {
    }

    void walkPart(const Part& part)
    {
        walk(part);
        countMemory();
    }

    static Branch follow(const Branch& branch, const PlacedInstance& placed, const PlacingOptions& options)
    {
        Branch inner{placed.object,
                     branch.toPicture,
                     placed.material ? placed.material : branch.material,
                     branch.isHighlighted || placed.isSelected || placed.instance == options.highlighted,
                     branch.isStuckOn || placed.isStuckOn,
                     &branch,
                     &placed};
        if (placed.isOnlyMoved)
            inner.toPicture.origin = placed.matrix.origin * branch.toPicture;
        else
            inner.toPicture = placed.matrix * branch.toPicture;
        return inner;
    }

private:
    void walk(const Part& part)
    {
        const Branch& branch = *part.branch;
        if (branch.object->getShape())
            return addMesh(branch);
        for (const PlacedInstance& placed :
             branch.object->getPlacedInstances().subspan(part.first, part.count)) {
            if (mustEnd())
                return;
            if (selection_.includes(*placed.object))
                walkAll(follow(branch, placed, selection_.options));
        }
    }

    // Objects that hold each other several times over have more instances than anybody can wait for, or than
    // there is memory for.
    bool mustEnd()
    {
        if (++steps_ % StepsPerLook == 0) {
            countMemory();
            isOver_ = selection_.isOver();
        }
        return isOver_;
    }

    void countMemory()
    {
        const std::size_t bytes = found_.countBytes();
        if (selection_.options.limit)
            selection_.options.limit->take(bytes - std::exchange(countedBytes_, bytes));
    }

    void walkAll(const Branch& branch)
    {
        walk({&branch, 0, branch.object->getShape() ? 0 : branch.object->getPlacedInstances().size()});
    }

    void addMesh(const Branch& branch)
    {
        const QorShape& mesh = *branch.object->getShape();
        const MeshArrays& arrays = mesh.getDrawnMesh().getArrays();
        PlacedShape shape;
        for (int axis = 0; axis < 3; ++axis)
            std::copy_n(&branch.toPicture.linear[axis].x, 3, shape.axes[axis]);
        std::copy_n(&branch.toPicture.origin.x, 3, shape.origin);
        shape.object = branch.object;
        shape.mesh = &arrays;
        shape.look = &branch.material->getDrawnLook();
        // A camera looks along z with y up and x to the right, which mirrors the scene.
        shape.isMirrored = determinant(branch.toPicture.linear) > 0;
        shape.isTwoSided = mesh.isTwoSided() || shape.look->isTwoSided;
        shape.isTransparent = shape.look->isTransparent;
        shape.isHighlighted = branch.isHighlighted;
        if (selection_.view && arrays.clusterCount > 1)
            findEye(branch.toPicture, shape);
        if (shape.look->needsTextureSpace)
            shape.textureSpace =
                &found_.textureSpaces.emplace_back(findTextureSpace(branch, shape.look->scale));
        const bool isLarge = arrays.clusterCount > FewClusters && !selection_.options.keepsMeshesWhole;
        shape.clusterCount = isLarge ? 1 : arrays.clusterCount;
        if (!isLarge)
            return add(shape, mesh.getBox(), branch.isStuckOn);
        for (; shape.firstCluster < arrays.clusterCount && !mustEnd(); ++shape.firstCluster) {
            const MeshCluster& cluster = arrays.clusters[shape.firstCluster];
            if (!selection_.view || shape.isTwoSided || !kernels_.looksAway(shape, cluster))
                add(shape, cluster.box, branch.isStuckOn);
        }
    }

    // The eye is the origin of the picture's space, or infinitely far before it.
    void findEye(const Mat4& toPicture, PlacedShape& shape) const
    {
        const Vect3 &x = toPicture.linear.x, &y = toPicture.linear.y, &z = toPicture.linear.z;
        const Vect3 eye = selection_.view->isParallel ? Vect3{0, 0, -1} : -toPicture.origin;
        const float volume = dot(cross(x, y), z);
        shape.eye[0] = dot(eye, cross(y, z)) / volume;
        shape.eye[1] = dot(eye, cross(z, x)) / volume;
        shape.eye[2] = dot(eye, cross(x, y)) / volume;
        shape.isSeenInParallel = selection_.view->isParallel;
    }

    // Textures lie in the instance that has the material. What it shows lies in them as if carved out of one
    // block, however it is divided into further instances.
    TextureSpace findTextureSpace(const Branch& branch, float scale) const
    {
        const Branch* owner = &branch;
        while (owner->placed && !owner->placed->material)
            owner = owner->holder;
        Mat4 toPicture = owner->toPicture;
        if (const PlacedInstance* const placed = owner->placed) {
            Mat4 toOwner = placed->textureMatrix ? *placed->textureMatrix : Mat4();
            if (placed->hasGlobalTextures) {
                toOwner = {};
                toPicture = owner->holder->toPicture;
            }
            toOwner.linear = toOwner.linear * scale;
            toPicture = toOwner * toPicture;
        }
        const float across = selection_.view ? 1 / selection_.view->focalLength : 1;
        Mat4 toCamera = toPicture;
        for (Vect3* const row :
             {&toCamera.linear.x, &toCamera.linear.y, &toCamera.linear.z, &toCamera.origin})
            *row = *row * Vect3{across, across, 1};
        const Mat4 fromCamera = inverse(toCamera);
        TextureSpace space;
        for (int axis = 0; axis < 3; ++axis) {
            std::copy_n(&toCamera.linear[axis].x, 3, space.toCamera[axis]);
            std::copy_n(&fromCamera.linear[axis].x, 3, space.fromCamera[axis]);
        }
        std::copy_n(&fromCamera.origin.x, 3, space.origin);
        return space;
    }

    void add(PlacedShape& shape, const Box3& box, bool isStuckOn)
    {
        if (!box.valid())
            return;
        if (selection_.view) {
            PixelRectangle rectangle;
            if (!kernels_.findRectangle(*selection_.view, shape, box, rectangle))
                return;
            for (const QorPicture* const video : shape.look->unseenVideos)
                video->appear();
            shape.reachesNear = rectangle.reachesNear;
            rectangle.isTransparent = shape.isTransparent;
            found_.rectangles.push_back(rectangle);
        }
        shape.order = orderOf(firstOrder_ + found_.shapes.size(), isStuckOn);
        found_.shapes.push_back(shape);
    }

    const Selection& selection_;
    const std::uint64_t firstOrder_;
    Found& found_;
    const Kernels& kernels_;
    std::uint32_t steps_ = 0;
    std::size_t countedBytes_ = 0;
    bool isOver_ = false;
};

ShapePlacer::ShapePlacer() = default;
ShapePlacer::~ShapePlacer() = default;

PlacedList ShapePlacer::place(const FrameView& view, std::span<const PlacedRoot> roots,
                              const PlacingOptions& options)
{
    find(roots, {&view, options});
    return {groups_.data(), static_cast<std::uint32_t>(parts_.size())};
}

ShapePlacer::Casters ShapePlacer::placeCasters(const QorObject& root, const WorkLimit& limit)
{
    const PlacedRoot roots[]{{&root, {}}};
    const bool isDone = find(roots, {nullptr, {.limit = &limit}});
    return {{groups_.data(), static_cast<std::uint32_t>(parts_.size())}, isDone && !limit.hasStopped()};
}

bool ShapePlacer::find(std::span<const PlacedRoot> roots, const Selection& selection)
{
    divide(roots, selection);
    found_.resize(std::max(found_.size(), parts_.size()));
    groups_.assign(found_.size(), {}); // a job that fails leaves its own empty

    // A few things are found sooner than the workers are called.
    constexpr std::size_t JobSize = 2 * PartSize;
    firstParts_.clear();
    std::size_t size = JobSize;
    for (std::size_t part = 0; part < parts_.size(); ++part) {
        if (size >= JobSize) {
            firstParts_.push_back(part);
            size = 0;
        }
        size += parts_[part].branch->object->getShape() ? 1 : PartSize;
    }
    const auto jobCount = static_cast<int>(firstParts_.size());
    firstParts_.push_back(parts_.size());
    return JobQueue::forEach(jobCount, [&](int number, int) {
        const auto job = static_cast<std::size_t>(number);
        const bool isOver = selection.isOver();
        for (std::size_t part = firstParts_[job]; part < firstParts_[job + 1]; ++part) {
            found_[part].clear();
            if (!isOver)
                Walk(selection, part, found_[part]).walkPart(parts_[part]);
            groups_[part] = found_[part].group();
        }
    });
}

// A shop may hold thousands of products side by side, or aisles with bays with shelves. Small branches are
// opened here until there is enough to share out.
void ShapePlacer::divide(std::span<const PlacedRoot> roots, const Selection& selection)
{
    branches_.clear();
    parts_.clear();
    const auto addBranch = [&](const Branch& branch, std::vector<Part>& parts) {
        branches_.push_back(std::make_unique<Branch>(branch));
        const std::size_t count = branch.object->getShape() ? 1 : branch.object->getPlacedInstances().size();
        for (std::size_t first = 0; first < count; first += PartSize)
            parts.push_back({branches_.back().get(), first, std::min(PartSize, count - first)});
    };
    for (const PlacedRoot& root : roots)
        if (selection.includesRoot(*root.object))
            addBranch({root.object, root.toPicture, &root.object->getUniverse()->getDefaultMaterial(),
                       root.isHighlighted},
                      parts_);

    for (bool isDivided = true; isDivided && parts_.size() < EnoughParts;) {
        isDivided = false;
        std::vector<Part> parts;
        for (const Part& part : parts_) {
            const auto instances = [&] {
                return part.branch->object->getPlacedInstances().subspan(part.first, part.count);
            };
            // What holds nothing but meshes is small enough.
            if (part.branch->object->getShape() ||
                std::ranges::all_of(instances(),
                                    [](const PlacedInstance& placed) { return placed.object->getShape(); })) {
                parts.push_back(part);
                continue;
            }
            for (const PlacedInstance& placed : instances()) {
                if (!selection.includes(*placed.object))
                    continue;
                addBranch(Walk::follow(*part.branch, placed, selection.options), parts);
                isDivided = true;
            }
        }
        parts_ = std::move(parts);
    }
}

} // namespace qorin
