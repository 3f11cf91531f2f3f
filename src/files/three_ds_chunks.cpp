#include "files/three_ds_chunks.h"

#include "core/encoding.h"

#include <cmath>

namespace qorin {

namespace {

enum : std::uint16_t {
    RealColor = 0x0010,
    ByteColor = 0x0011,
    LinearByteColor = 0x0012,
    LinearRealColor = 0x0013,
    WholePercentage = 0x0030,
    RealPercentage = 0x0031
};

} // namespace

std::optional<ThreeDSChunk> ThreeDSChunk::firstOf(std::string_view file)
{
    const std::span bytes(reinterpret_cast<const std::uint8_t*>(file.data()), file.size());
    return ThreeDSChunk(0, bytes, UINT32_MAX).takeInside();
}

std::optional<ThreeDSChunk> ThreeDSChunk::takeInside()
{
    constexpr std::size_t HeaderSize = 6;
    if (content_.left() < HeaderSize)
        return {};
    const auto id = read<std::uint16_t>();
    const std::uint64_t length = read<std::uint32_t>();
    if (length < HeaderSize || length - HeaderSize > content_.left() + missing_)
        return {};
    const std::size_t there = std::min<std::size_t>(length - HeaderSize, content_.left());
    return ThreeDSChunk(id, content_.take(there), length - HeaderSize - there);
}

Str ThreeDSChunk::readText()
{
    constexpr std::size_t MostCharacters = 255;
    Str text;
    while (!content_.atEnd()) {
        const char character = read<char>();
        if (character == '\0')
            break;
        text += character;
    }
    return Str(cutToLength(textFromOutside(text), MostCharacters));
}

float ThreeDSChunk::readReal()
{
    const auto value = read<float>();
    if (!std::isfinite(value))
        throw Exception("This is no number");
    return value;
}

Vect3 ThreeDSChunk::readVector()
{
    const float x = readReal(), y = readReal(), z = readReal();
    return {x, y, z};
}

std::optional<Vect3> ThreeDSChunk::readColor()
{
    std::optional<Vect3> color;
    forEachInside([&](ThreeDSChunk& inner) {
        const auto id = inner.getId();
        if (id == RealColor || id == LinearRealColor) {
            color = inner.readVector();
        } else if (id == ByteColor || id == LinearByteColor) {
            const float red = inner.read<std::uint8_t>(), green = inner.read<std::uint8_t>(),
                        blue = inner.read<std::uint8_t>();
            color = Vect3{red, green, blue} / 255;
        }
    });
    return color;
}

std::optional<float> ThreeDSChunk::readPercentage()
{
    std::optional<ThreeDSChunk> inner = takeInside();
    if (!inner || (inner->id_ != WholePercentage && inner->id_ != RealPercentage))
        return {};
    const float part =
        inner->id_ == WholePercentage ? inner->read<std::int16_t>() / 100.0f : inner->readReal();
    return std::clamp(part, -1.0f, 1.0f);
}

} // namespace qorin
