// The desktop that the player runs on, shared with the host: a Qt host's own application object, or one that
// the library makes once and keeps while the process lives.
#pragma once

namespace qorin {

// Call this on the user-interface thread before anything else of the platform layer. It answers false where
// Qt would end the process or misbehave: without a display, in a host whose application object has no
// widgets, on a thread that is not Qt's. The trace is told why.
bool joinDesktop();

} // namespace qorin
