// A universe as a stream of records, and back.
#pragma once

#include "files/load_session.h"
#include "files/model_writer.h"

#include <memory>

namespace qorin {

class ModelStream;

// What the stream has of the universe: all of it, or one object with everything that it needs.
void writeModel(ModelWriter& writer);

// The only one in a stream that holds records.
inline constexpr std::uint16_t UniverseChunk = 0x803B;

// What files have of a universe, in the order in which that is written.
std::vector<ItemEntry> modelParts();

// Null when the stream holds no universe, or breaks off before its first object. `folder` is where the
// relative file names in it start from.
std::unique_ptr<QorUniverse> readModel(const ModelStream& stream, std::string_view folder,
                                       LoadSession& session);

} // namespace qorin
