// Puts a list of products on the shelves of a planogram, bay after bay and from the highest shelf down, each
// beside the one before. Tall ones look for a shelf with nothing close above. The host's database knows which
// of them have a model, and what its file is called; the others become plain boxes.
//
// It goes on for many ticks, a few products in each, until they are all there or the planogram is another
// one. The shelves are those that were there when the database had answered; some may go meanwhile. All
// products are one step of undo, but for those that come after another change, which are the next one.
#pragma once

#include "plano/db_dialogues.h"
#include "plano/product_boxes.h"
#include "workspace/undo.h"

namespace qorin {

class PlacementJob final : public DBDialogue {
public:
    PlacementJob(IQorinApplication& player, ProductBoxes products);

private:
    void refuseSeparators();
    template <class IsWanted>
    void askAbout(std::string_view question, std::string_view column, IsWanted isWanted, Reader read);
    void askForModels(void (PlacementJob::*then)());
    void askForAliases();
    void beginPlacing();

    void placeSome();
    void beginOwnStep();
    void finish();
    void takeShelves();
    bool place(QorObject& column);
    bool placeUnder(float height, SO& item); // which is free over the shelf
    bool hasShelfFor(float width) const;
    QorObject* findModel() const;

    ProductBoxes products_;
    std::size_t homeless_ = 0; // no shelf could ever carry these
    DBPairs modelFiles_;       // by reference
    NodeWatch<QorObject> planogram_;
    // With room left. One that was full is left for good, so that the products keep their order.
    std::deque<NodeWatch<SO>> shelves_;
    bool hasBegun_ = false;
    UndoStep step_;
    const std::shared_ptr<bool> areTakenBack_ = std::make_shared<bool>(false);
};

// In place of one that is under way. Does nothing outside planogram mode.
void startPlacement(IQorinApplication& player, ProductBoxes products);

} // namespace qorin
