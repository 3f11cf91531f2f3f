#include "pictures/tga_reader.h"

#include "core/byte_reader.h"
#include "pictures/image_check.h"
#include "pictures/picture_geometry.h"

#include <algorithm>

namespace qorin {

namespace {

using Color = std::array<std::uint8_t, 3>;

struct Header {
    bool hasMap, runLength;
    int mapFirst, mapLength, mapDepth;
    int width, height, depth;
    bool rightToLeft, topRowFirst;
};

void require(bool fact)
{
    if (!fact)
        throw Exception("This is no TGA picture that can be read");
}

Header readHeader(ByteReader& reader)
{
    Header header;
    const auto idLength = reader.read<std::uint8_t>();
    const auto mapType = reader.read<std::uint8_t>();
    const auto imageType = reader.read<std::uint8_t>();
    header.mapFirst = reader.read<std::uint16_t>();
    header.mapLength = reader.read<std::uint16_t>();
    header.mapDepth = reader.read<std::uint8_t>();
    reader.take(4); // the place on a screen
    header.width = reader.read<std::uint16_t>();
    header.height = reader.read<std::uint16_t>();
    header.depth = reader.read<std::uint8_t>();
    const auto descriptor = reader.read<std::uint8_t>();
    reader.take(idLength);

    const int kind = imageType & ~8; // 1 by a map, 2 colour, 3 grey
    header.hasMap = mapType == 1;
    header.runLength = imageType & 8;
    header.rightToLeft = descriptor & 16;
    header.topRowFirst = descriptor & 32;

    const auto isColorDepth = [](int depth) { return depth == 16 || depth == 24 || depth == 32; };
    require(mapType <= 1 && kind >= 1 && kind <= 3 && header.hasMap == (kind == 1));
    require(!header.hasMap || (header.mapLength > 0 && isColorDepth(header.mapDepth)));
    require(header.width > 0 && header.height > 0);
    require(header.depth == 8 || (!header.hasMap && isColorDepth(header.depth)));
    return header;
}

Color colorOf(const std::uint8_t* stored, int depth)
{
    if (depth != 16)
        return {stored[0], stored[1], stored[2]};
    const int word = stored[0] | stored[1] << 8; // five bits each, blue lowest
    const auto part = [word](int shift) { return static_cast<std::uint8_t>((word >> shift & 31) << 3); };
    return {part(0), part(5), part(10)};
}

// What the pixels of one byte stand for: the file's colour map, or else the greys.
std::vector<Color> readMap(const Header& header, ByteReader& reader)
{
    std::vector<Color> map;
    if (!header.hasMap) {
        for (int grey = 0; grey < 256; ++grey)
            map.push_back({std::uint8_t(grey), std::uint8_t(grey), std::uint8_t(grey)});
        return map;
    }
    const std::size_t size = header.mapDepth / 8;
    const auto stored = reader.take(header.mapLength * size);
    map.resize(header.mapFirst); // colours that the file leaves out are black
    for (std::size_t i = 0; i < stored.size(); i += size)
        map.push_back(colorOf(&stored[i], header.mapDepth));
    return map;
}

// Turns stored pixels into colours.
class Unpacker {
public:
    Unpacker(int depth, std::vector<Color> map) : depth_(depth), map_(std::move(map)) {}

    std::size_t pixelSize() const { return depth_ / 8; }

    Color* unpack(std::span<const std::uint8_t> stored, Color* to) const
    {
        if (depth_ == 8) {
            for (const std::uint8_t index : stored) {
                require(index < map_.size());
                *to++ = map_[index];
            }
            return to;
        }
        for (std::size_t i = 0; i < stored.size(); i += pixelSize())
            *to++ = colorOf(&stored[i], depth_);
        return to;
    }

private:
    int depth_;
    std::vector<Color> map_;
};

// A packet is a byte and either one pixel, which is repeated, or as many as it counts.
void readPackets(ByteReader& reader, const Unpacker& unpacker, std::vector<Color>& colors)
{
    Color* to = colors.data();
    Color* const end = to + colors.size();
    while (to < end && !reader.atEnd()) {
        const auto packet = reader.read<std::uint8_t>();
        const std::size_t count = (packet & 127) + 1;
        require(count <= static_cast<std::size_t>(end - to));
        if (packet & 128) {
            unpacker.unpack(reader.take(unpacker.pixelSize()), to);
            to = std::fill_n(to, count, Color(*to));
        } else {
            to = unpacker.unpack(reader.take(count * unpacker.pixelSize()), to);
        }
    }
}

} // namespace

ConstPixelView TgaImage::pixels() const
{
    const std::ptrdiff_t stride = std::ptrdiff_t{3} * width;
    const std::uint8_t* first = colors.data()->data();
    return topRowFirst ? ConstPixelView{first + (height - 1) * stride, width, height, -stride}
                       : ConstPixelView{first, width, height, stride};
}

TgaImage readTga(std::span<const std::uint8_t> file)
{
    ByteReader reader(file);
    const Header header = readHeader(reader);
    const Unpacker unpacker(header.depth, readMap(header, reader));
    const std::size_t count = std::size_t(header.width) * std::size_t(header.height);
    require(count <= std::size_t{MaxPicturePixels} &&
            isImageMemorySound(static_cast<std::int64_t>(count * sizeof(Color)), file.size()));

    TgaImage image{header.width, header.height, header.topRowFirst, {}};
    if (header.runLength) {
        // A packet yields 128 pixels at most. A file that broke off may lack many, but when its packets could
        // not fill a quarter of a large picture, the size is wrong and no memory is spent on it.
        constexpr std::size_t SmallPicture = 1 << 20;
        require(count <= SmallPicture || count / 4 <= reader.left() / (1 + unpacker.pixelSize()) * 128);
        image.colors.resize(count);
        readPackets(reader, unpacker, image.colors);
    } else {
        const auto stored = reader.take(count * unpacker.pixelSize());
        image.colors.resize(count);
        unpacker.unpack(stored, image.colors.data());
    }
    if (header.rightToLeft)
        for (auto row = image.colors.begin(); row != image.colors.end(); row += header.width)
            std::reverse(row, row + header.width);
    return image;
}

} // namespace qorin
