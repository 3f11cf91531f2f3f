#include "core/exceptions.h"
#include "pictures/picture_codec.h"

// The first byte chooses the level; the rest is the chunk of a picture.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    using namespace qorin;
    if (size == 0)
        return 0;
    try {
        const CodedPicture coded(ByteReader({data + 1, size - 1}), data[0] % 4);
        const std::ptrdiff_t stride = std::ptrdiff_t{3} * coded.width();
        std::vector<std::uint8_t> pixels(static_cast<std::size_t>(stride * coded.height()));
        for (int tile = 0; tile < coded.tileCount(); ++tile)
            coded.decodeTile(tile, {pixels.data(), coded.width(), coded.height(), stride});
    } catch (const Exception&) {
    }
    return 0;
}
