#include "player/result_text.h"

#include "core/encoding.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>

namespace qorin {

namespace {
using Length = std::uint32_t;
}

char16_t* newResultText(std::string_view text) noexcept
{
    // There are never more characters than bytes. Pages that are not written to cost nothing.
    const std::size_t most = text.size() * sizeof(char16_t);
    if (most > std::numeric_limits<Length>::max())
        return nullptr;
    char* block = static_cast<char*>(std::malloc(sizeof(Length) + most + sizeof(char16_t)));
    if (!block)
        return nullptr;
    char16_t* result = reinterpret_cast<char16_t*>(block + sizeof(Length));
    const std::size_t count = toUtf16(text, result);
    result[count] = u'\0';
    const Length length = static_cast<Length>(count * sizeof(char16_t));
    std::memcpy(block, &length, sizeof length);
    return result;
}

void freeResultText(char16_t* text) noexcept
{
    if (text)
        std::free(reinterpret_cast<char*>(text) - sizeof(Length));
}

} // namespace qorin
