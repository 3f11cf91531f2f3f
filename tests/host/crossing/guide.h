// The words of the guide's tables, so that stories have new ones, too, as soon as they are explained.
#pragma once

#include <QMap>
#include <QStringList>

namespace crossing {

// What may stand in the place of a word in braces, as in "Tool SetCurrent '{Tool}'". It may have such words
// in it.
using Words = QMap<QString, QStringList>;

// "Shelf" are the statements that build the guide's first scene. "Tool" and "Command" are what these tables
// of the guide begin with, and "Property" are whole statements, such as "Material[{index}] Roughness
// {degrees}".
const Words& guide();

} // namespace crossing
