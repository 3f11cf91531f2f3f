// Puts the bays of another planogram behind those of this one, and all else that it has to where it was.
#pragma once

namespace qorin {

class QorObject;
class QorUniverse;

// Takes over all that the other universe has. False, and nothing has changed, when nothing stands in it.
bool appendProject(QorObject& planogram, QorUniverse& other);

} // namespace qorin
