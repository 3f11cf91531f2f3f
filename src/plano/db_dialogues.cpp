#include "plano/db_dialogues.h"

#include "core/attempt.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_application.h"

#include <algorithm>
#include <utility>

namespace qorin {

void DBDialogue::ask(Str query, Reader read)
{
    query_ = std::move(query);
    read_ = std::move(read);
}

std::string_view cutValue(std::string_view& answer)
{
    const std::string_view value = cutAt(answer, ',');
    answer.remove_prefix(std::min(answer.find_first_not_of(' '), answer.size()));
    return value;
}

DBPairs readPairs(std::string_view answer)
{
    DBPairs pairs;
    while (!answer.empty()) {
        std::string_view value = cutValue(answer);
        const Str key(cutAt(value, '='));
        pairs.try_emplace(key, value);
    }
    return pairs;
}

void DBDialogues::start(Kind kind, std::unique_ptr<DBDialogue> dialogue)
{
    Slot& slot = slots_[kind];
    if (dialogue)
        dialogue->player_.requestTick();
    slot.next = std::move(dialogue);
    slot.isReplaced = true;
    if (!slot.isWorking)
        replace(slot);
}

bool DBDialogues::cancel()
{
    bool hasCancelled = false;
    for (const Kind kind : {Placement, ProductsReport, PicturesExport}) {
        hasCancelled = hasCancelled || isUnderWay(kind);
        end(kind);
    }
    return hasCancelled;
}

void DBDialogues::replace(Slot& slot)
{
    for (Question& question : open_)
        if (question.slot == &slot)
            question.slot = nullptr;
    slot.dialogue = std::move(slot.next);
    slot.isReplaced = false;
}

void DBDialogues::step()
{
    for (Slot& slot : slots_) {
        if (!slot.dialogue || slot.isWorking)
            continue;
        if (!slot.dialogue->query_.empty())
            send(slot);
        else if (slot.dialogue->work_)
            run(slot, std::exchange(slot.dialogue->work_, nullptr));
    }
}

void DBDialogues::send(Slot& slot)
{
    IQorinApplication& player = slot.dialogue->player_;
    const Str query = std::exchange(slot.dialogue->query_, {});
    if (query.find("@@") != Str::npos) { // where the host would cut it in two
        player.log("Prohibited database statement \"" + query + '"');
        return replace(slot);
    }
    // Who waits too long starts anew, and the host is asked the same again. Its first answer will do.
    const auto asked = std::find_if(open_.begin(), open_.end(), [&](const Question& question) {
        return !question.slot && !question.answer && question.query == query;
    });
    const bool isRepeated = asked != open_.end();
    if (isRepeated)
        asked->slot = &slot;
    open_.push_back({isRepeated ? nullptr : &slot, query});
    player.fireEvent(Str(host_event::ExecuteDBQueryCommand) + ' ' + query, IQorinApplication::Queued);
}

void DBDialogues::takeAnswer(std::string_view answer)
{
    while (!open_.empty()) {
        const Question question = std::move(open_.front());
        open_.pop_front();
        if (question.slot)
            return read(question, answer);
        // Nobody wants to know that any more. Or the host never answers it, and this is for the next one.
        if (!question.answer || question.answer == std::hash<std::string_view>()(answer))
            return;
    }
}

void DBDialogues::read(const Question& question, std::string_view answer)
{
    for (Question& other : open_)
        if (!other.slot && other.query == question.query)
            other.answer = std::hash<std::string_view>()(answer);
    const DBDialogue::Reader reader = std::exchange(question.slot->dialogue->read_, nullptr);
    run(*question.slot, [&] { reader(answer); });
}

// One that fails is over, and its failure is in the error log.
template <class Work>
void DBDialogues::run(Slot& slot, const Work& work)
{
    slot.isWorking = true;
    attempt("Work with the host's database", [&] {
        const SilentServers::Errand errand(slot.dialogue->silent_);
        work();
    });
    slot.isWorking = false;
    if (slot.isReplaced || !(slot.dialogue->work_ || slot.dialogue->read_))
        replace(slot);
    if (slot.dialogue)
        slot.dialogue->player_.requestTickWithin(slot.dialogue->pause_);
}

} // namespace qorin
