// The head of a statement: a class, perhaps a selector, and a function.
//
//     Color['Dark red'] RGB 0.5,0,0
#pragma once

#include "workspace/script_source.h"

namespace qorin {

class IQorinApplication;

// Runs one statement and answers its result. A fault is reported to the player's log and gives an empty one.
Str runStatement(IQorinApplication& player, std::string_view statement,
                 const ScriptSource& script = HostStatement);

} // namespace qorin
