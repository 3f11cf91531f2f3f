// Model files that no writer makes: older ones, foreign ones, and hostile ones.
//
//     fileOf(chunk(0x800B, chunk(0x8002, name("Red") + value(33, 1.0f, 0.0f, 0.0f))))
#pragma once

#include "core/str.h"

#include <cstdint>
#include <span>

namespace qorin {

template <class... Numbers>
Str bytesOf(Numbers... numbers)
{
    Str bytes;
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
    return bytes;
}

template <class... Numbers>
Str value(std::uint16_t id, Numbers... numbers)
{
    return bytesOf(id, numbers...);
}

inline Str chunk(std::uint16_t tag, const Str& content)
{
    return bytesOf(tag, static_cast<std::uint32_t>(content.size() + 4)) + content;
}

inline Str name(const Str& text) { return chunk(0x8000, text); }

// The sizes of the values that are used here. Each file has such a table.
inline Str sizes()
{
    Str table(190, '\4');
    for (const int id : {1, 2, 32, 33, 40, 108})
        table[id] = 12;
    for (const int id : {31, 34, 38, 98, 99, 100, 101, 181})
        table[id] = 8;
    for (const int id : {58, 61})
        table[id] = 1;
    return bytesOf(static_cast<std::uint32_t>(table.size())) + table;
}

inline Str file(const Str& body, char packing = 0, const Str& kind = "QMO2")
{
    Str header(64, '\0');
    header.replace(16, 7, "QSTREAM");
    header[36] = packing;
    header.replace(48, kind.size(), kind);
    return header + body;
}

inline Str fileOf(const Str& records) { return file(sizes() + chunk(0x803B, records)); }

inline std::span<const std::uint8_t> spanOf(const Str& bytes)
{
    return {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()};
}

} // namespace qorin
