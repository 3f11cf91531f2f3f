// How products hang: they stand on a shelf, or are put on the pegs of a bay's back. And whether there is
// room.
#pragma once

#include "scene/qor_object.h"
#include "scene/snapping.h"

#include <optional>
#include <vector>

namespace qorin {

enum class Mount { None, OnShelf, OnPegs };

// None for what is no product column.
Mount getMount(const QorObject& object);

// Gives a column the hook and the hot spots to hang that way. Its instances hang on nothing then.
void setProductColumnMount(QorObject& column, Mount mount);
// Sets the mount of the columns of some instances. Whoever hung by their hooks hangs elsewhere then. False,
// and all is as it was, when one of them finds no room.
bool setProductColumnMount(const std::vector<SO*>& instances, Mount mount);

// Gives a new column only the hook of a mount.
void addMountHook(QorObject& column, Mount mount);

// How many columns a shelf may carry. Nothing where there is no limit.
std::optional<int> maxFacings(const SO& shelf);
// How many it carries, those included that stand on others.
int productColumnCount(const SO& shelf);
// Only product columns are ever refused.
bool canTakeProduct(const SO& shelf, const QorObject& item);

// Where a new element would hang that is dropped at a point. How far behind the front that is does not count,
// and who is to stand on others has to be over them.
std::optional<NearestParent> findNearestShelf(const QorObject& planogram, const QorObject& item,
                                              const Vect3& point);
// Hangs it there. False when there is no such hook.
bool hookAt(SO& item, const Vect3& point);

// Hangs an element on the nearest hook of a shelf or bay that still has room, and lays it there. How far
// behind the front that is does not count. False, and the element hangs on nothing, when there is none.
bool hookToNearest(SO& item);
// Hangs an element on the nearest hook of one shelf, which takes it also when it is full.
bool hookTo(SO& item, SO& shelf);

} // namespace qorin
