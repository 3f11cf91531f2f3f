// Makes a mesh of what lies on one layer of a block. Faces and meshes stay what they are. Lines, circles and
// arcs become walls as high as they are thick, and wide lines become bands or bars.
#pragma once

#include "core/vect_math.h"

namespace qorin {

class LoadSession;
class QorShape;
struct DXFLayerEntities;

struct DXFShapeOptions {
    Vect3 basePoint;     // becomes the origin
    float arcsAngle = 0; // of the pieces that circles and arcs are made of, in radians
};

// Throws when the mesh takes more memory than the session allows.
void addShapeFaces(QorShape& shape, const DXFLayerEntities& entities, const DXFShapeOptions& options,
                   LoadSession& session);

} // namespace qorin
