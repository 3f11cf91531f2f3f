// Moves instances so that a hot spot of the first one meets one of a neighbour, or a hot segment. Does
// nothing when that is farther away than the setting "SnapDistance" or, in a planogram, than a hand slips.
#pragma once

#include <vector>

namespace qorin {

class IQorinView;
class SO;

void snapCurrentSO(IQorinView& view);
// They keep their distances. Answers whether they have moved.
bool snapTogether(IQorinView& view, const std::vector<SO*>& instances);

} // namespace qorin
