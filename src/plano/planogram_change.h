// A change of a planogram. Whoever is changed finds room there, and so do all others, or all is as it was:
//
//     PlanogramChange change(shelf);
//     shelf.setPosition(...);
//     return change.settle();
//
// Each kind of part has its own rule. Items look for room on their shelves, and push their neighbours aside;
// a shelf and what it carries must not come to stand in others; bays line up. What was wrong before, as files
// may have it, may stay so.
//
// Meanwhile the caller changes nobody but the parts that he has named, and what hangs on them: where they are
// and how large, what they show and what that looks like. All of it comes back when there is no room, and so
// does what he leaves without a call of `settle`, be it that he returns early or that something fails. The
// places of all others need not be known before one of them has to move, and mostly nobody has.
//
// A change may take long: the user has something in his hand. Whoever changes the planogram meanwhile finds
// it as if nobody had, and then the drag goes on from what there is.
#pragma once

#include "plano/item_places.h"
#include "plano/overhang.h"
#include "plano/part_looks.h"

#include <memory>

namespace qorin {

class PlanogramChange {
public:
    explicit PlanogramChange(SO& part);
    // Several items.
    explicit PlanogramChange(const std::vector<SO*>& items);
    // Bays that will come.
    explicit PlanogramChange(QorObject& planogram);
    ~PlanogramChange();
    PlanogramChange(const PlanogramChange&) = delete;
    PlanogramChange& operator=(const PlanogramChange&) = delete;

    // Puts the bays side by side after changes that nobody has settled. Who has lost what he stood on finds
    // other room, if need be on another shelf of his bay. Where there is none he stays.
    static bool lineUp(QorObject& planogram);

    // Goes again with all that hangs on it, and with what it shows, when the change is taken back.
    void add(SO& newPart) { added_.emplace_back(&newPart); }

    // False when somebody has no room. Then all is as it was.
    bool settle();
    // The same for items that the caller has put into line: their neighbours make room, and they do not.
    bool settleInPlace();
    void takeBack();

    // Each step of a drag starts from where they all were, but for what others have moved since the last one.
    void beginStep();
    void endStep();
    // While the user still has the items in his hand, only their neighbours give way.
    void makeRoom();

    // For who has moved parts again since it was settled, and perhaps back: `settle` ends with this.
    void tidy() { places_.tidy(); }

private:
    enum class Who { All, Neighbours };
    bool settle(Who mayMove);

    class Rule;
    class ItemRule;
    class ShelfRule;
    class BayRule;
    class NewBayRule;
    class UnsettledRule;

    PlanogramChange(QorObject* planogram, const std::vector<SO*>& parts, Footings footings);
    void lookAround();
    std::unique_ptr<Rule> makeRule(const std::vector<SO*>& parts) const;
    template <class Visit>
    void visitOthersUnderWay(Visit visit) const;

    const NodeWatch<QorObject> planogram_;
    const std::vector<NodeWatch<SO>> parts_;
    const Footings footings_;
    std::vector<NodeWatch<SO>> added_;
    ItemPlaces places_;
    PartLooks looks_;
    std::unique_ptr<Rule> rule_;
};

} // namespace qorin
