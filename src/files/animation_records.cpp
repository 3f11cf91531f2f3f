// The animation with its tracks, which other records refer to by number, and those that move the camera.
#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { AnimationTag = 0x8045, CameraTag = 0x8044 };

const RecordField<QorAnimation> AnimationFields[] = {
    setting<QorAnimation>(field<127>("whether changes became keys when the model was saved",
                                     &QorAnimation::isRecording, &QorAnimation::setRecording)),
    field<135>("first frame", &QorAnimation::getFirstFrame, &QorAnimation::setFirstFrame),
    field<136>("last frame", &QorAnimation::getLastFrame, &QorAnimation::setLastFrame),
    field<179>("whether every frame is shown, however long that takes", &QorAnimation::isFixedTimeStep,
               &QorAnimation::setFixedTimeStep),
    field<180>("frames in a second", &QorAnimation::getFrameRate, &QorAnimation::setFrameRate),
    setting<QorAnimation>(
        field<128>("the frame that was shown", &QorAnimation::getCurrentFrame,
                   [](QorAnimation& animation, int frame) { animation.setCurrentFrame(frame); })),
};

using Key = std::pair<int, Vect3>;
const RecordField<Key> KeyFields[] = {
    field<130>("frame", &Key::first),
    field<131>("the value there", &Key::second),
};

constexpr ItemEntry RestValue{129, "the value while the animation does not show", holds::a<Vect3>};
constexpr std::uint16_t KeyRecord = 0x8047;
constexpr ItemEntry Keys{0x8049, "by frame; the value runs straight from one to the next",
                         holds::records<KeyRecord, KeyFields>};
constexpr std::uint16_t TrackRecord = 0x8046;
constexpr ItemEntry Tracks{0x8048, "one for each animated value; others count them from 1",
                           holds::records<TrackRecord, RestValue, Keys>};

void writeTrack(ModelWriter& writer, const AnimTrack& track)
{
    const auto record = writer.open(TrackRecord);
    writer.value<RestValue>(track.restValue);
    const auto keys = writer.open(Keys);
    for (const Key key : track.keys) {
        const auto chunk = writer.open(KeyRecord);
        writeFields(writer, KeyFields, key);
    }
}

ModelReader::Track readTrack(ModelReader& reader, const StreamItem& record)
{
    ModelReader::Track track;
    track.restValue = record.find(RestValue).as<Vect3>().value_or(Vect3());
    reader.records(record.find(Keys), KeyRecord, [&](const StreamItem& item) {
        Key key;
        readFields(reader, KeyFields, item, key);
        // Keys come one after the other; one that does not is none.
        if (key.first >= 0 && key.first <= QorAnimation::LastPossibleFrame &&
            (track.keys.empty() || key.first > track.keys.rbegin()->first))
            track.keys.insert(key);
    });
    return track;
}

void writeAnimation(ModelWriter& writer)
{
    if (writer.object)
        return;
    const QorAnimation& animation = writer.universe.animation;
    const auto record = writer.open(AnimationTag);
    writeFields(writer, AnimationFields, animation);
    if (writer.form == ModelForm::Snapshot) // in which each track stands beside its value
        return;
    const auto tracks = writer.open(Tracks);
    std::int32_t number = 0;
    for (const AnimTrack* const track : animation.getTracks()) {
        writer.trackNumbers[track] = ++number;
        writeTrack(writer, *track);
    }
}

void readAnimation(ModelReader& reader, const StreamItem& record)
{
    QorAnimation& animation = reader.universe.animation;
    readFields(reader, AnimationFields, record, animation);
    animation.setRecording(false); // a model from a file shows its values at rest
    reader.records(record.find(Tracks), TrackRecord,
                   [&](const StreamItem& track) { reader.tracks.push_back(readTrack(reader, track)); });
}

void readAnimationOver(ModelReader& reader, const StreamItem& record)
{
    readFieldsOver(reader, AnimationFields, record, reader.universe.animation);
}

const RecordField<QorUniverse> CameraFields[] = {
    track<126>("position", &QorUniverse::cameraPosition),
    track<132>("orientation", &QorUniverse::cameraOrientation),
    track<139>("focal length, as a part of the picture's width; the first real counts",
               &QorUniverse::cameraFocal),
    track<189>("how much of the scene is seen from the left to the right, without perspective; the first "
               "real counts",
               &QorUniverse::cameraViewWidth),
};

void writeCameraTracks(ModelWriter& writer)
{
    const auto record = writer.open(CameraTag);
    writeFields(writer, CameraFields, writer.universe);
}

void readCameraTracks(ModelReader& reader, const StreamItem& record)
{
    readFields(reader, CameraFields, record, reader.universe);
}

void readCameraTracksOver(ModelReader& reader, const StreamItem& record)
{
    readFieldsOver(reader, CameraFields, record, reader.universe);
}

} // namespace

ModelPart parts::animation()
{
    return makePart({AnimationTag, "animation", holds::record<AnimationFields, Tracks>}, writeAnimation,
                    readAnimation, readAnimationOver);
}

ModelPart parts::cameraTracks()
{
    return makePart({CameraTag, "what the animation does with the camera", holds::record<CameraFields>},
                    writeCameraTracks, readCameraTracks, readCameraTracksOver);
}

} // namespace qorin
