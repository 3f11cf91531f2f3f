// The first step of a frame: finds the meshes that the camera may see, with the part of the picture that each
// of them touches.
//
//     ShapePlacer placer;                       // keeps its memory from frame to frame
//     frame.shapes = placer.place(frame.view, roots, options);
#pragma once

#include "core/vect_math.h"
#include "render/frame_records.h"

#include <memory>
#include <span>
#include <vector>

namespace qorin {

class QorMaterial;
class QorObject;
class SO;
class WorkLimit;

struct PlacingOptions {
    const SO* highlighted = nullptr;  // with all that it shows; selected instances are highlighted anyway
    bool showsLights = false;         // the objects that stand for lights
    bool keepsMeshesWhole = false;    // else a large one is placed in parts
    const WorkLimit* limit = nullptr; // when it is over, what has been found is all; null for none
};

// An object that is drawn with all that it holds: the scene, and whatever is to be seen beside it. Another
// universe's must be ready to be drawn as well.
struct PlacedRoot {
    const QorObject* object;
    Mat4 toPicture; // from its coordinates into the picture's space
    bool isHighlighted = false;
};

class ShapePlacer {
public:
    ShapePlacer();
    ~ShapePlacer();

    // The list holds until the next call.
    PlacedList place(const FrameView& view, std::span<const PlacedRoot> roots, const PlacingOptions& options);

    // All that casts shadows, in the order and the space of the scene, wherever a camera looks. They have no
    // rectangles. Also holds until the next call.
    struct Casters {
        PlacedList shapes;
        bool areAll; // else there was no time or no memory for some
    };
    Casters placeCasters(const QorObject& root, const WorkLimit& limit);

private:
    struct Branch;
    struct Part;
    struct Found;
    class Walk;

    struct Selection;
    bool find(std::span<const PlacedRoot> roots, const Selection& selection); // false when a part has failed
    void divide(std::span<const PlacedRoot> roots, const Selection& selection);

    std::vector<std::unique_ptr<Branch>> branches_;
    std::vector<Part> parts_;
    std::vector<std::size_t> firstParts_; // of each job, and behind the last one
    std::vector<Found> found_;            // by part
    std::vector<PlacedGroup> groups_;     // by part
};

} // namespace qorin
