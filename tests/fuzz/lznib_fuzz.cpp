#include "files/lznib.h"

#include <cstdlib>

// Small inputs that unpack to much would take most of the time.
constexpr std::size_t MostPlain = 1 << 20;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    qorin::unpackLznib({data, size}, MostPlain);
    const std::vector<std::uint8_t> plain(data, data + size);
    if (size > 0 && qorin::unpackLznib(qorin::packLznib(plain), size) != plain)
        std::abort();
    return 0;
}
