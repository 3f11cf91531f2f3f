// Reads from a bay how the next one has to be built to be like it.
#pragma once

namespace qorin {

class PlanoPrefs;
class SO;

// False, and nothing is read, when the instance is no bay.
bool prefsFromBay(const SO& bay, PlanoPrefs& prefs);

} // namespace qorin
