// Moves the camera to where the back of the selected bay covers a quadrilateral of the picture, as a
// photograph of a shop behind the scene wants it.
#pragma once

namespace qorin {

class IQorinApplication;

// Whether the user has drawn that, and selected a bay that is not turned.
bool canMatchPerspective(IQorinApplication& player);

// The camera stays, and the user is told, when it sees the bay so from nowhere.
void matchPerspective(IQorinApplication& player);

} // namespace qorin
