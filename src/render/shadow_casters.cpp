#include "render/shadow_casters.h"

#include "os/job_queue.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numeric>

namespace qorin {

namespace {

constexpr std::size_t NodeSize = 8;
// The ends of a box that nothing touches, however far that reaches. Behind the numbers of others, it is no
// minimum and no maximum.
constexpr float Nowhere = std::numeric_limits<float>::quiet_NaN();

// Jobs of so many shapes are worth a worker's while. Whole nodes, so that a job can measure its own.
constexpr std::size_t JobSize = 32 * NodeSize;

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

float extentOf(const Box3& box)
{
    const Vect3 size = box.max - box.min;
    return size.x + size.y + size.z;
}

// Calls the function with the ends of one part after the other.
template <class Function>
void forEachPart(std::size_t count, const Function& function)
{
    JobQueue::forEach(static_cast<int>(groupsOf(count, JobSize)), [&](int job, int) {
        const std::size_t first = static_cast<std::size_t>(job) * JobSize;
        function(first, std::min(first + JobSize, count));
    });
}

// Puts a zero bit before and behind each of the lowest ten.
std::uint32_t spread(std::uint32_t bits)
{
    bits = (bits | bits << 16) & 0x030000FF;
    bits = (bits | bits << 8) & 0x0300F00F;
    bits = (bits | bits << 4) & 0x030C30C3;
    return (bits | bits << 2) & 0x09249249;
}

} // namespace

void ShadowCasterTree::Level::setCount(std::size_t count)
{
    const std::size_t padded = groupsOf(count, NodeSize) * NodeSize;
    for (int axis = 0; axis < 3; ++axis) {
        sides[0][axis].resize(padded);
        sides[1][axis].resize(padded);
        std::fill(sides[0][axis].begin() + static_cast<std::ptrdiff_t>(count), sides[0][axis].end(), Nowhere);
        std::fill(sides[1][axis].begin() + static_cast<std::ptrdiff_t>(count), sides[1][axis].end(), Nowhere);
    }
}

ShadowCasterTree::ShadowCasterTree()
{
    // Textures count in full: nobody sees them so small that their details would flicker.
    glassView_.options.mipmapsScaling = 1e12f;
    glassView_.options.bumpMapping = glassView_.options.specularLighting = false;
}

const ShadowCasters& ShadowCasterTree::build(const QorObject& root, const Mat4& toCamera,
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
    const Mat4 fromCamera = inverse(toCamera);
    for (int axis = 0; axis < 3; ++axis)
        std::copy_n(&fromCamera.linear[axis].x, 3, casters_.fromCamera[axis]);
    std::copy_n(&fromCamera.origin.x, 3, casters_.eye);
    return casters_;
}

bool ShadowCasterTree::buildAnew(const QorObject& root, const WorkLimit& limit)
{
    casters_ = {};
    levels_.resize(ShadowCasters::MostLevels);
    const auto [placed, areAll] = placer_.placeCasters(root, limit);
    measureShapes(placed);
    std::size_t count = shapes_.size();
    if (count == 0)
        return areAll;
    if (areScattered())
        bringTogether();
    int level = 1;
    for (; count > NodeSize; ++level) {
        count = groupsOf(count, NodeSize);
        if (level > 1) {
            levels_[level].setCount(count);
            measureNodes(levels_[level - 1], 0, count, levels_[level]);
        }
    }
    casters_.levelCount = level;
    for (int i = 0; i < level; ++i)
        for (int end = 0; end < 2; ++end)
            for (int axis = 0; axis < 3; ++axis)
                casters_.levels[i].sides[end][axis] = levels_[i].sides[end][axis].data();
    casters_.shapes = shapes_.data();
    casters_.glassView = &glassView_;
    return areAll;
}

// The two lowest levels, which have nearly all boxes.
void ShadowCasterTree::measureShapes(const PlacedList& placed)
{
    firstShapes_.clear();
    std::size_t count = 0;
    for (std::uint32_t group = 0; group < placed.groupCount; ++group) {
        firstShapes_.push_back(count);
        count += placed.groups[group].count;
    }
    shapes_.resize(count);
    levels_[0].setCount(count);
    levels_[1].setCount(groupsOf(count, NodeSize));
    extents_.assign(groupsOf(count, JobSize), {});
    forEachPart(count, [&](std::size_t first, std::size_t end) {
        const auto next = std::ranges::upper_bound(firstShapes_, first);
        const PlacedGroup* group = placed.groups + (next - firstShapes_.begin() - 1);
        std::size_t inGroup = first - next[-1];
        Extents extents;
        for (std::size_t i = first; i < end; ++i, ++inGroup) {
            for (; inGroup == group->count; ++group)
                inGroup = 0;
            shapes_[i] = group->shapes + inGroup;
            const Box3 box = boxOf(*shapes_[i]);
            levels_[0].set(i, box);
            extents.ofShapes += extentOf(box);
        }
        measureNodes(levels_[0], first / NodeSize, groupsOf(end, NodeSize), levels_[1]);
        for (std::size_t i = first / NodeSize; i < groupsOf(end, NodeSize); ++i)
            extents.ofNodes += extentOf(levels_[1].get(i));
        extents_[first / JobSize] = extents;
    });
}

void ShadowCasterTree::measureNodes(const Level& below, std::size_t first, std::size_t end, Level& level)
{
    for (int axis = 0; axis < 3; ++axis) {
        const float *low = &below.sides[0][axis][first * NodeSize],
                    *high = &below.sides[1][axis][first * NodeSize];
        for (std::size_t i = first; i < end; ++i, low += NodeSize, high += NodeSize) {
            level.sides[0][axis][i] = std::min(std::min(std::min(low[0], low[1]), std::min(low[2], low[3])),
                                               std::min(std::min(low[4], low[5]), std::min(low[6], low[7])));
            level.sides[1][axis][i] =
                std::max(std::max(std::max(high[0], high[1]), std::max(high[2], high[3])),
                         std::max(std::max(high[4], high[5]), std::max(high[6], high[7])));
        }
    }
}

// Mostly what follows in a scene stands side by side, as products do that were put on one shelf after the
// other, and no other order is better. Where it does not, the boxes of nodes are larger than those of what
// they hold, one beside the other.
bool ShadowCasterTree::areScattered() const
{
    Extents all;
    for (const Extents& ofJob : extents_) {
        all.ofShapes += ofJob.ofShapes;
        all.ofNodes += ofJob.ofNodes;
    }
    return all.ofNodes > all.ofShapes;
}

// Orders the shapes by the cubes in which they lie: first by halves of the whole, then by halves of these.
void ShadowCasterTree::bringTogether()
{
    const std::size_t count = shapes_.size();
    Level& boxes = levels_[0];
    Vect3 low;
    float size = 0;
    for (int axis = 0; axis < 3; ++axis) {
        low[axis] = *std::ranges::min_element(boxes.sides[0][axis]);
        size = std::max(size, *std::ranges::max_element(boxes.sides[1][axis]) - low[axis]);
    }
    constexpr int BitsPerAxis = 10;
    constexpr float Cubes = 1 << BitsPerAxis;
    order_.resize(count);
    forEachPart(count, [&](std::size_t first, std::size_t end) {
        for (std::size_t i = first; i < end; ++i) {
            const Vect3 middle = boxes.get(i).center();
            std::uint32_t cube = 0;
            for (int axis = 0; axis < 3; ++axis) {
                const float place = (middle[axis] - low[axis]) / size * Cubes;
                cube |= spread(place > 0 ? static_cast<std::uint32_t>(std::min(place, Cubes - 1)) : 0)
                        << axis;
            }
            order_[i] = {cube, static_cast<std::uint32_t>(i)};
        }
    });
    // Ten bits after the other, the lowest first: a tenth of the time of a sort that compares.
    for (int shift = 0; shift < 3 * BitsPerAxis; shift += BitsPerAxis) {
        const auto digit = [shift](const Place& place) {
            return place.cube >> shift & ((1u << BitsPerAxis) - 1);
        };
        std::array<std::uint32_t, (1 << BitsPerAxis) + 1> starts{};
        for (const Place& place : order_)
            ++starts[digit(place) + 1];
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        formerOrder_.swap(order_);
        order_.resize(count);
        for (const Place& place : formerOrder_)
            order_[starts[digit(place)]++] = place;
    }
    formerShapes_.swap(shapes_);
    shapes_.resize(count);
    std::swap(formerBoxes_, boxes);
    boxes.setCount(count);
    forEachPart(count, [&](std::size_t first, std::size_t end) {
        for (std::size_t i = first; i < end; ++i) {
            const std::size_t former = order_[i].shape;
            shapes_[i] = formerShapes_[former];
            boxes.set(i, formerBoxes_.get(former));
        }
        measureNodes(boxes, first / NodeSize, groupsOf(end, NodeSize), levels_[1]);
    });
}

} // namespace qorin
