// The first steps of a frame: finds the meshes that the camera may see, with the part of the picture that
// each of them touches, and puts the nearest first.
//
//     ShapePlacer placer;                       // keeps its memory from frame to frame
//     frame.shapes = placer.place(frame.view, root, toPicture, options);
#pragma once

#include "core/vect_math.h"
#include "render/frame_records.h"

#include <memory>
#include <vector>

namespace qorin {

class QorMaterial;
class QorObject;
class SO;

struct PlacingOptions {
    const SO* highlighted = nullptr; // with all that it shows; selected instances are highlighted anyway
    bool showsLights = false;        // the objects that stand for lights
};

class ShapePlacer {
public:
    ShapePlacer();
    ~ShapePlacer();

    // `toPicture` leads from the root's coordinates into the picture's space. The list holds until the next
    // call.
    PlacedList place(const FrameView& view, const QorObject& root, const Mat4& toPicture,
                     const PlacingOptions& options);

private:
    struct Branch;
    struct Part;
    struct Found;
    class Walk;

    void divide(const QorObject& root, const Mat4& toPicture, const PlacingOptions& options);
    PlacedList sort();

    std::vector<std::unique_ptr<Branch>> branches_;
    std::vector<Part> parts_;
    std::vector<std::vector<Found>> found_; // by part

    std::vector<std::int16_t> rectangles_[4];
    std::vector<float> nearest_;
    std::vector<const PlacedShape*> shapes_;
    std::vector<std::uint32_t> buckets_;
};

} // namespace qorin
