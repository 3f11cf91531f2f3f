// The version that statements answer and traces begin with. Hosts compare it, so it is not the library's own.
#pragma once

namespace qorin {

inline constexpr int MajorVersion = 3, MinorVersion = 11;

} // namespace qorin
