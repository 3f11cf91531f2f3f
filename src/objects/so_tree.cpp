#include "objects/so_tree.h"

#include "objects/qor_object.h"

#include <algorithm>
#include <cstdlib>

namespace qorin {

namespace {

constexpr float Half = 0.70710677f, Third = 0.57735026f, Sixth = 0.40824828f;

// Tried in this order; the first that splits most evenly is taken.
constexpr Vect3 Normals[] = {
    {1, 0, 0},        {0, 1, 0},        {0, 0, 1},       {Third, Third, Third}, {Sixth, -2 * Sixth, Sixth},
    {0, Half, Half},  {0, -Half, Half}, {Half, 0, Half}, {-Half, 0, Half},      {Half, Half, 0},
    {-Half, Half, 0},
};

// Fewer tests than this below a node cost less than one more at it.
constexpr int FewTests = 4;
constexpr int LeafTests = 1000;

} // namespace

SOTree::SOTree(const QorObject& object)
{
    std::vector<Entry> entries;
    for (const SO& instance : object.getSOs()) {
        const bool isSkipped = instance.isSkippedWhenHooked() && instance.latestUser();
        if (instance.getObject() && !isSkipped)
            entries.push_back({&instance, instance.getBox()});
    }
    if (!entries.empty()) {
        nodes_.reserve(2 * entries.size());
        build(entries);
    }
}

SOTree::Built SOTree::build(std::span<Entry> entries)
{
    Node node;
    if (entries.size() == 1) {
        node.instance = entries.front().instance;
        node.box = entries.front().box;
        nodes_.push_back(node);
        return {nodes_.size() - 1, LeafTests};
    }
    for (const Entry& entry : entries)
        node.box.merge(entry.box);

    const Vect3 centre = node.box.centre();
    const auto isInFront = [&](const Entry& entry) {
        return dot(node.normal, entry.box.centre()) > node.distance;
    };
    const auto count = static_cast<std::ptrdiff_t>(entries.size());
    std::ptrdiff_t smallestOdds = count + 1;
    Vect3 best;
    for (const Vect3& normal : Normals) {
        node.normal = normal;
        node.distance = dot(normal, centre);
        const std::ptrdiff_t odds =
            std::abs(2 * std::count_if(entries.begin(), entries.end(), isInFront) - count);
        if (odds < smallestOdds) {
            smallestOdds = odds;
            best = normal;
        }
    }
    node.normal = best;
    node.distance = dot(best, centre);
    auto middle = std::stable_partition(entries.begin(), entries.end(), isInFront) - entries.begin();
    // Thousands of instances may stand at one place. They are halved as they come, or the tree would be as
    // deep as they are many.
    if (middle < count / 8 || count - middle < count / 8 || middle == 0 || middle == count)
        middle = count / 2;

    const Built first = build(entries.first(static_cast<std::size_t>(middle)));
    const Built second = build(entries.subspan(static_cast<std::size_t>(middle)));
    node.first = first.node;
    node.second = second.node;
    const int tests = first.untested + second.untested;
    node.testBox = tests >= FewTests;
    nodes_.push_back(node);
    return {nodes_.size() - 1, node.testBox ? 1 : tests};
}

} // namespace qorin
