#include "files/model_reader.h"

#include "scene/qor_animation.h"
#include "scene/qor_universe.h"

#include <stdexcept>
#include <utility>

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
    Track& stored = tracks[static_cast<std::size_t>(number - 1)];
    constexpr std::size_t KeySize = 64;
    spend(stored.keys.size() * KeySize);
    // Each value gets a track of its own, and none is saved for two. A file where many share a long one asks
    // for what is not there.
    constexpr std::size_t MostSharedKeys = 1'000'000;
    sharedKeys_ += std::exchange(stored.isTaken, true) ? stored.keys.size() : 0;
    if (sharedKeys_ > MostSharedKeys)
        throw std::length_error("Too many values are animated alike");
    AnimTrack& track = value.trackIn(universe.animation);
    track.restValue = stored.restValue;
    track.keys = stored.keys;
}

} // namespace qorin
