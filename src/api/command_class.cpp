#include "api/command_class.h"

#include "api/call.h"
#include "api/commands.h"

#include <algorithm>

namespace qorin {

namespace {

// What every class with a list has.
const std::vector<CommandWord>& listFunctions()
{
    static const std::vector<CommandWord> functions = commandsFor<Node>({
        function("GetCount", [](Call& call) { return formatCount(call.list->getAll(call).count()); }),
        function(
            "GetCurrent",
            [](Call& call) { return formatElement(call.list->getCurrent(call), call.list->getAll(call)); }),
        function("SetCurrent element",
                 [](Call& call) {
                     const std::optional<Node*> element = parseElement(call, call.list->getAll(call));
                     if (element)
                         call.list->setCurrent(call, *element);
                     return success(element.has_value());
                 }),
    });
    return functions;
}

} // namespace

CommandClass::CommandClass(std::string_view usage, Selector select, Owner ownerOf,
                           const std::vector<CommandWord>& commands)
    : word_(before(usage, '[')),
      usage_(usage),
      select_(select),
      ownerOf_(ownerOf)
{
    add(commands);
}

void CommandClass::add(const std::vector<CommandWord>& commands)
{
    for (const CommandWord& command : commands) {
        commands_.push_back(command);
        words_.push_back(command.entry.getWord());
        const bool changesElement = command.take || command.entry.deletes;
        commands_.back().target =
            targetOf(word_, words_.back(), changesElement ? ChangeTarget::Element : ChangeTarget::Nothing);
    }
}

CommandClass&& CommandClass::withList(const ElementList& list) &&
{
    list_ = list;
    add(listFunctions());
    return std::move(*this);
}

CommandClass&& CommandClass::existsWhen(Condition condition) &&
{
    exists_ = condition;
    return std::move(*this);
}

CommandClass&& CommandClass::onlyWhen(Condition condition) &&
{
    isHeard_ = condition;
    return std::move(*this);
}

CommandClass&& CommandClass::ignoringUnknownWords() &&
{
    ignoresUnknownWords_ = true;
    return std::move(*this);
}

const CommandWord* CommandClass::find(std::string_view word) const
{
    const auto found = std::find(words_.begin(), words_.end(), word);
    return found == words_.end() ? nullptr : &commands_[found - words_.begin()];
}

namespace {

// Answers false after a report.
bool isPossible(const CommandWord& command, Call& call, const void* element)
{
    if (command.entry.refusesArguments && !restOfStatement(call).empty()) {
        call.reportTooManyArguments();
        return false;
    }
    if (command.entry.needsElement && !element) {
        if (!command.entry.answersInquiries || !call.isInquiryOnly())
            call.reportNoCurrentElement();
        return false;
    }
    return true;
}

} // namespace

void CommandClass::run(const CommandWord& command, Call& call, void* element) const
{
    if (command.entry.isDeprecated)
        call.reportDeprecatedFunction();
    if (!isPossible(command, call, element)) {
        call.result = command.entry.failure;
        return;
    }
    if (command.isHeardFor && !command.isHeardFor(element))
        return;
    const std::string_view refusal = whyKept(command.target, call, element ? ownerOf_(element) : nullptr);
    if (!refusal.empty() && !command.take) {
        call.report(refusal);
        call.result =
            command.target == ChangeTarget::Shown ? "null" : command.entry.failure; // no new element
        return;
    }
    if (const std::string_view reason = command.whyIdle ? command.whyIdle(call) : ""; !reason.empty())
        call.explain(reason);
    call.result = command.answer(call, element);
    if (command.take && refusal.empty())
        command.take(call, element);
    else if (command.take && !restOfStatement(call).empty())
        call.report(refusal);
}

void CommandClass::run(Call& call) const
{
    const CommandWord* const command = find(call.function);
    if (exists_ && !exists_(call) && !(command && command->entry.isAlwaysThere))
        return call.reportUnknownClass(word_);
    if (isHeard_ && !isHeard_(call))
        return;
    call.list = &list_;
    if (command) {
        call.mayMeanCurrent = !call.hasSelector || !command->entry.deletes;
        run(*command, call, select_(call));
    } else if (!ignoresUnknownWords_) {
        call.reportUnknownFunction();
    }
}

Node* selectElement(Call& call)
{
    const ListBase& elements = call.list->getAll(call);
    if (call.position == 0 && !call.name.empty())
        return elements.findNode(call.name, true);
    return selectByPosition(call);
}

Node* selectByPosition(Call& call)
{
    if (call.position > 0)
        return call.list->getAll(call).nodeAtPosition(static_cast<std::size_t>(call.position));
    return call.mayMeanCurrent ? call.list->getCurrent(call) : nullptr;
}

} // namespace qorin
