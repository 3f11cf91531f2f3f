// Work that needs answers from the host's database: what a player does by itself, in ticks, and sleeps while
// the host looks something up.
//
//     class Count final : public DBDialogue {
//         explicit Count(IQorinApplication& player) : DBDialogue(player)
//         {
//             ask("SELECT COUNT(*) FROM PRODUCT", [this](std::string_view answer) { ... });
//         }
//     };
#pragma once

#include "core/encoding.h"
#include "files/silent_servers.h"

#include <array>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>

namespace qorin {

class IQorinApplication;

class DBDialogue {
public:
    explicit DBDialogue(IQorinApplication& player) : player_(player) {}
    virtual ~DBDialogue() = default;
    DBDialogue(const DBDialogue&) = delete;
    DBDialogue& operator=(const DBDialogue&) = delete;

protected:
    using Work = std::function<void()>;
    using Reader = std::function<void(std::string_view answer)>;

    // What comes next, in a tick of its own within so many milliseconds. A dialogue that has called neither
    // is over.
    void goOn(Work work, int milliseconds = 1)
    {
        work_ = std::move(work);
        pause_ = milliseconds;
    }
    // The answer is the single value of each row, with commas between them.
    void ask(Str query, Reader read);

    IQorinApplication& player_;

private:
    friend class DBDialogues;
    Work work_;
    int pause_ = 1;
    Str query_; // that the host has not got yet
    Reader read_;
    SilentServers silent_;
};

// Takes the first value off an answer. Some hosts put blanks behind the commas.
std::string_view cutValue(std::string_view& answer);

// An answer whose values are "key=value". Of several with one key the first counts.
using DBPairs = std::map<Str, Str, LessIgnoringCase>;
DBPairs readPairs(std::string_view answer);

// The dialogues of one player, at most one of each kind.
class DBDialogues {
public:
    enum Kind { Placement, AliasUpdate, ProductsReport, PicturesExport, KindCount };

    // In place of the one that is under way. Should that have a box open, this one begins when it is closed.
    void start(Kind kind, std::unique_ptr<DBDialogue> dialogue);
    void end(Kind kind) { start(kind, nullptr); }
    bool isUnderWay(Kind kind) const { return slots_[kind].dialogue != nullptr; }
    // Ends the dialogues that make the user wait. Answers whether there were any.
    bool cancel();

    // In each tick.
    void step();
    // The host does not say what it answers: the question that has waited longest.
    void takeAnswer(std::string_view answer);

private:
    struct Slot {
        std::unique_ptr<DBDialogue> dialogue, next;
        bool isWorking = false, isReplaced = false;
    };
    struct Question {
        Slot* slot; // null when nobody waits for the answer any more
        Str query;
        std::optional<std::size_t> answer = {}; // the hash of one that has come meanwhile
    };

    void send(Slot& slot);
    void read(const Question& question, std::string_view answer);
    template <class Work>
    void run(Slot& slot, const Work& work);
    void replace(Slot& slot);

    std::array<Slot, KindCount> slots_;
    std::deque<Question> open_; // in the order in which the host got them
};

} // namespace qorin
