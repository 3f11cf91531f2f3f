// Makes a scene what it was at an earlier time. What has not changed since is not touched, and whatever
// others have remembered of it stays good.
#pragma once

#include "files/scene_record.h"

namespace qorin {

// Answers false where the scene is not the same after all: then it is good for nothing. A new scene may
// become like one that it never was.
bool returnTo(const Pieces& before, QorUniverse& universe, SceneRecord& record);

} // namespace qorin
