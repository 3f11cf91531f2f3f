// Scenes take objects out of the files of others, and have no more than the names of these. Whoever writes a
// model asks here first whether it may take the place of the one that is there.
#pragma once

#include "core/str.h"

namespace qorin {

class QorObject;
class QorUniverse;

// Whether something of the file is shown by the scene that is to be written, or of which the object alone is,
// by that of another player, or by a step of undo of any: they would show other things the next time. The
// reason is in the trace. What comes from this file may always go back there, since the others are to show
// what has become of it.
bool isFileNeeded(const Str& file, const QorUniverse& scene, const QorObject* object = nullptr);

} // namespace qorin
