// Two files as others would send them, each with what must be seen of it: an architect's floor plan and a
// supplier's shelf. They are written from what is published about the formats, and know nothing of the
// readers.
#pragma once

#include "core/vect_math.h"
#include "tests/files/foreign_files.h"

namespace qorin {

// Where it comes to stand, whatever blocks or nodes it went through. Seen from its front, the corners run
// counter-clockwise.
struct SampleFace {
    Str material;
    std::vector<Vect3> corners;
    std::vector<Vect2> texCoords{}; // one for each corner, or none
};
using SampleFaces = std::vector<SampleFace>;

// Statements with their answers, in this order.
using SampleAnswers = std::vector<std::pair<const char*, const char*>>;

struct ForeignSample {
    Str file;
    SampleFaces faces;
    SampleAnswers answers;
    SampleFaces lastFaces{}; // at the last frame of the animation, if there is one
};

// To be saved as "plan.dxf", in metres.
ForeignSample floorPlan();

// To be saved as "shelf.3ds", in centimetres. Its labels show the picture "Label.png".
ForeignSample supplierShelf();

} // namespace qorin
