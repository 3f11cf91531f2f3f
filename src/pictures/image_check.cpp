#include "pictures/image_check.h"

#include "core/byte_reader.h"
#include "core/byte_writer.h"
#include "pictures/picture_geometry.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace qorin {

namespace {

ByteReader readerOf(std::string_view file)
{
    return ByteReader({reinterpret_cast<const std::uint8_t*>(file.data()), file.size()});
}

unsigned readBig16(ByteReader& reader)
{
    const auto bytes = reader.take(2);
    return unsigned{bytes[0]} << 8 | bytes[1];
}

// The functions below throw where the data ends too early.

// Segments that name their length come first. Leaves the reader behind the marker of the one that is wanted,
// or behind that of the first coded pixels.
std::uint8_t findJpegSegment(ByteReader& reader, std::uint8_t wanted)
{
    constexpr std::uint8_t StartOfScan = 0xDA;
    reader.take(2);
    for (;;) {
        std::uint8_t marker = 0xFF;
        while (marker == 0xFF)
            marker = reader.read<std::uint8_t>();
        if (marker == wanted || marker == StartOfScan)
            return marker;
        reader.take(std::max(readBig16(reader), 2u) - 2);
    }
}

// The coded pixels hold no FF D9 but at their end.
bool reachesEndOfJpeg(ByteReader reader)
{
    findJpegSegment(reader, 0);
    const auto scans = reader.take(reader.left());
    return std::string_view(reinterpret_cast<const char*>(scans.data()), scans.size()).find("\xFF\xD9") !=
           std::string_view::npos;
}

void skipGifColors(ByteReader& reader, unsigned flags)
{
    if (flags & 0x80)
        reader.take(std::size_t{3} << ((flags & 7) + 1));
}

void skipGifData(ByteReader& reader)
{
    while (const auto length = reader.read<std::uint8_t>())
        reader.take(length);
}

bool reachesEndOfGifFrame(ByteReader reader)
{
    constexpr std::uint8_t Extension = 0x21;
    constexpr std::uint8_t Picture = 0x2C;
    const auto header = reader.take(13);
    skipGifColors(reader, header[10]);
    auto block = reader.read<std::uint8_t>();
    for (; block == Extension; block = reader.read<std::uint8_t>()) {
        reader.take(1);
        skipGifData(reader);
    }
    if (block != Picture)
        return false;
    skipGifColors(reader, reader.take(9)[8]);
    reader.take(1);
    skipGifData(reader);
    return true;
}

// Two bytes each: a run, or a 0 with a command.
void skipRunsOfBmp(ByteReader& reader, bool isHalfBytes)
{
    constexpr std::uint8_t End = 1;
    constexpr std::uint8_t Move = 2;
    for (;;) {
        const auto count = reader.read<std::uint8_t>();
        const std::size_t command = reader.read<std::uint8_t>();
        if (count > 0)
            continue;
        if (command == End)
            return;
        if (command == Move)
            reader.take(2);
        else if (command > Move) // so many pixels as they are, in pairs of bytes
            reader.take(isHalfBytes ? (command + 3) / 4 * 2 : (command + 1) / 2 * 2);
    }
}

bool reachesEndOfBmp(ByteReader reader)
{
    constexpr std::uint32_t OldHeader = 12;
    ByteReader pixels = reader;
    reader.take(10);
    pixels.take(reader.read<std::uint32_t>());
    const bool isOld = reader.read<std::uint32_t>() == OldHeader;
    const auto readSide = [&]() -> std::int64_t {
        return isOld ? reader.read<std::uint16_t>() : reader.read<std::int32_t>();
    };
    const std::int64_t width = readSide();
    const std::int64_t height = std::abs(readSide()); // negative where the top row comes first
    reader.take(2);
    const auto bits = reader.read<std::uint16_t>();
    const std::uint32_t packing = isOld ? 0 : reader.read<std::uint32_t>();
    if (width <= 0 || bits == 0)
        return false;
    if (packing == 1 || packing == 2)
        skipRunsOfBmp(pixels, packing == 2);
    else
        for (std::int64_t row = 0; row < height; ++row)
            pixels.take(static_cast<std::size_t>((width * bits + 31) / 32 * 4));
    return true;
}

} // namespace

const char* imageFormatOf(std::string_view file)
{
    using namespace std::string_view_literals;
    static constexpr std::pair<std::string_view, const char*> Beginnings[] = {
        {"BM"sv, "bmp"},          {"\xFF\xD8\xFF"sv, "jpeg"}, {"GIF87a"sv, "gif"}, {"GIF89a"sv, "gif"},
        {"\x89PNG\r\n"sv, "png"}, {"II*\0"sv, "tiff"},        {"MM\0*"sv, "tiff"}, {"\0\0\1\0"sv, "ico"},
    };
    for (const auto& [beginning, format] : Beginnings)
        if (file.substr(0, beginning.size()) == beginning)
            return format;
    return nullptr;
}

