#include "plano/placement_job.h"

#include "core/sql_text.h"
#include "objects/snapping.h"
#include "plano/mounting.h"
#include "plano/planogram.h"
#include "plano/seating.h"
#include "plano/working_sets.h"
#include "player/i_qorin_application.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

// Answers whether there was anything to ask for.
template <class IsWanted>
bool query(IQorinApplication& player, std::string_view question, std::string_view column,
           const ProductBoxes& products, IsWanted isWanted)
{
    Str conditions;
    for (const ProductBox& product : products) {
        if (!product.fromDatabase || !isWanted(product.texts.reference))
            continue;
        if (!conditions.empty())
            conditions += " OR ";
        conditions.append(column).append(" = ").append(sqlQuote(product.texts.reference));
    }
    if (conditions.empty())
        return false;
    player.fireEvent("ExecuteDBQueryCommand " + Str(question) + conditions, IQorinApplication::Queued);
    return true;
}

std::map<Str, Str> readPairs(std::string_view text)
{
    std::map<Str, Str> pairs;
    while (!text.empty()) {
        std::string_view value = cutAt(text, ',');
        const Str key(cutAt(value, '='));
        pairs.try_emplace(key, value);
    }
    return pairs;
}

// Along a shelf.
struct Room {
    float start, end;
    bool holds(float width) const { return start + width <= end; }
};

Room wholeRoomOn(const SO& shelf)
{
    constexpr float Before = 5, Behind = 10;
    const Box3 box = shelf.getBox(), bay = computeBayBox(*shelf.getHookParent());
    return {std::max(bay.min.y + Before, box.min.y), std::min(bay.max.y - Behind, box.max.y)};
}

Room freeRoomOn(const SO& shelf)
{
    const Room whole = wholeRoomOn(shelf);
    const Box3 items = hookedItemsBox(shelf);
    return {items.valid() ? items.max.y : whole.start, whole.end};
}

// Hangs a new instance of a column on a shelf, with its middle at a place along it.
bool hangOnShelf(SO& shelf, QorObject& column, float middle)
{
    const auto hooks = findSnapTarget(shelf, column, {}, {1, 1, 1});
    SO* const item = hooks ? shelf.getHolder().createSO(&column) : nullptr;
    if (!item)
        return false;
    if (item->attachTo(shelf, *hooks->parentHook, *hooks->childHook)) {
        layOnHook(*item, {0, middle, 0}, true);
        // Something tall may stand there on the shelf below.
        if (seatOnShelf(shelf.getHolder(), *item, Seating::MoveItem))
            return true;
    }
    item->releaseHookAssociations();
    return false;
}

} // namespace

PlacementJob::Progress PlacementJob::step(QorObject& planogram, IQorinApplication& player)
{
    switch (state_) {
    case AskForModels:
        refuseSeparators(player);
        state_ = queryModels(player) ? AwaitModels : Place;
        return GoesOn;
    case AskForAliases:
        state_ = queryAliases(player) ? AwaitAliases : Place;
        return GoesOn;
    case AskAgain:
        state_ = queryModels(player) ? AwaitModelsAgain : Place;
        return GoesOn;
    case Place:
        return placeSome(planogram, player);
    default:
        return WaitsForHost;
    }
}

// The host would take a statement apart there. Such a product has no model.
void PlacementJob::refuseSeparators(IQorinApplication& player)
{
    for (ProductBox& product : products_) {
        if (!product.fromDatabase || product.texts.reference.find("@@") == Str::npos)
            continue;
        product.fromDatabase = false;
        player.log("Prohibited product reference \"" + product.texts.reference + '"');
    }
}

bool PlacementJob::queryModels(IQorinApplication& player) const
{
    return query(
        player,
        "SELECT REFERENCE + '=' + 'zlibrary/zProducts/' + BRAND + '/' + PRODUCTLINE + '/' + REFERENCE + "
        "'.qmo' AS FileName FROM PRODUCT WHERE ",
        "REFERENCE", products_, [](const Str&) { return true; });
}

// Some lists have the code that is printed on a product in place of its reference.
bool PlacementJob::queryAliases(IQorinApplication& player) const
{
    return query(player, "SELECT EAN + '=' + PRODUCT_REFERENCE AS mapping FROM ALIAS WHERE ", "EAN",
                 products_, [this](const Str& reference) { return !modelFiles_.contains(reference); });
}

void PlacementJob::takeAnswer(std::string_view answer)
{
    if (state_ == AwaitModels) {
        modelFiles_ = readPairs(answer);
        state_ = AskForAliases;
    } else if (state_ == AwaitAliases) {
        const std::map<Str, Str> references = readPairs(answer);
        for (ProductBox& product : products_)
            if (const auto found = references.find(product.texts.reference); found != references.end())
                product.texts.reference = found->second;
        state_ = AskAgain;
    } else if (state_ == AwaitModelsAgain) {
        modelFiles_ = readPairs(answer);
        state_ = Place;
    }
}

// The user sees them come. A model may have to be fetched from far away, so there is one in a tick at most.
PlacementJob::Progress PlacementJob::placeSome(QorObject& planogram, IQorinApplication& player)
{
    constexpr int MostInATick = 5;
    if (planogram_ != &planogram) // for the first time, or the user has gone back to an earlier one
        takeShelves(planogram);
    QorUniverse& universe = *planogram.getUniverse();
    bool hasModel = false;
    for (int i = 0; i < MostInATick && !hasModel && !products_.empty(); ++i) {
        QorObject* product = findModel(player);
        hasModel = product;
        if (!product)
            product = &makeProductObject(universe, products_.front());
        QorObject& column = makeProductColumn(*product, universe, player.getPlanogram()->tools);
        if (!place(column)) {
            if (hasModel)
                column.releaseAllSOs(); // or the model would lose what it shows
            deleteObject(column);
            if (shelves_.empty())
                return IsDone;
            ++homeless_;
        }
        products_.pop_front();
    }
    return products_.empty() ? IsDone : GoesOn;
}

void PlacementJob::takeShelves(QorObject& planogram)
{
    planogram_ = &planogram;
    shelves_.clear();
    for (const SO* const bay : baysOf(planogram))
        for (SO* const shelf : shelvesOf(*bay))
            shelves_.emplace_back(shelf);
}

bool PlacementJob::place(QorObject& column)
{
    const float width = column.getBox().height();
    if (getMount(column) != Mount::OnShelf || !hasShelfFor(width))
        return false;
    for (; !shelves_.empty(); shelves_.pop_front()) {
        SO* const shelf = shelves_.front();
        if (!shelf || !shelf->getHookParent() || !canTakeProduct(*shelf, column))
            continue;
        const Room room = freeRoomOn(*shelf);
        if (room.holds(width) && hangOnShelf(*shelf, column, room.start + width / 2))
            return true;
    }
    return false;
}

// Were they empty.
bool PlacementJob::hasShelfFor(float width) const
{
    return std::any_of(shelves_.begin(), shelves_.end(), [&](SO* shelf) {
        return shelf && shelf->getHookParent() && wholeRoomOn(*shelf).holds(width);
    });
}

QorObject* PlacementJob::findModel(IQorinApplication& player) const
{
    const ProductBox& product = products_.front();
    const auto file = product.fromDatabase ? modelFiles_.find(product.texts.reference) : modelFiles_.end();
    QorUniverse* const model = file != modelFiles_.end() ? player.getModelInside(file->second) : nullptr;
    return model ? model->firstTopObject() : nullptr;
}

} // namespace qorin
