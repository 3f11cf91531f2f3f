// All that may cast shadows in a frame, seen by the camera or not, in a tree in which a worker finds quickly
// what lies between some samples and a light.
#pragma once

#include "core/aligned.h"
#include "render/place_shapes.h"
#include "render/real_lights.h"

namespace qorin {

class ShadowCasterTree {
public:
    ShadowCasterTree();

    // Holds until the next call. Costs nothing while no scene has changed and only the camera moves.
    const ShadowCasters& build(const QorObject& root, const Mat3& toCamera, const WorkLimit& limit);

private:
    // Whether all was found.
    bool buildAnew(const QorObject& root, const WorkLimit& limit);

    struct Level {
        AlignedVector<float> sides[2][3];
    };

    void measureShapes(std::span<const PlacedShape* const> shapes, Level& level);
    static void measureNodes(const Level& below, std::size_t count, Level& level);

    ShapePlacer placer_;
    std::vector<Level> levels_;
    FrameData glassView_;

    // What the tree was built from, while that is known to be all. It points to meshes and materials, which
    // tell their scene before they go. So whoever has the same root and changes finds them all.
    const QorObject* root_ = nullptr;
    std::size_t changes_ = 0;
    ShadowCasters casters_;
};

} // namespace qorin
