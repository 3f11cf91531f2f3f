// The head of a statement: a class, perhaps a selector, and a function.
//
//     Color['Dark red'] RGB 0.5,0,0
#pragma once

#include "core/str.h"

namespace qorin {

struct GuestModel;
class IQorinApplication;

// Runs one statement and answers its result. A fault is reported to the player's log and gives an empty one.
// With a guest, it is one of that model's own scripts.
Str runStatement(IQorinApplication& player, std::string_view statement, GuestModel* guest = nullptr);

} // namespace qorin
