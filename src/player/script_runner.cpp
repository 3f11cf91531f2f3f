#include "player/script_runner.h"

#include "api/call.h"
#include "api/command_classes.h"
#include "core/exceptions.h"
#include "core/list_lexer.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr std::string_view Separators = ";\r\n";

std::size_t nextSeparator(std::string_view script, std::size_t from)
{
    return std::min(script.find_first_of(Separators, from), script.size());
}

bool goesOnWithAStatement(std::string_view script)
{
    script.remove_prefix(std::min(script.find_first_not_of(";\r\n! "), script.size()));
    return script.empty() || findCommandClass(ListLexer(script).nextToken().text);
}

// Where the first statement of the script ends. A separator in quotes ends it like any other, but not when a
// password is in the statement: half of it would be stored, and the rest run as a statement and told to the
// log.
std::size_t endOfStatement(std::string_view script)
{
    const std::size_t first = nextSeparator(script, 0);
    const std::string_view shortest = script.substr(0, first);
    const std::size_t quotes = countChar(shortest, '\'');
    // Older hosts leave the quotes out. Only what follows can tell then whether the password has ended.
    if (quotes == 0 && hasPassword(shortest) && !goesOnWithAStatement(script.substr(first)))
        throw Exception("a password in it needs quotes");

    std::size_t end = first;
    bool isQuoted = quotes % 2 != 0;
    while (isQuoted && end < script.size()) {
        const std::size_t next = nextSeparator(script, end + 1);
        isQuoted ^= countChar(script.substr(end, next - end), '\'') % 2 != 0;
        end = next;
    }
    if (end == first || !hasPassword(script.substr(0, end)))
        return first;
    if (!isQuoted)
        return end;
    if (hasPassword(shortest))
        throw Exception("a password in it has no closing quote");
    return first;
}

} // namespace

void runStatements(Str script, const StatementRunner& run, const ResultPresenter& show)
{
    for (std::string_view rest = script; !rest.empty();) {
        std::string_view statement = rest.substr(0, endOfStatement(rest));
        rest.remove_prefix(std::min(statement.size() + 1, rest.size()));
        const bool isShown = statement.starts_with('!');
        statement.remove_prefix(std::min(statement.find_first_not_of('!'), statement.size()));
        if (statement.empty())
            continue;
        const std::optional<Str> result = run(statement);
        if (!result)
            return;
        if (isShown)
            show(*result);
    }
}

} // namespace qorin
