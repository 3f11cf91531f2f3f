#include "files/model_stream.h"

#include "core/base64.h"
#include "core/byte_reader.h"
#include "files/body_check.h"
#include "files/lznib.h"
#include "files/packing.h"

namespace qorin {

namespace {

constexpr std::string_view Name = "QSTREAM", Kind = "QMO2", OldKind = "QMO";
constexpr std::size_t PackingAt = 36;

std::string_view textAt(std::string_view header, std::size_t position)
{
    const std::string_view field = header.substr(position, 16);
    return field.substr(0, field.find('\0'));
}

} // namespace

bool isModelStream(std::string_view bytes)
{
    if (bytes.size() < sizeof(StreamHeader) || textAt(bytes, 16) != Name)
        return false;
    const std::string_view kind = textAt(bytes, 48);
    return kind == Kind || kind == OldKind;
}

bool isModelFile(std::string_view file)
{
    const std::string_view start = file.substr(0, ModelStart);
    return isModelStream(start) || isModelStream(base64Decode(start).value_or(""));
}

std::optional<ModelStream> ModelStream::open(std::span<const std::uint8_t> bytes, LoadSession& session)
{
    if (!isModelStream({reinterpret_cast<const char*>(bytes.data()), bytes.size()}))
        return {};
    ModelStream stream;
    const auto packing = static_cast<Packing>(bytes[PackingAt]);
    ByteReader behindHeader(bytes.subspan(sizeof(StreamHeader)));
    bool isUnpacked = true;
    if (packing == Packing::None) {
        session.spend(behindHeader.left());
        const auto body = behindHeader.takeRest();
        stream.body_.assign(body.begin(), body.end());
    } else {
        const auto plainSize = behindHeader.readIfThere<std::uint32_t>().value_or(0);
        session.spend(plainSize);
        Unpacked body = unpack(packing, behindHeader.takeRest(), plainSize);
        stream.body_ = std::move(body.plain);
        isUnpacked = body.isWhole;
    }
    if (!isUnpacked || !isWhole(stream.body_)) {
        session.lose(Loss::Damage);
        stream.isCut_ = mendEnd(stream.body_);
    }
    return stream;
}

StreamItems itemsOf(std::span<const std::uint8_t> body)
{
    ByteReader reader(body);
    const auto count = reader.readIfThere<std::uint32_t>();
    if (!count || *count > reader.left())
        return {};
    const auto valueSizes = reader.take(*count);
    return {reader.takeRest(), valueSizes};
}

std::vector<std::uint8_t> packModelStream(ChunkWriter& body)
{
    const std::vector<std::uint8_t>& plain = body.finish();
    ByteWriter stream;
    stream.append(makeStreamHeader(Name, 1, static_cast<std::uint8_t>(Packing::Lznib), Kind));
    stream.write(static_cast<std::uint32_t>(plain.size()));
    stream.append(packLznib(plain));
    return stream.take();
}

} // namespace qorin
