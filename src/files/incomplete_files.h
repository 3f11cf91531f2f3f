// Files that no scene has all of: those that are damaged, those that did not fit into memory, those of other
// programs, such as drawings, and those that nobody could open without their password. What a scene lacks is
// in its file alone, so a save over that file keeps it under another name.
//
//     rememberIncomplete(damagedBytes, Loss::Damage);
//     replaceModelFile("/models/shop.qmo", newBytes);   // what had these bytes is shop.damaged.qmo now
//     replaceModelFile("/models/plan.dxf", newBytes);   // the drawing is plan.original.dxf now
//
// A file is known again by what it holds, and not by its name: many names lead to it, it may be moved, and
// somebody may have put a good one in its place, or gone on with the drawing.
#pragma once

#include "core/str.h"

namespace qorin {

// Where pictures are damaged, all else is there. A protected file is a loss to all but the scene that was
// opened from it.
enum class Loss { None, Pictures, Memory, Damage, Protection, OtherFormat };

// By all the bytes of the file, or by the text of a model that is kept elsewhere.
void rememberIncomplete(std::string_view file, Loss loss);
Loss findLoss(std::string_view file);

// In the log, of a model that opens without a part.
void tellDamage(std::string_view model);

// Answers whether the file is written. Throws when it would replace one that cannot be kept. The scene may be
// the one `ofThisFile`.
bool replaceModelFile(const Str& path, std::string_view bytes, bool ofThisFile = false);

} // namespace qorin
