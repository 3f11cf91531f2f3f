#include "player/log.h"

#include "core/addresses.h"
#include "core/numbers.h"

namespace qorin {

namespace {
constexpr int MaxLines = 50;
}

void Log::add(std::string_view line)
{
    if (++count_ <= MaxLines)
        lines_.push_back(withoutUsers(line));
}

Str Log::text() const
{
    Str text;
    for (const Str& line : lines_)
        text.append(line).append("\n");
    if (count_ > MaxLines)
        text.append("... ").append(intToText(count_ - MaxLines)).append(" more messages");
    return text;
}

} // namespace qorin
