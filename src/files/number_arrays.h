// The long rows of numbers in a model file: real ones as 65,536 steps between the lowest and the highest,
// whole ones by their differences. Older files have the differences of both in a code of their own.
#pragma once

#include "files/model_reader.h"
#include "files/model_writer.h"

#include <limits>

namespace qorin {

// Stands for a number that is not there. It leaves the steps of the others alone, and comes back as any of
// them: whoever writes some says which.
inline constexpr float NoNumber = std::numeric_limits<float>::quiet_NaN();

void writeFloats(ModelWriter& writer, std::uint16_t tag, std::span<const float> values);
void writeInts(ModelWriter& writer, std::uint16_t tag, std::span<const std::int32_t> values);

// Exactly `count` numbers, which is told elsewhere in the file, or nothing.
std::optional<std::vector<float>> readFloats(const ModelReader& reader, const StreamItem& chunk,
                                             std::size_t count);

// Nothing when the chunk is damaged.
std::vector<std::int32_t> readInts(const ModelReader& reader, const StreamItem& chunk);

} // namespace qorin
