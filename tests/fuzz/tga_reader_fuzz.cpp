#include "core/exceptions.h"
#include "pictures/tga_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    try {
        qorin::readTga({data, size});
    } catch (const qorin::Exception&) {
    }
    return 0;
}
