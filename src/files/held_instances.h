// Forty objects that each show the one before twice make a small file, and more than anybody can draw.
#pragma once

namespace qorin {

class QorUniverse;

// Whether an object shows so many instances, at any depth and each as often as it is seen, that drawing them
// would never end.
bool holdsTooMuch(const QorUniverse& universe);

} // namespace qorin
