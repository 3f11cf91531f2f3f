#include "api/statement.h"

#include "api/command_class.h"
#include "api/command_classes.h"
#include "api/value_types.h"

namespace qorin {

namespace {

// Reads the selector behind its opening bracket. Answers false after a report.
bool parseSelector(Call& call)
{
    call.hasSelector = true;
    Token token = call.arguments.nextToken();
    if (token.kind == TokString) {
        call.name = std::move(token.text);
    } else if (token.kind == TokWord) {
        const std::optional<int> index = textToInteger(call, token.text);
        if (!index)
            return false;
        // The highest number has no successor, and no list is that long. It must not come out as no position.
        call.position = *index < std::numeric_limits<int>::max() ? *index + 1 : *index;
    } else {
        call.report("index or element name expected");
        return false;
    }
    if (call.arguments.nextToken().kind == TokCloseBracket)
        return true;
    call.report("Closing bracket expected");
    return false;
}

} // namespace

Str runStatement(IQorinApplication& player, std::string_view statement, const ScriptSource& script)
{
    Call call(player, statement, script);
    const Token classWord = call.arguments.nextToken();
    if (classWord.kind != TokWord) {
        call.report("Class name expected");
        return {};
    }
    Token token = call.arguments.nextToken();
    if (token.kind == TokOpenBracket) {
        if (!parseSelector(call))
            return {};
        token = call.arguments.nextToken();
    }
    if (token.kind != TokWord) {
        call.report("Function name expected");
        return {};
    }
    call.function = std::move(token.text);

    if (const CommandClass* const commands = findCommandClass(classWord.text))
        commands->run(call);
    else
        call.reportUnknownClass(classWord.text);
    return std::move(call.result);
}

} // namespace qorin
