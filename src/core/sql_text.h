// Values inside the SQL statements that the host runs. Every one of them goes through here: a quote in a
// product's name must not end the value.
#pragma once

#include "core/str.h"

namespace qorin {

// With every single quote doubled, for a value between quotes that are there already.
Str sqlEscape(std::string_view text);

// The whole literal: 'O''Brien'.
Str sqlQuote(std::string_view text);

} // namespace qorin
