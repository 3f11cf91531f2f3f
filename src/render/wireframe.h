// The wireframe: the edges of all that a camera sees, also of what is hidden. Lines add up where they cross,
// so the picture is bright where there is much.
//
// Several workers draw at once, each a strip of the picture, and each its lines in the order of the frame: so
// the picture does not depend on them.
#pragma once

#include "pictures/picture24.h"
#include "render/place_shapes.h"

namespace qorin {

struct FrameRequest;

class WireframeRenderer {
public:
    WireframeRenderer();
    ~WireframeRenderer();

    // Reads the object, the camera, the symbols, the background and the time of the request. When something
    // in it is highlighted, all else is dimmed. False when there was no time for some lines.
    bool draw(const FrameRequest& request, Picture24& target);

private:
    class Part;

    ShapePlacer placer_;
    std::vector<Part> parts_;                // the lines of some shapes each
    std::vector<std::vector<Vect3>> strips_; // the pixels that are being drawn
};

} // namespace qorin
