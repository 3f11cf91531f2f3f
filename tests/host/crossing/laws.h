// What must hold whatever a host and its user have done.
#pragma once

#include "tests/host/crossing/scene.h"

namespace crossing {

// Answers what does not hold, or nothing. The reader is another player that opens what this one saves.
QString findBrokenLaw(Scene& scene, Scene& reader);

} // namespace crossing
