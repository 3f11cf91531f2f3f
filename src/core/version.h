// The version of the library. Statements answer it, traces begin with it, and CMake reads it here for
// packages.
#pragma once

namespace qorin {

inline constexpr int MajorVersion = 3, MinorVersion = 11;

} // namespace qorin
