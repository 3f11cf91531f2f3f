// Writes the body of a model stream: values, and chunks that hold values, other chunks, or bytes.
//
//     {
//         const auto color = writer.open(0x8002);   // ends with the scope
//         writer.text(0x8000, "Red");
//         writer.value<33>(Vect3(1, 0, 0));
//     }
//
// Each value has an id, which says its size: see value_sizes.h. One of another size does not compile.
#pragma once

#include "core/byte_writer.h"
#include "core/str.h"
#include "files/value_sizes.h"

namespace qorin {

class ChunkWriter {
public:
    ChunkWriter();

    class Chunk {
    public:
        Chunk(ChunkWriter& writer, std::uint16_t tag);
        Chunk(const Chunk&) = delete;
        Chunk& operator=(const Chunk&) = delete;
        ~Chunk();

    private:
        ChunkWriter& writer_;
        std::size_t lengthAt_;
    };
    [[nodiscard]] Chunk open(std::uint16_t tag) { return {*this, tag}; }

    template <std::uint16_t Id, class T>
    void value(const T& value)
    {
        static_assert(std::is_trivially_copyable_v<T> && StoredSize<T> == ValueSizes[Id]);
        bytes_.write(Id);
        bytes_.append({reinterpret_cast<const std::uint8_t*>(&value), StoredSize<T>});
    }

    // For tables of fields, some of which are texts.
    template <std::uint16_t Id>
    void value(const Str& value)
    {
        text(Id, value);
    }

    // A chunk that holds nothing but these bytes. Throws as soon as a file could not hold them all, since a
    // few large pictures would take all memory before the end.
    void data(std::uint16_t tag, std::span<const std::uint8_t> bytes);

    // A chunk that holds nothing but a text, in the characters of files: see core/encoding.h.
    void text(std::uint16_t tag, std::string_view text);

    // What is inside the chunk that is open, for whoever brings it in a form of its own.
    ByteWriter& bytes() { return bytes_; }

    // The body with its sum, once all is in there. Throws when it is too large for a file.
    const std::vector<std::uint8_t>& finish();

private:
    void needRoom(std::size_t size) const;

    ByteWriter bytes_;
    std::size_t sumAt_ = 0;
};

} // namespace qorin
