// Cuts a script into its statements and runs one after the other.
//
//     Color New; Color RGB 1,0,0
//     !Color GetCount
//
// Statements end at ";" or at the line's end. The result of one that begins with "!" is shown to the user.
// Only passwords may hold these characters, in quotes.
#pragma once

#include "core/str.h"

#include <functional>
#include <optional>

namespace qorin {

// Answers the statement's result, or nothing when the script must not go on.
using StatementRunner = std::function<std::optional<Str>(std::string_view statement)>;
using ResultPresenter = std::function<void(std::string_view result)>;

// The text is a copy, since a statement may delete the script that it stands in. Throws where nobody can
// tell how far a password goes, and runs nothing from there on.
void runStatements(Str script, const StatementRunner& run, const ResultPresenter& show);

} // namespace qorin
