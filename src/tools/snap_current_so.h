// Moves the current instance so that one of its hot spots meets one of a neighbour, or a hot segment. Does
// nothing when that is farther away than the setting "SnapDistance".
#pragma once

namespace qorin {

class IQorinView;

void snapCurrentSO(IQorinView& view);

} // namespace qorin
