// Puts a list of products on the shelves of a planogram, bay after bay and from the highest shelf down, each
// beside the one before. The host's database knows which of them have a model, and what its file is called;
// the others become plain boxes.
//
// It goes on for many ticks, a few products in each. Bays and shelves may come and go meanwhile.
#pragma once

#include "plano/product_boxes.h"

#include <map>
#include <set>

namespace qorin {

class IQorinApplication;

class PlacementJob {
public:
    explicit PlacementJob(ProductBoxes products) : products_(std::move(products)) {}

    // In each tick. False when that was the last one.
    bool step(QorObject& planogram, IQorinApplication& player);

    // What the host's database has answered: "key=value" with commas between them.
    void takeAnswer(std::string_view answer);

    // Those that are still not on a shelf.
    std::size_t countLeft() const { return products_.size(); }

private:
    enum State { AskForModels, AwaitModels, AskForAliases, AwaitAliases, AskAgain, AwaitModelsAgain, Place };

    bool queryModels(IQorinApplication& player) const;
    bool queryAliases(IQorinApplication& player) const;
    bool placeNext(QorObject& planogram, IQorinApplication& player);
    QorObject& makeColumn(QorObject& planogram, IQorinApplication& player) const;
    SO* findShelf(const QorObject& planogram, float width);

    State state_ = AskForModels;
    ProductBoxes products_;
    std::map<Str, Str> modelFiles_; // by reference
    std::set<const SO*> fullShelves_;
};

} // namespace qorin
