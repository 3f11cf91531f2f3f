#include "core/addresses.h"

#include <charconv>

namespace qorin {

namespace {

constexpr std::string_view EndOfServer = "/?#";

// Where the server's name begins, with the user before it; npos when the address has none.
std::size_t startOfServer(std::string_view address)
{
    const std::size_t scheme = before(address, ':').size();
    return isAddress(address) && address.substr(scheme).starts_with("://") ? scheme + 3
                                                                           : std::string_view::npos;
}

std::string_view withoutQuery(std::string_view address)
{
    return address.substr(0, address.find_first_of("?#"));
}

// The mark that a text like %20 begins with; zero, which no name can hold, where there is none.
char escapedMark(std::string_view text)
{
    constexpr std::size_t Size = 3;
    unsigned char mark = 0;
    const bool isThere =
        text.size() >= Size && text[0] == '%' &&
        std::from_chars(text.data() + 1, text.data() + Size, mark, 16).ptr == text.data() + Size;
    return isThere ? static_cast<char>(mark) : '\0';
}

Str unescaped(std::string_view part)
{
    Str name;
    while (!part.empty()) {
        const char mark = escapedMark(part);
        name += mark ? mark : part[0];
        part.remove_prefix(mark ? 3 : 1);
    }
    return name;
}

} // namespace

bool isAddress(std::string_view text)
{
    const std::string_view scheme = before(text, ':');
    return scheme.size() > 1 && isIdentifier(scheme) && text.substr(scheme.size()).starts_with(":/");
}

Str serverOf(std::string_view address)
{
    const std::size_t start = startOfServer(address);
    return start == Str::npos ? Str() : Str(address.substr(0, address.find_first_of(EndOfServer, start)));
}

Str withoutUser(Str address)
{
    const std::size_t start = startOfServer(address);
    if (start == Str::npos)
        return address;
    const std::size_t user = address.rfind('@', address.find_first_of(EndOfServer, start));
    if (user != Str::npos && user >= start)
        address.erase(start, user + 1 - start);
    return address;
}

Str withoutUsers(Str text)
{
    constexpr std::string_view Scheme = "://", EndOfWord = "/?#'\"\n\r\t ";
    for (std::size_t start = text.find(Scheme); start != Str::npos; start = text.find(Scheme, start)) {
        start += Scheme.size();
        const std::size_t user = text.substr(start, text.find_first_of(EndOfWord, start) - start).rfind('@');
        text.erase(start, user == Str::npos ? 0 : user + 1);
    }
    return text;
}

Str fileOfAddress(std::string_view address)
{
    if (!isAddress(address) || !equalsIgnoringCase(before(address, ':'), "file"))
        return {};
    const std::string_view server = "localhost";
    const std::size_t start = startOfServer(address);
    if (start == Str::npos)
        return unescaped(withoutQuery(address.substr(5)));
    address.remove_prefix(start);
    if (address.starts_with(server))
        address.remove_prefix(server.size());
    return address.starts_with('/') ? unescaped(withoutQuery(address)) : Str();
}

} // namespace qorin
