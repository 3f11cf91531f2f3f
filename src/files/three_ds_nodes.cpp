// The hierarchy: nodes that place meshes, move them, and take along what hangs on them.
#include "core/angles.h"
#include "files/three_ds_reader.h"
#include "scene/qor_animation.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"
#include "scene/store.h"

#include <bit>
#include <unordered_set>

namespace qorin {

namespace {

enum : std::uint16_t {
    NodeHeader = 0xB010,
    InstanceName = 0xB011,
    Pivot = 0xB013,
    PositionTrack = 0xB020,
    RotationTrack = 0xB021,
    ScaleTrack = 0xB022,
    NodeId = 0xB030
};

constexpr std::string_view NoMesh = "$$$DUMMY";

Vect3 readPlainVector(ThreeDSChunk& chunk)
{
    const float x = chunk.read<float>(), y = chunk.read<float>(), z = chunk.read<float>();
    return {x, y, z};
}

struct Turn {
    Mat3 matrixOf(float part) const { return axisAngleToMatrix(part * angle, axis); }

    float angle = 0;
    Vect3 axis{1, 0, 0};
};

Turn readTurn(ThreeDSChunk& chunk)
{
    const auto angle = chunk.read<float>();
    const Vect3 axis = normalised(readPlainVector(chunk));
    // A node that is not turned often has no axis.
    return std::isfinite(angle) && length(axis) > 0.5f ? Turn{angle, axis} : Turn();
}

// The way from one key to the next runs through the angles, each for itself. Of all that turn a node alike,
// those next to the previous ones keep it from tumbling about on the way.
Vect3 anglesNextTo(const Vect3& previous, const Vect3& angles)
{
    const auto withoutWholeTurns = [&](Vect3 same) {
        for (int axis = 0; axis < 3; ++axis)
            same[axis] -= TwoPi * std::round((same[axis] - previous[axis]) / TwoPi);
        return same;
    };
    const Vect3 direct = withoutWholeTurns(angles),
                other = withoutWholeTurns({angles.x + Pi, Pi - angles.y, angles.z + Pi});
    return length(other - previous) < length(direct - previous) ? other : direct;
}

void takeShortWays(ThreeDSTrack& turns)
{
    Vect3 previous = turns.first.value_or(Vect3());
    for (auto& [frame, angles] : turns.later)
        previous = angles = anglesNextTo(previous, angles);
}

int lastFrameOf(const ThreeDSTrack& track) { return track.later.empty() ? 0 : track.later.rbegin()->first; }

// Whether a key is the first one, or comes after all others.
bool isNext(const ThreeDSTrack& track, std::uint32_t frame)
{
    return !track.first || (frame <= QorAnimation::LastPossibleFrame &&
                            (track.later.empty() || static_cast<int>(frame) > lastFrameOf(track)));
}

void addKey(ThreeDSTrack& track, std::uint32_t frame, const Vect3& value)
{
    if (!stored_values::isFinite(value) || !isNext(track, frame))
        return;
    if (track.first)
        track.later.emplace_hint(track.later.end(), frame, value);
    else
        track.first = value;
}

template <class TakeKey>
void readKeys(ThreeDSChunk& chunk, TakeKey takeKey)
{
    constexpr std::size_t UnusedHeader = 10;
    constexpr unsigned SplineParameters = 0x1F; // a bit for each that is there

    chunk.skip(UnusedHeader);
    const auto count = chunk.read<std::int32_t>();
    for (std::int32_t i = 0; i < count; ++i) {
        const auto frame = chunk.read<std::uint32_t>();
        const auto flags = chunk.read<std::uint16_t>();
        chunk.skip(sizeof(float) * static_cast<std::size_t>(std::popcount(flags & SplineParameters)));
        takeKey(frame);
    }
}

void readVectors(ThreeDSChunk& chunk, ThreeDSTrack& track)
{
    track = {};
    readKeys(chunk, [&](std::uint32_t frame) { addKey(track, frame, readPlainVector(chunk)); });
}

// Two keys cannot tell half a turn to the left from one to the right, nor a whole turn from none. So a long
// way gets keys between them, as far as there are frames for these.
int countSteps(float angle, int frames)
{
    constexpr float AlmostHalfTurn = 0.999f * Pi, LongestStep = Pi / 2;
    constexpr float MostSteps = 400; // a hundred turns: a small file must not ask for much memory
    const float way = std::abs(angle);
    if (way < AlmostHalfTurn)
        return 1;
    return std::clamp(static_cast<int>(std::min(std::ceil(way / LongestStep), MostSteps)), 1,
                      std::max(frames, 1));
}

// Each key turns the node on from where the one before has left it, about the axes of its parent.
void readTurns(ThreeDSChunk& chunk, ThreeDSTrack& track)
{
    track = {};
    Mat3 reached;
    readKeys(chunk, [&](std::uint32_t frame) {
        const Turn turn = readTurn(chunk);
        if (!isNext(track, frame))
            return;
        if (track.first) {
            const int start = lastFrameOf(track), frames = static_cast<int>(frame) - start,
                      steps = countSteps(turn.angle, frames);
            for (int step = 1; step < steps; ++step) {
                const auto way = static_cast<int>(std::int64_t{frames} * step / steps);
                const float part = static_cast<float>(way) / static_cast<float>(frames);
                addKey(track, static_cast<std::uint32_t>(start + way),
                       frameMatrixToEuler(reached * turn.matrixOf(part)));
            }
        }
        reached = reached * turn.matrixOf(1);
        addKey(track, frame, frameMatrixToEuler(reached));
    });
}

} // namespace

void ThreeDSReader::readObjectNode(ThreeDSChunk& chunk)
{
    Node node{.id = static_cast<std::uint16_t>(nodes_.size())};
    chunk.forEachInside([&](ThreeDSChunk& inner) {
        switch (inner.getId()) {
        case NodeHeader:
            node.name = inner.readText();
            inner.skip(2 * sizeof(std::uint16_t)); // flags
            node.parentId = inner.read<std::uint16_t>();
            break;
        case InstanceName:
            node.instanceName = inner.readText();
            break;
        case Pivot:
            node.pivot = inner.readVector();
            break;
        case PositionTrack:
            readVectors(inner, node.position);
            break;
        case RotationTrack:
            readTurns(inner, node.orientation);
            break;
        case ScaleTrack:
            readVectors(inner, node.scales);
            break;
        case NodeId:
            node.id = inner.read<std::uint16_t>();
            break;
        }
    });
    if (chunk.isCut())
        return;
    takeShortWays(node.orientation);
    nodes_.push_back(std::move(node));
}

void ThreeDSReader::buildHierarchy()
{
    linkNodes();
    limitLevels();
    for (const Node& node : nodes_)
        placeNode(node);
}

void ThreeDSReader::linkNodes()
{
    std::unordered_set<std::uint16_t> parentIds;
    for (const Node& node : nodes_)
        if (node.parentId != Node::None)
            parentIds.insert(node.parentId);

    std::unordered_map<std::uint16_t, Node*> parents;
    for (Node& node : nodes_) {
        if (!parentIds.contains(node.id) && !node.instanceName)
            continue;
        node.object = &makeNodeObject(node);
        parents[node.id] = &node;
    }
    parents[Node::None] = nullptr;
    for (Node& node : nodes_)
        if (const auto parent = parents.find(node.parentId); parent != parents.end())
            node.parent = parent->second;
}

QorObject& ThreeDSReader::makeNodeObject(const Node& node)
{
    const Mesh* const mesh = node.instanceName || node.name == NoMesh ? nullptr : findMesh(node.name);
    if (!mesh)
        return universe_.objects.add(node.instanceName.value_or("DUMMY"));
    mesh->object->setName(mesh->name + "_mesh");
    mesh->object->setFlag(QorObject::MeshPart, true);
    return universe_.objects.add(mesh->name);
}

// Nodes may hang on each other in a circle, or in a chain that is too long to be drawn. There, one of them
// hangs on the root.
void ThreeDSReader::limitLevels()
{
    constexpr int Deepest = 200;
    std::vector<Node*> path;
    for (Node& start : nodes_) {
        for (Node* node = &start; node && node->level == 0; node = node->parent) {
            node->level = Deepest; // for whoever comes back to it in a circle
            path.push_back(node);
        }
        for (; !path.empty(); path.pop_back()) {
            Node& node = *path.back();
            if (node.parent && node.parent->level == Deepest)
                node.parent = nullptr;
            node.level = node.parent ? node.parent->level + 1 : 1;
        }
    }
}

void ThreeDSReader::placeNode(const Node& node)
{
    const Mesh* const mesh = findMesh(node.name);
    if (!node.object && !mesh)
        return;
    QorObject& holder = node.parent ? *node.parent->object : root_;
    SO& instance = *holder.createSOAt(
        node.position.first.value_or(Vect3()), node.orientation.first.value_or(Vect3()),
        node.scales.first.value_or(Vect3{1, 1, 1}), 1, node.object ? node.object : mesh->object);
    const auto animate = [&](AnimValue& value, const ThreeDSTrack& track) {
        if (!track.later.empty())
            value.trackIn(universe_.animation).keys = track.later;
    };
    animate(instance.animatedPosition(), node.position);
    animate(instance.animatedOrientation(), node.orientation);
    animate(instance.animatedScales(), node.scales);
    if (!mesh)
        return;
    SO& shown = node.object ? *node.object->createSO(mesh->object) : instance;
    shown.setAnchor(node.pivot);
    shown.setMaterial(mesh->material);
}

} // namespace qorin
