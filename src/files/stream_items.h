// Reads the body of a model stream: values and chunks, one after another, in whatever order they stand. What
// a reader does not know it passes over.
//
//     for (const StreamItem& item : chunk.items())
//         switch (item.id) {
//         case 0x8000: name = item.text(); break;
//         case 33: rgb = item.as<Vect3>().value_or(rgb); break;
//         }
//
// Nothing here reads beyond what is there. Where an item claims more than that, the walk ends before it.
#pragma once

#include "core/byte_reader.h"
#include "core/encoding.h"
#include "files/value_sizes.h"
#include "scene/store.h"

#include <cstdint>
#include <cstring>
#include <optional>
#include <span>

namespace qorin {

class StreamItems;

struct StreamItem {
    static constexpr std::uint16_t FirstChunk = 0x8000; // lower ids are values

    std::uint16_t id = 0;
    std::span<const std::uint8_t> data;
    std::span<const std::uint8_t> valueSizes; // of the stream

    // The file says how long a value is: the beginning of a longer one counts. Nothing for a shorter one, and
    // for numbers that are none.
    template <class T>
    std::optional<T> as() const
    {
        static_assert(std::is_trivially_copyable_v<T>);
        if (id >= FirstChunk || data.size() < StoredSize<T>)
            return {};
        T value{};
        std::memcpy(static_cast<void*>(&value), data.data(), StoredSize<T>);
        if (!stored_values::isFinite(value))
            return {};
        return value;
    }

    // A text ends at a zero, if there is one.
    Str text() const
    {
        const std::string_view bytes(reinterpret_cast<const char*>(data.data()), data.size());
        return textFromOutside(bytes.substr(0, bytes.find('\0')));
    }

    // What a chunk holds.
    StreamItems items() const;

    // The last item of this id in there: nothing, with no data, when there is none.
    StreamItem find(std::uint16_t itemId) const;
};

// A byte may hold anything, and is true unless it is 0.
template <>
inline std::optional<bool> StreamItem::as<bool>() const
{
    const std::optional<std::uint8_t> byte = as<std::uint8_t>();
    return byte ? std::optional(*byte != 0) : std::nullopt;
}

// Texts stand in chunks.
template <>
inline std::optional<Str> StreamItem::as<Str>() const
{
    return text();
}

class StreamItems {
public:
    StreamItems() = default;
    StreamItems(std::span<const std::uint8_t> bytes, std::span<const std::uint8_t> valueSizes)
        : bytes_(bytes),
          valueSizes_(valueSizes)
    {
    }

    class Iterator {
    public:
        explicit Iterator(const StreamItems& items) : rest_(items.bytes_)
        {
            item_.valueSizes = items.valueSizes_;
            ++*this;
        }

        const StreamItem& operator*() const { return item_; }
        Iterator& operator++();
        bool operator==(std::default_sentinel_t) const { return isAtEnd_; }

        // What comes behind the item, or is left over at the end.
        ByteReader rest() const { return rest_; }

    private:
        StreamItem item_;
        ByteReader rest_;
        bool isAtEnd_ = false;
    };
    Iterator begin() const { return Iterator(*this); }
    std::default_sentinel_t end() const { return {}; }

private:
    std::span<const std::uint8_t> bytes_, valueSizes_;
};

inline StreamItems StreamItem::items() const
{
    return id >= FirstChunk ? StreamItems(data, valueSizes) : StreamItems();
}

inline StreamItem StreamItem::find(std::uint16_t itemId) const
{
    StreamItem found;
    for (const StreamItem& item : items())
        if (item.id == itemId)
            found = item;
    return found;
}

} // namespace qorin
