// The animation with its tracks, which other records refer to by number, and those that move the camera.
#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t {
    AnimationRecord = 0x8045,
    Recording = 127,
    CurrentFrame = 128,
    TrackList = 0x8048,
    TrackRecord = 0x8046,
    RestValue = 129,
    KeyList = 0x8049,
    KeyRecord = 0x8047,
    KeyFrame = 130,
    KeyValue = 131,
    CameraTracks = 0x8044
};

const RecordField<QorAnimation> AnimationFields[] = {
    field<135>(&QorAnimation::getFirstFrame, &QorAnimation::setFirstFrame),
    field<136>(&QorAnimation::getLastFrame, &QorAnimation::setLastFrame),
    field<179>(&QorAnimation::isFixedTimeStep, &QorAnimation::setFixedTimeStep),
    field<180>(&QorAnimation::getFrameRate, &QorAnimation::setFrameRate),
};

void writeTrack(ModelWriter& writer, const AnimTrack& track)
{
    const auto record = writer.open(TrackRecord);
    writer.value<RestValue>(track.restValue);
    const auto keys = writer.open(KeyList);
    for (const auto& [frame, value] : track.keys) {
        const auto key = writer.open(KeyRecord);
        writer.value<KeyFrame>(std::int32_t{frame});
        writer.value<KeyValue>(value);
    }
}

ModelReader::Track readTrack(const ModelReader& reader, const StreamItem& record)
{
    ModelReader::Track track;
    track.restValue = record.find(RestValue).as<Vect3>().value_or(Vect3());
    reader.records(record.find(KeyList), KeyRecord, [&](const StreamItem& key) {
        const int frame = key.find(KeyFrame).as<std::int32_t>().value_or(0);
        // Keys come one after the other; one that does not is none.
        if (frame >= 0 && frame <= QorAnimation::LastPossibleFrame &&
            (track.keys.empty() || frame > track.keys.rbegin()->first))
            track.keys[frame] = key.find(KeyValue).as<Vect3>().value_or(Vect3());
    });
    return track;
}

struct CameraTrack {
    std::uint16_t id;
    AnimValue QorUniverse::*value;
    void (ModelWriter::*write)(const AnimValue&);
};
constexpr CameraTrack CameraValues[] = {
    {126, &QorUniverse::cameraPosition, &ModelWriter::track<126>},
    {132, &QorUniverse::cameraOrientation, &ModelWriter::track<132>},
    {139, &QorUniverse::cameraFocal, &ModelWriter::track<139>},
    {189, &QorUniverse::cameraViewWidth, &ModelWriter::track<189>},
};

// Where the keys have put the camera.
using CameraPlace = std::array<Vect3, std::size(CameraValues)>;

} // namespace

void writeAnimation(ModelWriter& writer)
{
    if (writer.object)
        return;
    const QorAnimation& animation = writer.universe.animation;
    const auto record = writer.open(AnimationRecord);
    writer.value<Recording>(animation.isRecording());
    writeFields(writer, AnimationFields, animation);
    writer.value<CurrentFrame>(std::int32_t{animation.getCurrentFrame()});
    const auto tracks = writer.open(TrackList);
    std::int32_t number = 0;
    for (const AnimTrack* const track : animation.getTracks()) {
        writer.trackNumbers[track] = ++number;
        writeTrack(writer, *track);
    }
}

void readAnimation(ModelReader& reader, const StreamItem& record)
{
    QorAnimation& animation = reader.universe.animation;
    // A model from a file shows its values at rest.
    if (reader.kept)
        animation.setRecording(record.find(Recording).as<bool>().value_or(false));
    readFields(reader, AnimationFields, record, animation);
    animation.setCurrentFrame(record.find(CurrentFrame).as<std::int32_t>().value_or(0));
    reader.records(record.find(TrackList), TrackRecord,
                   [&](const StreamItem& track) { reader.tracks.push_back(readTrack(reader, track)); });
}

void writeCameraTracks(ModelWriter& writer)
{
    const auto record = writer.open(CameraTracks);
    for (const CameraTrack& track : CameraValues)
        (writer.*track.write)(writer.universe.*track.value);
    const QorUniverse& universe = writer.universe;
    writer.unsaid(CameraPlace{universe.cameraPosition.get(), universe.cameraOrientation.get(),
                              universe.cameraFocal.get(), universe.cameraViewWidth.get()});
}

void readCameraTracks(ModelReader& reader, const StreamItem& record)
{
    for (const CameraTrack& track : CameraValues)
        reader.animate(reader.universe.*track.value, record.find(track.id));
    if (const auto place = reader.unsaid<CameraPlace>(record))
        for (std::size_t i = 0; i < place->size(); ++i)
            (reader.universe.*CameraValues[i].value).set((*place)[i]);
}

} // namespace qorin
