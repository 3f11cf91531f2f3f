#include "files/stream_header.h"

#include <algorithm>
#include <cstring>

namespace qorin {

StreamHeader makeStreamHeader(std::string_view name, std::uint32_t version, std::uint8_t packingMethod,
                              std::string_view kind)
{
    StreamHeader header{};
    const auto put = [&header](std::size_t offset, std::string_view text) {
        std::copy_n(text.begin(), std::min<std::size_t>(text.size(), 15), header.begin() + offset);
    };
    put(0, "? VARNO FILE");
    put(16, name);
    std::memcpy(&header[32], &version, sizeof version);
    header[36] = packingMethod;
    put(48, kind);
    return header;
}

} // namespace qorin
