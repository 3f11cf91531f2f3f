#include "core/file_names.h"
#include "core/trace.h"
#include "files/node_records.h"
#include "files/record_fields.h"
#include "os/download.h"
#include "os/files.h"
#include "os/job_queue.h"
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

// What is damaged, or too large for this machine, costs nothing but itself.
template <class Read>
void readPart(const ModelReader& reader, const QorPicture& picture, const Read& read)
try {
    read();
} catch (const std::exception& reason) {
    reader.session.lose(Loss::Damage); // unless memory was short, which is told by then
    traceMessage("The picture \"" + withoutUser(picture.getFileName()) +
                 "\" in the model cannot be read: " + reason.what());
}

// The pixels of all pictures are decoded side by side, since older ones have a single tile each.
class PixelsToRead {
public:
    explicit PixelsToRead(const ModelReader& reader) : reader_(reader) {}

    void add(QorPicture& picture, std::span<const std::uint8_t> data)
    {
        const CodedPicture coded(ByteReader(data), reader_.versions.pixels);
        // With its smaller copies a pixel takes four bytes.
        reader_.session.spendOnPicture(std::size_t{4} * static_cast<std::size_t>(coded.width()) *
                                       static_cast<std::size_t>(coded.height()));
        parts_.push_back({&picture, data});
    }

    void read()
    {
        JobQueue::forEach(static_cast<int>(parts_.size()), [this](int index, int) {
            Part& part = parts_[static_cast<std::size_t>(index)];
            try {
                part.pixels = decodePicture(ByteReader(part.data), reader_.versions.pixels);
            } catch (...) {
                part.failure = std::current_exception();
            }
        });
        for (Part& part : parts_)
            readPart(reader_, *part.picture, [&] {
                if (part.failure)
                    std::rethrow_exception(part.failure);
                part.picture->setPicture(std::move(part.pixels));
            });
    }

private:
    struct Part {
        QorPicture* picture;
        std::span<const std::uint8_t> data;
        std::unique_ptr<TruePicture> pixels = nullptr;
        std::exception_ptr failure = nullptr;
    };

    const ModelReader& reader_;
    std::vector<Part> parts_;
};

VideoData readVideo(const ModelReader& reader, std::span<const std::uint8_t> file)
{
    reader.session.spendOnPicture(file.size());
    return std::make_shared<const Str>(file.begin(), file.end());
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
    PixelsToRead allPixels(reader);
    reader.nodes(list, PictureRecord, reader.universe.pictures,
                 [&](QorPicture& picture, const StreamItem& record) {
                     picture.setFileName(record.find(FileName).text());
                     if (reader.kept)
                         picture.setContent(takeFirst(reader.kept->pictures));
                     else
                         readPart(reader, picture, [&] {
                             if (const auto pixels = record.find(Pixels).data; !pixels.empty())
                                 allPixels.add(picture, pixels);
                             if (const auto file = record.find(Video).find(VideoFile).data; !file.empty())
                                 picture.setVideoData(readVideo(reader, file));
                         });
                     picture.setRepeatVideo(record.find(Video).find(RepeatVideo).as<bool>().value_or(false));
                 });
    allPixels.read();
}

} // namespace

ModelPart parts::pictures()
{
    return makePart(
        {PictureList, "pictures", holds::records<PictureRecord, ModelWriter::Name, FileName, Pixels, Video>},
        writePictures, readPictures);
}

} // namespace qorin
