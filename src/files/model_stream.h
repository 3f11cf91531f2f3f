// A whole model as bytes: 64 of a header, which are never packed, then the packed body.
#pragma once

#include "files/chunk_writer.h"
#include "files/load_session.h"
#include "files/stream_header.h"
#include "files/stream_items.h"

namespace qorin {

// Whether they begin as a model does. The header is enough.
bool isModelStream(std::string_view bytes);

// The same of a file, which may have them as Base64 text. So many bytes are enough.
inline constexpr std::size_t ModelStart = (sizeof(StreamHeader) + 2) / 3 * 4;
bool isModelFile(std::string_view file);

// What is in a body that is not packed.
StreamItems itemsOf(std::span<const std::uint8_t> body);

class ModelStream {
public:
    // Nothing when the bytes are no model. Of one that is damaged, what stands before the damage. The bytes
    // may be gone afterwards.
    static std::optional<ModelStream> open(std::span<const std::uint8_t> bytes, LoadSession& session);

    StreamItems items() const { return itemsOf(body_); }

    // Whether the model breaks off somewhere. Then it ends behind its last whole record.
    bool isCut() const { return isCut_; }

private:
    std::vector<std::uint8_t> body_;
    bool isCut_ = false;
};

std::vector<std::uint8_t> packModelStream(ChunkWriter& body);

} // namespace qorin
