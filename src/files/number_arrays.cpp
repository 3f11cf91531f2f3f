#include "files/number_arrays.h"

#include "core/byte_reader.h"
#include "files/group_bit_decoder.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

constexpr std::uint16_t QuantizationId = 31, Codes = 0x8001;
constexpr float HighestCode = 65535;

struct Quantization {
    float lowest, step;
};

Quantization quantizationOf(std::span<const float> values)
{
    float lowest = 1e20f, highest = -1e20f;
    for (const float value : values) {
        lowest = value < lowest ? value : lowest;
        highest = value > highest ? value : highest;
    }
    return {lowest, (highest - lowest) / HighestCode};
}

// Whole numbers are stored as narrow as their differences allow.
enum Width : std::uint16_t { Byte, Short, Long };

template <class Number>
bool hold(std::span<const std::int32_t> values)
{
    return std::ranges::all_of(values,
                               [](std::int32_t value) { return value == static_cast<Number>(value); });
}

template <class Number>
void append(ByteWriter& bytes, std::span<const std::int32_t> values)
{
    for (const std::int32_t value : values)
        bytes.write(static_cast<Number>(value));
}

// Sums wrap around, as differences do when they are made.
std::int32_t sumOf(std::int32_t a, std::int32_t b)
{
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(a) + static_cast<std::uint32_t>(b));
}

template <class Number>
std::vector<std::int32_t> sumDifferences(ByteReader& reader, std::uint32_t count)
{
    const auto stored = reader.take(std::size_t{count} * sizeof(Number));
    std::vector<std::int32_t> values(count);
    std::int32_t sum = 0;
    for (std::uint32_t i = 0; i < count; ++i) {
        Number difference;
        std::memcpy(&difference, stored.data() + i * sizeof difference, sizeof difference);
        values[i] = sum = sumOf(sum, difference);
    }
    return values;
}

std::vector<std::int32_t> readDifferences(ByteReader& reader)
{
    const auto count = reader.read<std::uint32_t>();
    switch (reader.read<std::uint16_t>()) {
    case Byte:
        return sumDifferences<std::int8_t>(reader, count);
    case Short:
        return sumDifferences<std::int16_t>(reader, count);
    case Long:
        return sumDifferences<std::int32_t>(reader, count);
    }
    return {};
}

std::vector<std::int32_t> readCodedDifferences(ByteReader& reader)
{
    std::vector<std::int32_t> values;
    GroupBitDecoder decoder{BitStream(reader)};
    std::int32_t sum = 0;
    while (!decoder.atEnd())
        values.push_back(sum = sumOf(sum, decoder.decode()));
    return values;
}

std::optional<std::vector<float>> readCodes(ByteReader reader, std::size_t count, Quantization quantization)
{
    const auto codes = reader.take(count * sizeof(std::uint16_t));
    std::vector<float> values(count);
    for (std::size_t i = 0; i < count; ++i) {
        std::uint16_t code;
        std::memcpy(&code, codes.data() + i * sizeof code, sizeof code);
        values[i] = static_cast<float>(code) * quantization.step + quantization.lowest;
    }
    return values;
}

// Differences that are missing at the end are 0.
std::optional<std::vector<float>> readCodedCodes(ByteReader reader, std::size_t count,
                                                 Quantization quantization)
{
    const BitStream stream(reader);
    // Each number takes a bit at least, so no small file makes a long row.
    if (count > stream.left())
        return {};
    GroupBitDecoder decoder(stream);
    std::vector<float> values(count);
    std::int32_t sum = 0;
    for (float& value : values) {
        sum = sumOf(sum, decoder.decode());
        value = static_cast<float>(sum) * quantization.step + quantization.lowest;
    }
    return values;
}

// A number takes a byte at least, or a bit where it is coded, as in files of the first version.
void spendOnNumbers(const ModelReader& reader, const StreamItem& chunk, std::int32_t version)
{
    reader.spend((version == 1 ? 8 : 1) * chunk.data.size() * sizeof(float));
}

} // namespace

void writeFloats(ModelWriter& writer, std::uint16_t tag, std::span<const float> values)
{
    const Quantization quantization = quantizationOf(values);
    const float stepsPerUnit = 1 / quantization.step;
    const auto chunk = writer.open(tag);
    writer.value<QuantizationId>(quantization);
    const auto codes = writer.open(Codes);
    for (const float value : values) {
        const float code = (value - quantization.lowest) * stepsPerUnit + 0.5f;
        writer.bytes().write(static_cast<std::uint16_t>(code >= 0 ? std::min(code, HighestCode) : 0));
    }
}

void writeInts(ModelWriter& writer, std::uint16_t tag, std::span<const std::int32_t> values)
{
    std::vector<std::int32_t> differences(values.size());
    std::int32_t previous = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        differences[i] = static_cast<std::int32_t>(static_cast<std::uint32_t>(values[i]) -
                                                   static_cast<std::uint32_t>(previous));
        previous = values[i];
    }
    const Width width = hold<std::int8_t>(differences)    ? Byte
                        : hold<std::int16_t>(differences) ? Short
                                                          : Long;
    const auto chunk = writer.open(tag);
    ByteWriter& bytes = writer.bytes();
    bytes.write(static_cast<std::uint32_t>(values.size()));
    bytes.write(static_cast<std::uint16_t>(width));
    switch (width) {
    case Byte:
        return append<std::int8_t>(bytes, differences);
    case Short:
        return append<std::int16_t>(bytes, differences);
    case Long:
        return append<std::int32_t>(bytes, differences);
    }
}

std::optional<std::vector<float>> readFloats(const ModelReader& reader, const StreamItem& chunk,
                                             std::size_t count)
try {
    spendOnNumbers(reader, chunk, reader.versions.reals);
    std::optional<Quantization> quantization;
    std::optional<ByteReader> codes;
    for (const StreamItem& item : chunk.items()) {
        if (item.id == QuantizationId)
            quantization = item.as<Quantization>();
        else if (item.id == Codes)
            codes = ByteReader(item.data);
    }
    if (!quantization || !codes)
        return {};
    switch (reader.versions.reals) {
    case 1:
        return readCodedCodes(*codes, count, *quantization);
    case 2:
        return readCodes(*codes, count, *quantization);
    }
    return {};
} catch (const Exception&) { // the data ends too early
    return {};
}

std::vector<std::int32_t> readInts(const ModelReader& reader, const StreamItem& chunk)
try {
    spendOnNumbers(reader, chunk, reader.versions.integers);
    ByteReader bytes(chunk.data);
    switch (reader.versions.integers) {
    case 1:
        return readCodedDifferences(bytes);
    case 2:
        return readDifferences(bytes);
    }
    return {};
} catch (const Exception&) { // the data ends too early
    return {};
}

} // namespace qorin
