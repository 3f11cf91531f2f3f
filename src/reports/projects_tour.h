// Goes through the stored projects of the user, those whose names match the pattern in his preferences, and
// looks at each. The planogram that he has open stays open: nobody sees the others, and none of their scripts
// runs. He may end it with Escape.
#pragma once

#include "plano/db_dialogues.h"
#include "plano/numbered_name_list.h"
#include "platform/cursor.h"

namespace qorin {

class QorUniverse;

class ProjectsTour : public DBDialogue {
protected:
    explicit ProjectsTour(IQorinApplication& player) : DBDialogue(player) { waiting_.emplace(); }

    void begin();
    // Asked again in later ticks, until it is.
    virtual bool isReady(QorUniverse& /*project*/) { return true; }
    virtual void visit(QorUniverse& project, const Str& name) = 0;
    virtual void finish() {}

private:
    void askForNext();
    void read(const Str& name, std::string_view model);
    void visitWhenReady(const std::shared_ptr<QorUniverse>& project, const Str& name);

    std::vector<NumberedNameList::Entry> projects_;
    std::size_t next_ = 0;
    std::optional<AutoWaitCursor> waiting_;
};

} // namespace qorin
