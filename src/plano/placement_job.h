// Puts a list of products on the shelves of a planogram, bay after bay and from the highest shelf down, each
// beside the one before. The host's database knows which of them have a model, and what its file is called;
// the others become plain boxes.
//
//     planogram.placement.emplace(products);
//
// It goes on for many ticks, a few products in each. The shelves are those that were there when the database
// had answered; some may go meanwhile.
#pragma once

#include "plano/product_boxes.h"

#include <map>

namespace qorin {

class IQorinApplication;

class PlacementJob {
public:
    explicit PlacementJob(ProductBoxes products) : products_(std::move(products)) {}

    // In each tick.
    enum Progress { GoesOn, WaitsForHost, IsDone };
    Progress step(QorObject& planogram, IQorinApplication& player);

    // What the host's database has answered: "key=value" with commas between them. Nobody may have asked.
    void takeAnswer(std::string_view answer);

    // Those that are still not on a shelf.
    std::size_t countLeft() const { return products_.size() + homeless_; }

private:
    enum State { AskForModels, AwaitModels, AskForAliases, AwaitAliases, AskAgain, AwaitModelsAgain, Place };

    void refuseSeparators(IQorinApplication& player);
    bool queryModels(IQorinApplication& player) const;
    bool queryAliases(IQorinApplication& player) const;
    Progress placeSome(QorObject& planogram, IQorinApplication& player);
    void takeShelves(QorObject& planogram);
    bool place(QorObject& column);
    bool hasShelfFor(float width) const;
    QorObject* findModel(IQorinApplication& player) const;

    State state_ = AskForModels;
    ProductBoxes products_;
    std::size_t homeless_ = 0;      // no shelf could ever carry these
    std::map<Str, Str> modelFiles_; // by reference
    NodeWatch<QorObject> planogram_;
    // With room left. One that was full is left for good, so that the products keep their order.
    std::deque<NodeWatch<SO>> shelves_;
};

} // namespace qorin
