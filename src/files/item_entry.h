// What there is to know of an item of a model file without reading one. The tables of docs/model-files.md are
// written from these entries, so each tells its meaning to somebody who has nothing but that page.
//
//     constexpr ItemEntry FileName{0x801A, "its file", holds::a<Str>};
//     writer.text(FileName, picture.getFileName());   // an entry serves as its number
//
// Most items are fields of records, which are entries as well: see files/record_fields.h.
#pragma once

#include "core/str.h"
#include "core/vect_math.h"

#include <cstdint>
#include <iterator>
#include <string_view>
#include <type_traits>
#include <vector>

namespace qorin {

class QorColor;
class QorColorMap;
class QorLightSource;
class QorMaterial;
class QorNoiseGenerator;
class QorObject;
class QorPicture;
class QorScript;
class QorShape;
class QorSolidTexture;

struct ItemEntry;

struct ItemContent {
    std::string_view type;
    std::uint16_t recordTag = 0;                           // of each record in a list
    std::vector<ItemEntry> (*getItems)() = nullptr;        // of such a record, or of the chunk itself
    std::vector<std::string_view> (*getNames)() = nullptr; // of which a text is one
};

struct ItemEntry {
    std::uint16_t id;
    std::string_view meaning;
    ItemContent content;

    constexpr operator std::uint16_t() const { return id; }
};

// All entries of some tables, and single ones, in their order.
template <const auto&... Entries>
std::vector<ItemEntry> itemsOf()
{
    std::vector<ItemEntry> items;
    const auto add = [&](const auto& entries) {
        if constexpr (std::is_array_v<std::remove_cvref_t<decltype(entries)>>)
            items.insert(items.end(), std::begin(entries), std::end(entries));
        else
            items.push_back(entries);
    };
    (add(Entries), ...);
    return items;
}

// What an item can hold. The page explains the types.
namespace holds {

inline constexpr ItemContent bytes{"bytes"}, pixels{"pixels"}, reals{"row of reals"},
    integers{"row of integers"};

// A chunk with the items of these tables and entries.
template <const auto&... Entries>
inline constexpr ItemContent record{"record", 0, &itemsOf<Entries...>};

// A chunk with any number of such records.
template <std::uint16_t RecordTag, const auto&... Entries>
inline constexpr ItemContent records{"records", RecordTag, &itemsOf<Entries...>};

// The name of a kind out of such a family as core/named_kinds.h tells of.
template <auto GetKinds>
std::vector<std::string_view> namesOf()
{
    std::vector<std::string_view> names;
    for (const auto& kind : GetKinds())
        names.push_back(kind.name);
    return names;
}
template <auto GetKinds>
inline constexpr ItemContent nameOf{"text", 0, nullptr, &namesOf<GetKinds>};

constexpr std::string_view typeOf(const Str*) { return "text"; }
constexpr std::string_view typeOf(const bool*) { return "flag"; }
constexpr std::string_view typeOf(const std::int32_t*) { return "integer"; }
constexpr std::string_view typeOf(const std::uint32_t*) { return "integer"; }
constexpr std::string_view typeOf(const float*) { return "real"; }
constexpr std::string_view typeOf(const Vect2*) { return "2 reals"; }
constexpr std::string_view typeOf(const Vect3*) { return "3 reals"; }

// Nodes are referred to by their places among those of their kind.
constexpr std::string_view typeOf(const QorColor*) { return "colour"; }
constexpr std::string_view typeOf(const QorColorMap*) { return "colour map"; }
constexpr std::string_view typeOf(const QorLightSource*) { return "light source"; }
constexpr std::string_view typeOf(const QorMaterial*) { return "material"; }
constexpr std::string_view typeOf(const QorNoiseGenerator*) { return "noise generator"; }
constexpr std::string_view typeOf(const QorObject*) { return "object"; }
constexpr std::string_view typeOf(const QorPicture*) { return "picture"; }
constexpr std::string_view typeOf(const QorScript*) { return "script"; }
constexpr std::string_view typeOf(const QorShape*) { return "mesh"; }
constexpr std::string_view typeOf(const QorSolidTexture*) { return "solid texture"; }

template <class T>
inline constexpr ItemContent a{typeOf(static_cast<const T*>(nullptr))};

} // namespace holds

} // namespace qorin
