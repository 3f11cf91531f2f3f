#include "core/addresses.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "files/file_reference.h"
#include "files/node_records.h"
#include "files/record_fields.h"
#include "os/download.h"
#include "os/files.h"
#include "os/job_queue.h"
#include "os/shared_files.h"
#include "pictures/picture_codec.h"
#include "pictures/picture_room.h"
#include "platform/digest.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <unordered_map>

namespace qorin {

namespace {

enum : std::uint16_t { PictureList = 0x800F, PictureRecord = 0x8006 };

constexpr ItemEntry Pixels{0x803D, "the picture itself, unless it is a video", holds::pixels};
constexpr ItemEntry VideoBytes{0x807A, "the whole file of a video", holds::bytes};
constexpr ItemEntry RepeatVideo{175, "whether a video begins again at its end", holds::a<bool>};
constexpr ItemEntry Video{0x8079, "", holds::record<VideoBytes, RepeatVideo>};

const RecordField<PictureText> TextFields[] = {
    field<0x8F0C>("its words, in the middle", &PictureText::words),
    field<0x8F0D>("the family of its font", &PictureText::fontName),
    field<190>("how wide the surface is that shows it", &PictureText::width),
    field<191>("how high", &PictureText::height),
    field<192>("how high its letters are there", &PictureText::fontSize),
    field<33>(
        "its paper; the ink is black on a light one, and white on a dark one",
        [](const PictureText& text) { return text.paper.toFloats(); },
        [](PictureText& text, const Vect3& rgb) { text.paper = Color24::fromFloats(rgb); }),
    field<193>("whether the middle is that of the ink, and not that of the lines",
               &PictureText::isInkCentered),
};
constexpr ItemEntry Text{0x8F0B, "a text, which whoever shows the picture draws", holds::record<TextFields>};

void writeText(ModelWriter& writer, const QorPicture& picture)
{
    if (!picture.getText())
        return;
    const auto record = writer.open(Text);
    writeFields(writer, TextFields, *picture.getText());
}

std::optional<PictureText> readText(ModelReader& reader, const StreamItem& picture)
{
    const StreamItem record = picture.find(Text);
    if (record.data.empty())
        return {};
    PictureText text;
    readFields(reader, TextFields, record, text);
    return text;
}

// Pictures may share their pixels. These are coded once, and copied from there for the others: no picture of
// a file can refer to another one.
class PixelsToWrite {
public:
    explicit PixelsToWrite(ModelWriter& writer) : writer_(writer) {}

    void write(const QorPicture& picture)
    {
        const TruePicture* const pixels = picture.getPicture();
        if (!pixels)
            return;
        const std::vector<std::uint8_t>& file = writer_.bytes().bytes();
        const auto [known, isNew] = places_.try_emplace(pixels);
        auto& [start, size] = known->second;
        const auto first = file.begin() + static_cast<std::ptrdiff_t>(start);
        const auto coded = isNew ? encode(*pixels) : std::vector(first, first + size);
        if (coded.empty())
            return;
        writer_.data(Pixels, coded);
        size = static_cast<std::ptrdiff_t>(coded.size());
        start = file.size() - coded.size();
    }

private:
    // Nothing for one that files cannot hold.
    std::vector<std::uint8_t> encode(const TruePicture& picture) const
    {
        ByteWriter coded;
        encodePicture(picture.pixels(), writer_.universe.getPicturesQuality() / 10, PictureCodecLevel, coded);
        return coded.take();
    }

    struct Place {
        std::size_t start = 0;
        std::ptrdiff_t size = 0;
    };

    ModelWriter& writer_;
    std::unordered_map<const TruePicture*, Place> places_;
};

// What is damaged, or too large for this machine, costs nothing but itself.
template <class Read>
void readPart(const ModelReader& reader, const QorPicture& picture, const Read& read)
try {
    read();
} catch (const std::exception& reason) {
    reader.session.lose(Loss::Pictures); // unless memory was short, which is told by then
    traceMessage("The picture \"" + withoutUser(picture.getFileName()) +
                 "\" in the model cannot be read: " + reason.what());
}

// The pixels of all pictures are decoded side by side, since older ones have a single tile each. Those with
// the same data share them.
class PixelsToRead {
public:
    explicit PixelsToRead(const ModelReader& reader) : reader_(reader) {}

    void add(QorPicture& picture, std::span<const std::uint8_t> data)
    {
        const std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
        if (const auto known = places_.find(text); known != places_.end())
            return parts_[known->second].pictures.push_back(&picture);
        const CodedPicture coded(ByteReader(data), reader_.versions.pixels);
        const PictureSize size{coded.width(), coded.height()};
        reader_.session.spendOnPicture(static_cast<std::size_t>(PictureRoom::bytesFor(size)));
        places_.emplace(text, parts_.size());
        parts_.push_back({{&picture}, data});
    }

