#include "files/body_check.h"

#include "core/crc32.h"
#include "files/model_records.h"
#include "files/model_stream.h"

#include <algorithm>
#include <cstring>

namespace qorin {

namespace {

// A chunk that is known to hold items, and not bytes of its own kind.
struct KnownChunk {
    std::uint16_t id;
    bool isList; // of records, any number of which will do
    std::vector<KnownChunk> inside;
};

std::vector<KnownChunk> knownAmong(const std::vector<ItemEntry>& entries)
{
    std::vector<KnownChunk> known;
    for (const ItemEntry& entry : entries) {
        const ItemContent& content = entry.content;
        const auto inside = content.getItems ? knownAmong(content.getItems()) : std::vector<KnownChunk>();
        if (content.recordTag)
            known.push_back({entry.id, true, {{content.recordTag, false, inside}}});
        else if (content.getItems || content.type == holds::reals.type)
            known.push_back({entry.id, false, inside});
    }
    return known;
}

// The universe is a list of lists.
const KnownChunk& knownUniverse()
{
    static const KnownChunk universe{UniverseChunk, true, knownAmong(modelParts())};
    return universe;
}

const KnownChunk* findKnown(const std::vector<KnownChunk>& known, std::uint16_t id)
{
    const auto chunk = std::ranges::find(known, id, &KnownChunk::id);
    return chunk == known.end() ? nullptr : &*chunk;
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
        const KnownChunk* const chunk = findKnown(known, (*item).id);
        if (chunk && !endsWell((*item).items(), chunk->inside))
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
    for (const StreamItem& item : itemsOf(body)) {
        if (item.id == BodySum && item.data.size() == sizeof(std::uint32_t))
            return ByteReader(item.data).read<std::uint32_t>() ==
                   sumOfBody(body, static_cast<std::size_t>(item.data.data() - body.data()));
        // What follows the universe is nobody's, and may be anything.
        if (item.id == UniverseChunk)
            return endsWell(item.items(), knownUniverse().inside);
    }
    return false;
}

bool mendEnd(std::vector<std::uint8_t>& body)
{
    // The chunks that go on behind the end, each inside the one before it.
    struct OpenChunk {
        std::size_t start;
        const KnownChunk* known;
        StreamItems items;
    };
    std::vector<OpenChunk> open;
    const std::vector<KnownChunk> top{knownUniverse()};
    std::size_t end = 0;
    StreamItems items = itemsOf(body);
    for (const std::vector<KnownChunk>* known = &top; known;) {
        auto item = items.begin();
        while (item != items.end())
            ++item;
        ByteReader rest = item.rest();
        end = body.size() - rest.left();
        const KnownChunk* const next = findKnown(*known, rest.readIfThere<std::uint16_t>().value_or(0));
        known = next && rest.readIfThere<std::uint32_t>() ? &next->inside : nullptr;
        if (known)
            open.push_back({end, next, items = StreamItems(rest.takeRest(), (*item).valueSizes)});
    }
    // A record may lack anything that follows, but for one that has come as far as its lists.
    const auto isUsable = [](const OpenChunk& chunk) {
        if (chunk.known->isList)
            return true;
        for (const StreamItem& item : chunk.items)
            if (const KnownChunk* const inside = findKnown(chunk.known->inside, item.id);
                inside && inside->isList)
                return true;
        return false;
    };
    for (; !open.empty() && !isUsable(open.back()); open.pop_back())
        end = open.back().start;
    if (open.empty())
        return false;
    body.resize(end);
    for (const OpenChunk& chunk : open) {
        const std::size_t lengthAt = chunk.start + sizeof(std::uint16_t);
        const auto length = static_cast<std::uint32_t>(end - lengthAt);
        std::memcpy(body.data() + lengthAt, &length, sizeof length);
    }
    return true;
}

} // namespace qorin
