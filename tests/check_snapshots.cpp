// While tests run, each snapshot is compared with one that is made anew. So whatever changes a scene without
// telling of it is found by the first test that does so with undo switched on.
#include "files/scene_record.h"

namespace qorin {

[[maybe_unused]] static const bool isChecked = SceneRecord::isChecked = true;

} // namespace qorin
