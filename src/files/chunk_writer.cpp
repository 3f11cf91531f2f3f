#include "files/chunk_writer.h"

#include "core/encoding.h"
#include "core/exceptions.h"
#include "files/body_check.h"

#include <limits>

namespace qorin {

namespace {

constexpr std::size_t MaxSize = std::numeric_limits<std::int32_t>::max(); // of a body, for all who read it

}

ChunkWriter::ChunkWriter()
{
    bytes_.write(static_cast<std::uint32_t>(ValueSizes.size()));
    bytes_.append(ValueSizes);
    const Chunk sum = open(BodySum);
    sumAt_ = bytes_.bytes().size();
    bytes_.write(std::uint32_t{0}); // until all is written
}

const std::vector<std::uint8_t>& ChunkWriter::finish()
{
    needRoom(0);
    bytes_.overwrite(sumAt_, sumOfBody(bytes_.bytes(), sumAt_));
    return bytes_.bytes();
}

ChunkWriter::Chunk::Chunk(ChunkWriter& writer, std::uint16_t tag) : writer_(writer)
{
    writer.bytes_.write(tag);
    lengthAt_ = writer.bytes_.bytes().size();
    writer.bytes_.write(std::uint32_t{0}); // until the end is known
}

ChunkWriter::Chunk::~Chunk()
{
    writer_.bytes_.overwrite(lengthAt_,
                             static_cast<std::uint32_t>(writer_.bytes_.bytes().size() - lengthAt_));
}

void ChunkWriter::data(std::uint16_t tag, std::span<const std::uint8_t> bytes)
{
    needRoom(bytes.size());
    const Chunk chunk = open(tag);
    bytes_.append(bytes);
}

void ChunkWriter::needRoom(std::size_t size) const
{
    if (bytes_.bytes().size() + size > MaxSize)
        throw Exception("It would have more than 2 GB");
}

void ChunkWriter::text(std::uint16_t tag, std::string_view text)
{
    const Str stored = textForFile(text);
    data(tag, {reinterpret_cast<const std::uint8_t*>(stored.data()), stored.size()});
}

} // namespace qorin
