// The chunks that a 3DS file is made of. Each has an id, fields, and often more chunks behind these.
//
//     chunk.forEachInside([&](ThreeDSChunk& inner) {
//         if (inner.getId() == TwoSided)
//             isTwoSided = true;
//     });
//
// Reading more than a chunk holds throws an Exception. It goes no further than to the walk that has met the
// chunk: this one is left out, and the walk goes on behind it. In a file that ends too early, the chunks at
// its end hold what is still there of them.
#pragma once

#include "core/byte_reader.h"
#include "core/str.h"
#include "core/vect_math.h"

#include <algorithm>
#include <vector>

namespace qorin {

class ThreeDSChunk {
public:
    // Nothing when the file does not begin with a chunk.
    static std::optional<ThreeDSChunk> firstOf(std::string_view file);

    std::uint16_t getId() const { return id_; }

    // Whether the file ends inside the chunk.
    bool isCut() const { return missing_ > 0; }

    template <class Visit>
    void forEachInside(Visit visit)
    {
        while (std::optional<ThreeDSChunk> inner = takeInside()) {
            try {
                visit(*inner);
            } catch (const Exception&) {
                continue;
            }
        }
    }
    std::optional<ThreeDSChunk> takeInside();

    template <class Number>
    Number read()
    {
        return content_.read<Number>();
    }
    void skip(std::size_t bytes) { content_.take(bytes); }
    Str readText();

    // What is no number, or endless, counts as missing.
    float readReal();
    Vect3 readVector();

    template <class Item>
    std::vector<Item> readItems(std::size_t count)
    {
        if (isCut())
            count = std::min(count, content_.left() / sizeof(Item));
        const auto bytes = content_.take(count * sizeof(Item));
        std::vector<Item> items(count);
        std::copy(bytes.begin(), bytes.end(), reinterpret_cast<std::uint8_t*>(items.data()));
        return items;
    }
    template <class Item>
    std::vector<Item> readCountedItems()
    {
        return readItems<Item>(read<std::uint16_t>());
    }

    // Of the chunks inside; the last one counts.
    std::optional<Vect3> readColor();
    // As a part of 1, from -1 to 1.
    std::optional<float> readPercentage();

private:
    ThreeDSChunk(std::uint16_t id, std::span<const std::uint8_t> content, std::uint64_t missing)
        : id_(id),
          content_(content),
          missing_(missing)
    {
    }

    std::uint16_t id_;
    ByteReader content_;
    std::uint64_t missing_; // how many bytes of the chunk lie behind the end of the file
};

} // namespace qorin
