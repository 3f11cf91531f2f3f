#include "render/shadow_casters.h"

#include "os/job_queue.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr std::size_t NodeSize = 8;
constexpr float Nowhere = 1e30f; // the low end of a box that nothing touches; the high end lies below zero

constexpr std::size_t groupsOf(std::size_t count, std::size_t size) { return (count + size - 1) / size; }

Box3 boxOf(const PlacedShape& shape)
{
    Box3 box;
    for (std::uint32_t i = 0; i < shape.clusterCount; ++i)
        box.merge(shape.mesh->clusters[shape.firstCluster + i].box);
    Mat4 placement;
    for (int axis = 0; axis < 3; ++axis)
        std::copy_n(shape.axes[axis], 3, &placement.linear[axis].x);
    std::copy_n(shape.origin, 3, &placement.origin.x);
    return box.transformed(placement);
}

} // namespace

ShadowCasterTree::ShadowCasterTree()
{
    // Textures count in full: nobody sees them so small that their details would flicker.
    glassView_.options.mipmapsScaling = 1e12f;
    glassView_.options.bumpMapping = glassView_.options.specularLighting = false;
}

const ShadowCasters& ShadowCasterTree::build(const QorObject& root, const Mat3& toCamera,
                                             const WorkLimit& limit)
{
    // The number of the scene alone would not do: it does not hear of a material that is only worn inside
    // another model.
    const std::size_t changes = root.getUniverse()->findChanges();
    if (root_ != &root || changes_ != changes) {
        root_ = nullptr;
        if (buildAnew(root, limit)) {
            root_ = &root;
            changes_ = changes;
        }
    }
    const Mat3 fromCamera = inverse(toCamera);
    for (int axis = 0; axis < 3; ++axis)
        std::copy_n(&fromCamera[axis].x, 3, casters_.fromCamera[axis]);
    return casters_;
}

bool ShadowCasterTree::buildAnew(const QorObject& root, const WorkLimit& limit)
{
    casters_ = {};
    const auto [shapes, areAll] = placer_.placeCasters(root, limit);
    if (shapes.empty())
        return areAll;
    levels_.resize(ShadowCasters::MostLevels);
    measureShapes(shapes, levels_[0]);
    std::size_t count = shapes.size();
    int level = 1;
    for (; count > NodeSize; ++level) {
        count = groupsOf(count, NodeSize);
        measureNodes(levels_[level - 1], count, levels_[level]);
    }
    casters_.levelCount = level;
    for (int i = 0; i < level; ++i)
        for (int end = 0; end < 2; ++end)
            for (int axis = 0; axis < 3; ++axis)
                casters_.levels[i].sides[end][axis] = levels_[i].sides[end][axis].data();
    casters_.shapes = shapes.data();
    casters_.glassView = &glassView_;
    return areAll;
}

void ShadowCasterTree::measureShapes(std::span<const PlacedShape* const> shapes, Level& level)
{
    const std::size_t padded = groupsOf(shapes.size(), NodeSize) * NodeSize;
    for (int axis = 0; axis < 3; ++axis) {
        level.sides[0][axis].assign(padded, Nowhere);
        level.sides[1][axis].assign(padded, -Nowhere);
    }
    constexpr std::size_t JobSize = 256;
    JobQueue::forEach(static_cast<int>(groupsOf(shapes.size(), JobSize)), [&](int job, int) {
        const std::size_t first = static_cast<std::size_t>(job) * JobSize,
                          end = std::min(first + JobSize, shapes.size());
        for (std::size_t i = first; i < end; ++i) {
            const Box3 box = boxOf(*shapes[i]);
            for (int axis = 0; axis < 3; ++axis) {
                level.sides[0][axis][i] = box.min[axis];
                level.sides[1][axis][i] = box.max[axis];
            }
        }
    });
}

void ShadowCasterTree::measureNodes(const Level& below, std::size_t count, Level& level)
{
    const std::size_t padded = groupsOf(count, NodeSize) * NodeSize;
    for (int axis = 0; axis < 3; ++axis) {
        AlignedVector<float>&low = level.sides[0][axis], &high = level.sides[1][axis];
        low.assign(padded, Nowhere);
        high.assign(padded, -Nowhere);
        for (std::size_t i = 0; i < count; ++i) {
            const std::size_t first = i * NodeSize;
            low[i] = *std::min_element(&below.sides[0][axis][first], &below.sides[0][axis][first] + NodeSize);
            high[i] =
                *std::max_element(&below.sides[1][axis][first], &below.sides[1][axis][first] + NodeSize);
        }
    }
}

} // namespace qorin
