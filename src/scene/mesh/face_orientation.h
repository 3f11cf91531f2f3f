// Turns the faces of a mesh so that they agree on where its outside is.
#pragma once

namespace qorin {

class QorShape;
class QorUniverse;

// Faces that share an edge look to the same side afterwards. The first face of each connected piece stays as
// it is.
void unifyNormals(QorShape& shape);

// Unifies the normals of each mesh of a universe.
void unifyUniverseNormals(QorUniverse& universe);

} // namespace qorin
