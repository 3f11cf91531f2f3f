#include "core/file_names.h"
#include "core/trace.h"
#include "files/node_records.h"
#include "files/record_fields.h"
#include "os/download.h"
#include "os/files.h"
#include "pictures/picture_codec.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { PictureList = 0x800F, PictureRecord = 0x8006 };

constexpr ItemEntry FileName{0x801A, "where it came from", holds::a<Str>};
constexpr ItemEntry Pixels{0x803D, "the picture itself, unless it is a video", holds::pixels};
constexpr ItemEntry VideoFile{0x807A, "the whole file of a video", holds::bytes};
constexpr ItemEntry RepeatVideo{175, "whether a video begins again at its end", holds::a<bool>};
constexpr ItemEntry Video{0x8079, "", holds::record<VideoFile, RepeatVideo>};

void writePixels(ModelWriter& writer, const QorPicture& picture)
{
    const TruePicture* const pixels = picture.getPicture();
    if (!pixels)
        return;
    ByteWriter coded;
    if (encodePicture(pixels->pixels(), writer.universe.getPicturesQuality() / 10, PictureCodecLevel, coded))
        writer.data(Pixels, coded.bytes());
}

std::unique_ptr<TruePicture> readPixels(const ModelReader& reader, const StreamItem& chunk)
{
    const ByteReader data(chunk.data);
    const CodedPicture coded(data, reader.versions.pixels);
    // With its smaller copies a pixel takes four bytes.
    reader.session.spendOnPicture(std::size_t{4} * static_cast<std::size_t>(coded.width()) *
                                  static_cast<std::size_t>(coded.height()));
    return decodePicture(data, reader.versions.pixels);
}

VideoData readVideo(const ModelReader& reader, std::span<const std::uint8_t> file)
{
    reader.session.spendOnPicture(file.size());
    return std::make_shared<const Str>(file.begin(), file.end());
}

// What is damaged, or too large for this machine, costs nothing but itself.
void readContent(const ModelReader& reader, const StreamItem& record, QorPicture& picture)
try {
    if (const StreamItem pixels = record.find(Pixels); !pixels.data.empty())
        picture.setPicture(readPixels(reader, pixels));
    if (const auto file = record.find(Video).find(VideoFile).data; !file.empty())
        picture.setVideoData(readVideo(reader, file));
} catch (const std::exception& reason) {
    reader.session.lose(Loss::Damage); // unless memory was short, which is told by then
    traceMessage("The picture \"" + withoutUser(picture.getFileName()) +
                 "\" in the model cannot be read: " + reason.what());
}

// Where the name leads now: what has come with a scene may be nowhere else.
bool isFoundByName(const QorPicture& picture)
{
    if (picture.getFileName().empty())
        return picture.getName().empty(); // a text that a planogram has drawn, and draws again
    const Str place = picture.findPlace(), file = isAddress(place) ? findInCache(place, {}) : place;
    return canReadFile(file) && picture.isHeldBy(file);
}

// What lies below the folder of the model is named from there. A picture that is not inside, perhaps since
// its server is away, has to be found in any case.
Str storedNameOf(const ModelWriter& writer, const QorPicture& picture, bool isHeld)
{
    const Str &name = picture.getFileName(),
              moved = movedStoredPath(name, picture.getUniverse()->getName(), writer.folder);
    const bool isInside = isHeld && (picture.getPicture() || picture.getVideoData());
    return isInside && isAbsolutePath(moved) ? name : moved;
}

void writePictures(ModelWriter& writer)
{
    const bool isFile = writer.form == ModelForm::File,
               holdsAll = writer.universe.getSavePictures() && !writer.isPlanogram;
    writer.nodes(PictureList, PictureRecord, writer.universe.pictures, [&](QorPicture& picture) {
        const bool isHeld = isFile && (holdsAll || !isFoundByName(picture));
        if (isHeld)
            picture.load(false, false); // one that nobody has looked at yet may still be a file
        if (!picture.getFileName().empty())
            writer.text(FileName, isFile ? storedNameOf(writer, picture, isHeld) : picture.getFileName());
        if (writer.form == ModelForm::Snapshot)
            writer.kept.pictures.push_back(picture.getContent());
        else if (isHeld && !picture.getVideoData())
            writePixels(writer, picture);
        const auto video = writer.open(Video);
        if (const VideoData& file = picture.getVideoData(); isHeld && file)
            writer.data(VideoFile, {reinterpret_cast<const std::uint8_t*>(file->data()), file->size()});
        writer.value<RepeatVideo>(picture.getRepeatVideo());
    });
}

void readPictures(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, PictureRecord, reader.universe.pictures,
                 [&](QorPicture& picture, const StreamItem& record) {
                     picture.setFileName(record.find(FileName).text());
                     if (reader.kept)
                         picture.setContent(takeFirst(reader.kept->pictures));
                     else
                         readContent(reader, record, picture);
                     picture.setRepeatVideo(record.find(Video).find(RepeatVideo).as<bool>().value_or(false));
                 });
}

} // namespace

ModelPart parts::pictures()
{
    return makePart(
        {PictureList, "pictures", holds::records<PictureRecord, ModelWriter::Name, FileName, Pixels, Video>},
        writePictures, readPictures);
}

} // namespace qorin
