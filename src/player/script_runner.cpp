#include "player/script_runner.h"

#include <algorithm>

namespace qorin {

void runStatements(Str script, const StatementRunner& run, const ResultPresenter& show)
{
    replaceChar(script, '\r', ';');
    replaceChar(script, '\n', ';');
    std::string_view rest = script;
    while (!rest.empty()) {
        std::string_view statement = cutAt(rest, ';');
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
