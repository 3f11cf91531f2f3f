#include "platform/image_files.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    constexpr std::int64_t MaxPixels = 64 * 64; // so that some come whole and others reduced
    qorin::decodeImage({reinterpret_cast<const char*>(data), size}, MaxPixels);
    return 0;
}
