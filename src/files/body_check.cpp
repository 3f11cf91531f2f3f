#include "files/body_check.h"

#include "core/crc32.h"
#include "files/model_records.h"
#include "files/model_stream.h"

#include <algorithm>

namespace qorin {

namespace {

// A chunk that is known to hold items, and not bytes of its own kind.
struct KnownChunk {
    std::uint16_t id;
    std::vector<KnownChunk> inside;
};

std::vector<KnownChunk> knownAmong(const std::vector<ItemEntry>& entries)
{
    std::vector<KnownChunk> known;
    for (const ItemEntry& entry : entries) {
        const ItemContent& content = entry.content;
        const auto inside = content.getItems ? knownAmong(content.getItems()) : std::vector<KnownChunk>();
        if (content.recordTag)
            known.push_back({entry.id, {{content.recordTag, inside}}});
        else if (content.getItems || content.type == holds::reals.type)
            known.push_back({entry.id, inside});
    }
    return known;
}

// Other programs may fill up with zeros.
bool isPadding(ByteReader rest)
{
    return std::ranges::all_of(rest.takeRest(), [](std::uint8_t byte) { return byte == 0; });
}

bool endsWell(const StreamItems& items, const std::vector<KnownChunk>& known)
{
    auto item = items.begin();
    for (; item != items.end(); ++item) {
        const auto chunk = std::ranges::find(known, (*item).id, &KnownChunk::id);
        if (chunk != known.end() && !endsWell((*item).items(), chunk->inside))
            return false;
    }
    return isPadding(item.rest());
}

} // namespace

std::uint32_t sumOfBody(std::span<const std::uint8_t> body, std::size_t sumAt)
{
    return crc32(body.subspan(sumAt + sizeof(std::uint32_t)), crc32(body.first(sumAt)));
}

bool isWhole(std::span<const std::uint8_t> body)
{
    static const std::vector<KnownChunk> Known = knownAmong(modelParts());
    for (const StreamItem& item : itemsOf(body)) {
        if (item.id == BodySum && item.data.size() == sizeof(std::uint32_t))
            return ByteReader(item.data).read<std::uint32_t>() ==
                   sumOfBody(body, static_cast<std::size_t>(item.data.data() - body.data()));
        // What follows the universe is nobody's, and may be anything.
        if (item.id == UniverseChunk)
            return endsWell(item.items(), Known);
    }
    return false;
}

} // namespace qorin
