// Goes through the stored projects of the user, those whose names match the pattern in his preferences, and
// looks at each. The planogram that he has open stays open: nobody sees the others, and none of their scripts
// runs. He may end it with Escape.
#pragma once

#include "files/host_wait.h"
#include "plano/db_dialogues.h"
#include "plano/numbered_name_list.h"
#include "platform/cursor.h"

namespace qorin {

class QorUniverse;

class ProjectsTour : public DBDialogue {
protected:
    explicit ProjectsTour(IQorinApplication& player) : DBDialogue(player) { waiting_.emplace(); }

    using Project = NumberedNameList::Entry;

    void begin();
    // Once all are known. The tour ends where this answers false.
    virtual bool isWanted(const std::vector<Project>& /*projects*/) { return true; }
    // Asked again in later ticks, until it is.
    virtual bool isReady(QorUniverse& /*universe*/) { return true; }
    virtual void visit(QorUniverse& universe, const Project& project) = 0;
    // Its text is damaged. What there is of it is visited all the same.
    virtual void noteIncomplete(const Project& /*project*/) {}
    virtual void finish() {}

private:
    void askForNext();
    void read(const Project& project, std::string_view model);
    void visitWhenReady(const std::shared_ptr<QorUniverse>& universe, const Project& project);

    std::vector<Project> projects_;
    std::size_t next_ = 0;
    double patience_ = HostWait::LongestWait; // with servers that send no picture, for all projects together
    double lastLook_ = 0;
    std::optional<AutoWaitCursor> waiting_;
};

} // namespace qorin
