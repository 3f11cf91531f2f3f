#include "player/result_text.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>

namespace qorin {

namespace {
using Length = std::uint32_t;
}

char16_t* newResultText(std::u16string_view text) noexcept
{
    const std::size_t bytes = text.size() * sizeof(char16_t);
    if (bytes > std::numeric_limits<Length>::max())
        return nullptr;
    // calloc brings the zero at the end.
    char* block = static_cast<char*>(std::calloc(1, sizeof(Length) + bytes + sizeof(char16_t)));
    if (!block)
        return nullptr;
    const Length length = static_cast<Length>(bytes);
    std::memcpy(block, &length, sizeof length);
    char16_t* result = reinterpret_cast<char16_t*>(block + sizeof length);
    text.copy(result, text.size());
    return result;
}

void freeResultText(char16_t* text) noexcept
{
    if (text)
        std::free(reinterpret_cast<char*>(text) - sizeof(Length));
}

} // namespace qorin
