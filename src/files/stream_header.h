// The 64 bytes that every model stream starts with, and that say what follows. They are never packed.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace qorin {

using StreamHeader = std::array<std::uint8_t, 64>;

// Texts are cut to 15 characters, since readers look for the zero behind them. The packing method is that of
// everything after the header; 0 is none.
StreamHeader makeStreamHeader(std::string_view name, std::uint32_t version, std::uint8_t packingMethod,
                              std::string_view kind);

} // namespace qorin
