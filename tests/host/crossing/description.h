// What a player says about its scene.
#pragma once

#include "tests/host/crossing/scene.h"

#include <QStringList>

namespace crossing {

// All properties of these classes of the guide, and of all their elements: "Instance[0] Position -> 0,0,0".
QStringList describe(Scene& scene, const QStringList& classes);

} // namespace crossing
