// Writes the files of other programs, for tests and benchmarks of the importers.
//
//     const Str drawing = dxfSection("ENTITIES", {{0, "LINE"}, {8, "Walls"}, {39, "2.5"}, {11, "100"}});
//
//     const Str file = Chunk3DS(0x4D4D).add(Chunk3DS(0x3D3D).add(Chunk3DS(0x0100).put(1.0f)));
#pragma once

#include "core/numbers.h"

#include <utility>
#include <vector>

namespace qorin {

// A group code with its value.
using DXFPairs = std::vector<std::pair<int, Str>>;

inline Str dxfText(const DXFPairs& pairs)
{
    Str text;
    for (const auto& [code, value] : pairs)
        text += "  " + intToText(code) + '\n' + value + '\n';
    return text;
}

inline Str dxfSection(const Str& name, const DXFPairs& pairs)
{
    return dxfText({{0, "SECTION"}, {2, name}}) + dxfText(pairs) + dxfText({{0, "ENDSEC"}});
}

// A piece of a 3DS file: its fields, then the pieces inside it.
class Chunk3DS {
public:
    explicit Chunk3DS(std::uint16_t id) : id_(id) {}

    // Numbers as they are in memory, and texts with a zero behind them.
    template <class... Values>
    Chunk3DS& put(const Values&... values)
    {
        (append(values), ...);
        return *this;
    }
    Chunk3DS& add(const Chunk3DS& inner)
    {
        content_ += Str(inner);
        return *this;
    }
    Chunk3DS& add(const std::vector<Chunk3DS>& all)
    {
        for (const Chunk3DS& inner : all)
            add(inner);
        return *this;
    }

    operator Str() const
    {
        Chunk3DS header(id_);
        header.put(id_, static_cast<std::uint32_t>(content_.size() + 6));
        return header.content_ + content_;
    }

private:
    template <class Value>
    void append(const Value& value)
    {
        if constexpr (std::is_arithmetic_v<Value>)
            content_.append(reinterpret_cast<const char*>(&value), sizeof value);
        else
            content_.append(value).push_back('\0');
    }

    std::uint16_t id_;
    Str content_;
};

} // namespace qorin
