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
// Meanwhile the caller changes nobody but the parts that he has named, and what hangs on them. So the places
// of all others need not be known before one of them has to move, and mostly nobody has.
#pragma once

#include "plano/item_places.h"

#include <functional>
#include <memory>

namespace qorin {

class PlanogramChange {
public:
    explicit PlanogramChange(SO& part);
    // Several items. Not for an empty list.
    explicit PlanogramChange(const std::vector<SO*>& items);
    // Bays that will come.
    explicit PlanogramChange(QorObject& planogram);
    ~PlanogramChange();

    // Puts the bays side by side after changes that nobody has settled. Who has lost what he stood on finds
    // other room, if need be on another shelf of his bay. Where there is none he stays.
    static bool lineUp(QorObject& planogram);

    // For what the caller changes besides places, such as what a part looks like: it goes back by this, and
    // then the places do.
    void onTakeBack(std::function<void()> takeBack);

    // False when somebody has no room. Then all is as it was.
    bool settle();
    // The same for items that the caller has put into line: their neighbours make room, and they do not.
    bool settleInPlace();

    // While the user still has the items in his hand, only their neighbours give way.
    void makeRoom();

    // Also after it was settled, or before the next step of a drag.
    void takeBack();

    // For who has moved parts again since, and perhaps back: `settle` ends with this.
    void tidy() { places_.tidy(); }

private:
    enum class Who { All, Neighbours };
    bool settle(Who mayMove);

    class Rule;
    class ItemRule;
    class ShelfRule;
    class BayRule;

    PlanogramChange(std::unique_ptr<Rule> rule, const std::vector<SO*>& parts);
    static std::unique_ptr<Rule> makeRule(SO& part);

    ItemPlaces places_;
    std::unique_ptr<Rule> rule_;
    std::function<void()> takeBack_;
};

} // namespace qorin
