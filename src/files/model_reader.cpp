#include "files/model_reader.h"

#include "files/scene_record.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "scene/so.h"

#include <stdexcept>
#include <utility>

namespace qorin {

// Null when it has gone since.
RecordedItem* ModelReader::findInPiece(std::int64_t number) const
{
    const Piece::Item item = piece->findItem(number);
    const auto* const identity = std::get_if<std::uint64_t>(&item);
    return identity ? known->find(*identity) : std::get<UniNode*>(item);
}

SO* ModelReader::findInstance(std::int64_t number) const { return dynamic_cast<SO*>(findInPiece(number)); }

void ModelReader::animate(AnimValue& value, const StreamItem& item)
{
    const std::int32_t number = item.as<std::int32_t>().value_or(0);
    if (piece) {
        if (const Piece::Track* const track = piece->findTrack(number)) {
            value.trackIn(universe.animation).setCurve(track->curve);
            value.getTrack()->setOrder(track->order);
        } else {
            value.removeTrack();
        }
        return;
    }
    if (number < 1 || std::cmp_greater(number, tracks.size()))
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
