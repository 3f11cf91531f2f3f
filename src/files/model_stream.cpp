#include "files/model_stream.h"

#include "files/lznib.h"
#include "files/stream_header.h"

#include <limits>

namespace qorin {

namespace {

constexpr std::string_view Name = "QSTREAM", Kind = "QMO2", OldKind = "QMO";
constexpr std::size_t PackingAt = 36;

template <class T>
std::optional<T> numberAt(std::span<const std::uint8_t> bytes, std::size_t position)
{
    if (bytes.size() < position || bytes.size() - position < sizeof(T))
        return {};
    T number;
    std::memcpy(&number, bytes.data() + position, sizeof number);
    return number;
}

std::string_view textAt(std::span<const std::uint8_t> header, std::size_t position)
{
    constexpr std::size_t Length = 16;
    const std::string_view field(reinterpret_cast<const char*>(header.data()) + position, Length);
    return field.substr(0, field.find('\0'));
}

} // namespace

bool isModelStream(std::span<const std::uint8_t> bytes)
{
    if (bytes.size() < sizeof(StreamHeader) || textAt(bytes, 16) != Name)
        return false;
    const std::string_view kind = textAt(bytes, 48);
    return kind == Kind || kind == OldKind;
}

std::optional<ModelStream> ModelStream::open(std::span<const std::uint8_t> bytes, LoadSession& session)
{
    if (!isModelStream(bytes))
        return {};
    session.allowFor(bytes.size());
    ModelStream stream;
    stream.packing_ = static_cast<Packing>(bytes[PackingAt]);
    const auto behindHeader = bytes.subspan(sizeof(StreamHeader));
    if (stream.packing_ == Packing::None) {
        if (!session.spend(behindHeader.size()))
            return {};
        stream.body_.assign(behindHeader.begin(), behindHeader.end());
        return stream;
    }
    const auto plainSize = numberAt<std::uint32_t>(behindHeader, 0);
    if (!plainSize)
        return {};
    auto body = unpack(stream.packing_, behindHeader.subspan(sizeof *plainSize), *plainSize, session);
    if (!body)
        return {};
    stream.body_ = std::move(*body);
    return stream;
}

StreamItems itemsOf(std::span<const std::uint8_t> body)
{
    const auto count = numberAt<std::uint32_t>(body, 0);
    if (!count || *count > body.size() - sizeof *count)
        return {};
    return {body.subspan(sizeof *count + *count), body.subspan(sizeof *count, *count)};
}

std::optional<std::vector<std::uint8_t>> packModelStream(ChunkWriter& body)
{
    const std::vector<std::uint8_t>& plain = body.bytes().bytes();
    if (plain.size() > std::numeric_limits<std::int32_t>::max())
        return {};
    ByteWriter stream;
    stream.append(makeStreamHeader(Name, 1, static_cast<std::uint8_t>(Packing::Lznib), Kind));
    stream.write(static_cast<std::uint32_t>(plain.size()));
    stream.append(packLznib(plain));
    return stream.take();
}

} // namespace qorin
