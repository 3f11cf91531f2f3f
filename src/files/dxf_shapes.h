// Makes a mesh of what lies on one layer of a block. Faces and meshes stay what they are. Lines, circles and
// arcs become walls as high as they are thick, and wide lines become bands or bars.
#pragma once

#include "core/vect_math.h"

#include <optional>

namespace qorin {

class LoadSession;
class QorShape;
struct DXFLayerEntities;

// Draws the flat lines of a plan as bars. Lines that have a width or a thickness keep it.
struct DXFPen {
    float width = 0, thickness = 0;
};

struct DXFShapeOptions {
    Vect3 basePoint;             // becomes the origin
    float arcsAngle = 0;         // of the pieces that circles and arcs are made of, in radians
    std::optional<DXFPen> pen{}; // without it, what is flat and has no width is not seen
};

// Throws when the mesh takes more memory than the session allows.
void addShapeFaces(QorShape& shape, const DXFLayerEntities& entities, const DXFShapeOptions& options,
                   LoadSession& session);

} // namespace qorin
