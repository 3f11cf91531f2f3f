#include "platform/image_files.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    qorin::decodeImage({reinterpret_cast<const char*>(data), size});
    return 0;
}