bool isImageWhole(std::string_view file)
{
    const char* const known = imageFormatOf(file);
    const std::string_view format = known ? known : "";
    try {
        if (format == "jpeg")
            return reachesEndOfJpeg(readerOf(file));
        if (format == "gif")
            return reachesEndOfGifFrame(readerOf(file));
        if (format == "bmp")
            return reachesEndOfBmp(readerOf(file));
        return known != nullptr;
    } catch (const Exception&) {
        return false;
    }
}

std::size_t findStraightAlphaOfTiff(std::string_view file)
{
    constexpr unsigned ExtraSamples = 338;
    constexpr unsigned StraightAlpha = 2;
    const bool isBig = file.substr(0, 1) == "M";
    const auto read16 = [isBig](ByteReader& reader) -> unsigned {
        return isBig ? readBig16(reader) : reader.read<std::uint16_t>();
    };
    try {
        ByteReader header = readerOf(file);
        header.take(4);
        const std::size_t first = read16(header);
        const std::size_t second = read16(header);
        ByteReader entries = readerOf(file);
        entries.take(isBig ? first << 16 | second : second << 16 | first);
        for (unsigned count = read16(entries); count > 0; --count) {
            const unsigned tag = read16(entries);
            entries.take(6); // the value's type, and how many there are; one or two stand here
            const std::size_t at = file.size() - entries.left();
            const unsigned value = read16(entries);
            entries.take(2);
            if (tag == ExtraSamples)
                return value == StraightAlpha ? at : 0;
        }
    } catch (const Exception&) {
        // The decoder says what is wrong with such a file.
    }
    return 0;
}

Str firstPictureOfIcon(std::string_view file)
{
    try {
        ByteReader list = readerOf(file);
        list.take(18);
        const std::size_t place = list.read<std::uint32_t>();
        Str picture(file.substr(std::min(place, file.size())));
        if (picture.starts_with("\x89PNG"))
            return picture;

        // What is left is a BMP file without its first 14 bytes, and with a mask behind its pixels that
        // counts as half the height.
        ByteReader header = readerOf(picture);
        const auto headerSize = header.read<std::uint32_t>();
        header.take(4);
        const std::int32_t height = header.read<std::int32_t>() / 2;
        header.take(2);
        const auto bits = header.read<std::uint16_t>();
        header.take(16);
        const auto statedColors = header.read<std::uint32_t>();
        const std::uint32_t colors = statedColors == 0 && bits <= 8 ? 1u << bits : statedColors;

        std::memcpy(&picture[8], &height, sizeof height);
        ByteWriter start;
        start.write(std::uint64_t{0x4D42}); // "BM"
        start.write(std::uint16_t{0});
        start.write(14 + headerSize + 4 * colors);
        picture.insert(picture.begin(), start.bytes().begin(), start.bytes().end());
        return picture;
    } catch (const Exception&) {
        return {};
    }
}

bool isProgressiveJpeg(std::string_view file)
{
    constexpr std::uint8_t ProgressiveFrame = 0xC2;
    try {
        ByteReader reader = readerOf(file);
        return findJpegSegment(reader, ProgressiveFrame) == ProgressiveFrame;
    } catch (const Exception&) {
        return false;
    }
}

bool isInterlacedPng(std::string_view file)
{
    constexpr std::size_t Interlacing = 28;
    return file.size() > Interlacing && file[Interlacing] != 0;
}

bool isImageSizeSound(std::int64_t width, std::int64_t height, std::size_t bytes)
{
    // A byte of the best packed formats stands for some 8,000 black and white pixels. Below the constant, the
    // memory is not worth an argument.
    constexpr std::int64_t PixelsForAByte = 8192;
    constexpr std::int64_t AlwaysSound = std::int64_t{1} << 24;
    if (width <= 0 || height <= 0 || width > MaxPicturePixels || height > MaxPicturePixels / width)
        return false;
    return width * height <= AlwaysSound ||
           width * height / PixelsForAByte <= static_cast<std::int64_t>(bytes);
}

bool isImageMemorySound(std::int64_t memory, std::size_t bytes)
{
    // Photographs and drawings stay far below this. The constant has room for the largest texture that is
    // kept in its full size.
    constexpr std::int64_t MemoryForAByte = 32;
    constexpr std::int64_t AlwaysSound = std::int64_t{192} << 20;
    return memory <= AlwaysSound || memory / MemoryForAByte <= static_cast<std::int64_t>(bytes);
}

bool hasSoundScans(std::string_view jpeg)
{
    constexpr int Most = 100; // ten are usual
    constexpr std::string_view Start = "\xFF\xDA";
    int count = 0;
    for (auto at = jpeg.find(Start); at != jpeg.npos && count <= Most; at = jpeg.find(Start, at + 1))
        ++count;
    return count <= Most;
}

} // namespace qorin
