#include "files/model_reader.h"

#include "scene/qor_animation.h"
#include "scene/qor_universe.h"

namespace qorin {

// Null when it has gone since.
UniNode* ModelReader::findStranger(std::int64_t number) const
{
    const auto place = static_cast<std::size_t>(SnapshotParts::FirstStranger - number);
    return place < kept->strangers.size() ? kept->strangers[place].get() : nullptr;
}

void ModelReader::animate(AnimValue& value, const StreamItem& item)
{
    const std::int64_t number = item.as<std::int32_t>().value_or(0);
    if (number < 1 || number > static_cast<std::int64_t>(tracks.size()))
        return;
    const Track& stored = tracks[static_cast<std::size_t>(number - 1)];
    // A long track costs a value next to nothing in a file.
    constexpr std::size_t KeySize = 64;
    spend(stored.keys.size() * KeySize);
    AnimTrack& track = value.trackIn(universe.animation);
    track.restValue = stored.restValue;
    track.keys = stored.keys;
}

} // namespace qorin