    void read()
    {
        JobQueue::forEach(static_cast<int>(parts_.size()), [this](int index, int) {
            Part& part = parts_[static_cast<std::size_t>(index)];
            try {
                part.pixels = decode(part.data);
            } catch (...) {
                part.failure = std::current_exception();
            }
        });
        for (const Part& part : parts_)
            for (QorPicture* const picture : part.pictures)
                readPart(reader_, *picture, [&] {
                    if (part.failure)
                        std::rethrow_exception(part.failure);
                    picture->sharePixels(part.pixels);
                });
    }

private:
    // Many models may hold the same picture, or a host adds one model many times.
    std::shared_ptr<PictureMips> decode(std::span<const std::uint8_t> data) const
    {
        static auto& pictures = *new SharedFiles<std::pair<Str, int>, PictureMips>;
        const int version = reader_.versions.pixels;
        return pictures.get({digestOf(data), version}, [&] {
            return std::make_shared<PictureMips>(decodePicture(ByteReader(data), version));
        });
    }

    struct Part {
        std::vector<QorPicture*> pictures;
        std::span<const std::uint8_t> data;
        std::shared_ptr<PictureMips> pixels = nullptr;
        std::exception_ptr failure = nullptr;
    };

    const ModelReader& reader_;
    std::vector<Part> parts_;
    std::unordered_map<std::string_view, std::size_t> places_; // in there, by the data
};

VideoData readVideo(const ModelReader& reader, std::span<const std::uint8_t> file)
{
    reader.session.spendOnPicture(file.size());
    return VideoFile::share(Str(file.begin(), file.end()));
}

// Where the name leads now: what has come with a scene may be nowhere else.
bool isFoundByName(const QorPicture& picture)
{
    if (picture.getFileName().empty())
        return picture.getName().empty(); // a text that an older planogram has drawn, and draws again
    const Str place = picture.findPlace(), file = isAddress(place) ? findInCache(place).file : place;
    return canReadFile(file) && picture.isHeldBy(file);
}

// A picture that is not inside, perhaps since its server is away, has to be found in any case. One that is
// keeps its name, unless it lies below the folder of the model.
void writeFileName(ModelWriter& writer, const QorPicture& picture, bool isHeld)
{
    const Str &name = picture.getFileName(), &folder = picture.getUniverse()->getName();
    if (!isHeld || (!picture.getPicture() && !picture.getVideoData()))
        return writeFileReference(writer, name, folder);
    const Str moved = movedStoredPath(name, folder, writer.folder);
    writer.text(FileName, isAbsolutePath(moved) ? withoutUser(name) : moved);
}

void writePictures(ModelWriter& writer)
{
    const bool holdsAll = writer.universe.getSavePictures() && !writer.isPlanogram;
    PixelsToWrite pixels(writer);
    writer.nodes(PictureList, PictureRecord, writer.universe.pictures, [&](QorPicture& picture) {
        const bool isHeld = !picture.getText() && (holdsAll || !isFoundByName(picture));
        writeText(writer, picture);
        if (isHeld)
            picture.load(false, false); // one that nobody has looked at yet may still be a file
        if (!picture.getFileName().empty())
            writeFileName(writer, picture, isHeld);
        if (isHeld && !picture.getVideoData())
            pixels.write(picture);
        const auto video = writer.open(Video);
        if (const VideoData& file = picture.getVideoData(); isHeld && file)
            writer.data(VideoBytes,
                        {reinterpret_cast<const std::uint8_t*>(file->bytes.data()), file->bytes.size()});
        writer.value<RepeatVideo>(picture.getRepeatVideo());
    });
}

void readPictures(ModelReader& reader, const StreamItem& list)
{
    PixelsToRead allPixels(reader);
    reader.nodes(
        list, PictureRecord, reader.universe.pictures, [&](QorPicture& picture, const StreamItem& record) {
            picture.setFileName(readFileReference(record.find(FileName), record, reader.universe.getName()));
            picture.setText(readText(reader, record));
            readPart(reader, picture, [&] {
                if (const auto pixels = record.find(Pixels).data; !pixels.empty())
                    allPixels.add(picture, pixels);
                if (const auto file = record.find(Video).find(VideoBytes).data; !file.empty())
                    picture.setVideoData(readVideo(reader, file));
            });
            picture.setRepeatVideo(record.find(Video).find(RepeatVideo).as<bool>().value_or(false));
        });
    allPixels.read();
}

// A snapshot shares the pixels with the scene.
void writeShared(ModelWriter& writer, const QorPicture& picture)
{
    writer.text(FileName, picture.getFileName());
    writeText(writer, picture);
    writer.value<RepeatVideo>(picture.getRepeatVideo());
    writer.piece.setContent(picture.getContent());
}

void readShared(ModelReader& reader, const StreamItem& record, QorPicture& picture)
{
    const Str name = record.find(FileName).text();
    const std::optional<PictureText> text = readText(reader, record);
    QorPicture::Content content = reader.piece->getPicture();
    const bool isReadSince =
        content.loadPending && picture.getFileName() == name && picture.getText() == text;
    picture.setFileName(name);
    picture.setText(text);
    if (!isReadSince)
        picture.setContent(std::move(content));
    picture.setRepeatVideo(record.find(RepeatVideo).as<bool>().value_or(false));
}

} // namespace

NodeRecord records::picture() { return nodeRecord<QorPicture, writeShared, readShared, ReadOver::AsItIs>; }

ModelPart parts::pictures()
{
    return makePart(
        {PictureList, "pictures",
         holds::records<PictureRecord, ModelWriter::Name, FileName, FilePlace, Text, Pixels, Video>},
        writePictures, readPictures);
}

} // namespace qorin
