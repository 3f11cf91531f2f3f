// Puts the bays of another planogram behind those of this one.
#pragma once

namespace qorin {

class QorObject;
class QorUniverse;

// Takes over all that the other universe has. False, and nothing has changed, when there is no planogram in
// it.
bool appendProject(QorObject& planogram, QorUniverse& other);

} // namespace qorin
