#include "plano/db_command_sequence.h"

#include "core/sql_text.h"

namespace qorin {

namespace {
constexpr std::string_view Separator = "@@";
// Characters of statement text. The one that exceeds them still goes along.
constexpr std::size_t BatchLimit = 60'000;
} // namespace

bool DBCommandSequence::append(std::string_view statement, std::string_view status)
{
    // An "@" at the end would be taken for the beginning of the separator.
    if (statement.find(Separator) != std::string_view::npos || statement.ends_with('@'))
        return false;
    commands_.push_back({Str(statement), Str(status)});
    return true;
}

bool DBCommandSequence::appendGenCommand(std::string_view name, std::string_view arguments,
                                         std::string_view status)
{
    return append("INSERT INTO ZGENCOMMANDS (name,args) VALUES(" + sqlQuote(name) + "," +
                      sqlQuote(arguments) + ")",
                  status);
}

std::optional<Str> DBCommandSequence::takeBatch()
{
    if (inFlight_)
        return std::nullopt;
    status_.clear();
    if (commands_.empty())
        return std::nullopt;
    Str batch;
    for (std::size_t total = 0; total <= BatchLimit && !commands_.empty(); commands_.pop_front()) {
        DBCommand& command = commands_.front();
        batch.append(command.statement).append(Separator);
        total += command.statement.size();
        status_ = std::move(command.status);
    }
    inFlight_ = true;
    return batch;
}

} // namespace qorin
