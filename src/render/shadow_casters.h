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
    const ShadowCasters& build(const QorObject& root, const Mat4& toCamera, const WorkLimit& limit);

private:
    // Whether all was found.
    bool buildAnew(const QorObject& root, const WorkLimit& limit);

    struct Level {
        AlignedVector<float> sides[2][3];

        void setCount(std::size_t count);
        void set(std::size_t place, const Box3& box)
        {
            for (int axis = 0; axis < 3; ++axis) {
                sides[0][axis][place] = box.min[axis];
                sides[1][axis][place] = box.max[axis];
            }
        }
        Box3 get(std::size_t place) const
        {
            Box3 box;
            for (int axis = 0; axis < 3; ++axis) {
                box.min[axis] = sides[0][axis][place];
                box.max[axis] = sides[1][axis][place];
            }
            return box;
        }
    };

    void measureShapes(const PlacedList& placed);
    static void measureNodes(const Level& below, std::size_t first, std::size_t end, Level& level);
    bool areScattered() const;
    void bringTogether();

    // Sums of widths, depths and heights.
    struct Extents {
        float ofShapes = 0, ofNodes = 0;
    };

    ShapePlacer placer_;
    std::vector<std::size_t> firstShapes_; // by group of the placer
    std::vector<const PlacedShape*> shapes_;
    std::vector<Level> levels_;
    std::vector<Extents> extents_; // by job
    FrameData glassView_;

    // For scattered shapes: by place, and what they were before.
    struct Place {
        std::uint32_t cube, shape;
    };
    std::vector<Place> order_, formerOrder_;
    std::vector<const PlacedShape*> formerShapes_;
    Level formerBoxes_;

    // What the tree was built from, while that is known to be all. It points to meshes and materials, which
    // tell their scene before they go. So whoever has the same root and changes finds them all.
    const QorObject* root_ = nullptr;
    std::size_t changes_ = 0;
    ShadowCasters casters_;
};

} // namespace qorin
