// Makes one mesh of many: what an object shows at fixed places becomes its own mesh.
#pragma once

namespace qorin {

class QorObject;
class QorUniverse;

// For an object without a mesh whose instances all show one. Instances that have a material of their own,
// hang on another one, or show more than a visible mesh stay what they are. So do the objects that were
// shown.
void mergeSubShapes(QorObject& object);

// All objects of a universe. Those that nothing shows any more go.
void mergeSubShapes(QorUniverse& universe);

} // namespace qorin
