#include "core/addresses.h"

#include <charconv>

namespace qorin {

namespace {

constexpr std::string_view Slashes = "://", EndOfServer = "/?#";
constexpr std::size_t EscapeSize = 3; // of %20

// Where the server begins, with the user before it; npos when the address has none.
std::size_t findServer(std::string_view address)
{
    const std::size_t scheme = before(address, ':').size();
    const bool isThere = isAddress(address) && address.substr(scheme).starts_with(Slashes);
    return isThere ? scheme + Slashes.size() : Str::npos;
}

// Whether a server may be called so, as shop:8080 or [::1]:80. What has anything but a number behind its
// colon is a user with the beginning of a password.
bool isServer(std::string_view name)
{
    const std::string_view port = name.substr(std::min(name.find(':', name.find(']') + 1), name.size()));
    return port.empty() || (port.size() > 1 && port.find_first_not_of("0123456789", 1) == port.npos);
}

// Where a user and a password in front of a server end; the server itself where there are none. What is in
// `ends` stands behind each server, but people also leave it as it is in passwords.
std::size_t endOfUser(std::string_view text, std::size_t server, std::string_view ends)
{
    constexpr std::size_t Longest = 1000; // else a text with many servers would take long
    const std::string_view user = before(text.substr(server, Longest), '@');
    const std::size_t first = server + user.size(), mark = user.find_first_of(ends);
    const bool isUser =
        mark == user.npos || (!isServer(user.substr(0, mark)) && user.find('\n') == user.npos);
    if (first == text.size() || text[first] != '@' || !isUser)
        return server;
    return text.rfind('@', text.find_first_of(ends, first)) + 1;
}

// Any other mark has a meaning in some part of an address, or is unknown to some server.
bool isPlain(char mark)
{
    constexpr std::string_view Others = "-_.!~*'()";
    return isLetterOrDigit(mark) || Others.find(mark) != Others.npos;
}

void appendEscaped(Str& text, char mark)
{
    constexpr std::string_view Digits = "0123456789ABCDEF";
    const auto code = static_cast<unsigned char>(mark);
    if (isPlain(mark))
        text += mark;
    else
        text.append({'%', Digits[code / 16], Digits[code % 16]});
}

// Zero, which no name can hold, where the text begins with none.
char readEscape(std::string_view text)
{
    unsigned char mark = 0;
    const char *const digits = text.data() + 1, *const end = text.data() + EscapeSize;
    const bool isThere =
        text.size() >= EscapeSize && text[0] == '%' && std::from_chars(digits, end, mark, 16).ptr == end;
    return isThere ? static_cast<char>(mark) : '\0';
}

} // namespace

bool isAddress(std::string_view text)
{
    const std::string_view scheme = before(text, ':');
    return scheme.size() > 1 && isIdentifier(scheme) && text.substr(scheme.size()).starts_with(":/");
}

Str serverOf(std::string_view address)
{
    const std::size_t server = findServer(address);
    return server == Str::npos ? Str() : Str(address.substr(0, address.find_first_of(EndOfServer, server)));
}

Str withoutUser(Str address)
{
    if (const std::size_t server = findServer(address); server != Str::npos)
        address.erase(server, endOfUser(address, server, EndOfServer) - server);
    return address;
}

Str withoutUsers(std::string_view text)
{
    constexpr std::string_view EndOfWord = "/?#'\"\n\r\t ", InPath = ":/"; // which has no slash twice
    Str shown;
    std::size_t next = 0; // to be shown
    for (auto at = text.find(InPath); at != text.npos; at = text.find(InPath, std::max(next, at + 1))) {
        const bool isWhole = text.substr(at).starts_with(Slashes);
        const bool isDrive = at < 2 || !isLetterOrDigit(text[at - 2]);
        if (!isWhole && isDrive)
            continue;
        const std::size_t server = at + (isWhole ? Slashes : InPath).size();
        shown += text.substr(next, server - next);
        next = endOfUser(text, server, EndOfWord);
    }
    return shown.append(text.substr(next));
}

std::string_view withoutQuery(std::string_view place)
{
    return isAddress(place) ? place.substr(0, place.find_first_of("?#")) : place;
}

Str escaped(std::string_view name)
{
    Str part;
    for (const char mark : name)
        if (mark == '/')
            part += mark;
        else
            appendEscaped(part, mark);
    return part;
}

Str unescaped(std::string_view part)
{
    Str name;
    while (!part.empty()) {
        const char mark = readEscape(part);
        name += mark ? mark : part[0];
        part.remove_prefix(mark ? EscapeSize : 1);
    }
    return name;
}

Str inOneSpelling(Str address)
{
    address = withoutUser(std::move(address));
    Str one = serverOf(address);
    std::string_view rest = std::string_view(address).substr(one.size());
    while (!rest.empty()) {
        const char mark = readEscape(rest);
        if (!mark && EndOfServer.find(rest[0]) != Str::npos)
            one += rest[0];
        else
            appendEscaped(one, mark ? mark : rest[0]);
        rest.remove_prefix(mark ? EscapeSize : 1);
    }
    return one;
}

Str fileOfAddress(std::string_view address)
{
    constexpr std::string_view Scheme = "file", ThisMachine = "localhost";
    if (!isAddress(address) || !equalsIgnoringCase(before(address, ':'), Scheme))
        return {};
    std::string_view file = withoutQuery(address);
    file.remove_prefix(Scheme.size() + (serverOf(file).empty() ? 1 : Slashes.size()));
    if (file.starts_with(ThisMachine))
        file.remove_prefix(ThisMachine.size());
    return file.starts_with('/') ? unescaped(file) : Str();
}

} // namespace qorin
