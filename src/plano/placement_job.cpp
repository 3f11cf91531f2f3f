#include "plano/placement_job.h"

#include "core/sql_text.h"
#include "objects/snapping.h"
#include "plano/mounting.h"
#include "plano/planogram.h"
#include "plano/working_sets.h"
#include "player/i_qorin_application.h"
#include "scene/qor_universe.h"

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

// Hangs a new instance of a column on a shelf, with its middle at a place along it.
bool hangOnShelf(SO& shelf, QorObject& column, float middle)
{
    const auto hooks = findSnapTarget(shelf, column, {}, {1, 1, 1});
    SO* const instance = hooks ? shelf.getHolder().createSO(&column) : nullptr;
    if (!instance)
        return false;
    if (!instance->attachTo(shelf, *hooks->parentHook, *hooks->childHook)) {
        instance->releaseHookAssociations();
        return false;
    }
    layOnHook(*instance, {0, middle, 0}, true);
    return true;
}

// Where the next product goes on a shelf, and where its bay ends.
struct FreeRoom {
    float start, end;
};

FreeRoom freeRoomOn(const SO& shelf, const Box3& bay)
{
    constexpr float Before = 5, Behind = 10;
    const Box3 items = hookedItemsBox(shelf);
    return {items.valid() ? items.max.y : bay.min.y + Before, bay.max.y - Behind};
}

} // namespace

bool PlacementJob::step(QorObject& planogram, IQorinApplication& player)
{
    constexpr int ProductsInATick = 5;
    switch (state_) {
    case AskForModels:
        state_ = queryModels(player) ? AwaitModels : Place;
        return true;
    case AskForAliases:
        state_ = queryAliases(player) ? AwaitAliases : Place;
        return true;
    case AskAgain:
        state_ = queryModels(player) ? AwaitModelsAgain : Place;
        return true;
    case Place:
        for (int i = 0; i < ProductsInATick; ++i)
            if (!placeNext(planogram, player))
                return false;
        return true;
    default:
        return true; // the host is to answer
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

// False when all are placed, or the next one finds no room.
bool PlacementJob::placeNext(QorObject& planogram, IQorinApplication& player)
{
    if (products_.empty())
        return false;
    QorObject& column = makeColumn(planogram, player);
    const float width = column.getBox().height();
    while (SO* const shelf = findShelf(planogram, width)) {
        const FreeRoom room = freeRoomOn(*shelf, computeBayBox(*shelf->getHookParent()));
        if (hangOnShelf(*shelf, column, room.start + width / 2)) {
            products_.pop_front();
            return true;
        }
        fullShelves_.insert(shelf);
    }
    deleteObject(column);
    return false;
}

QorObject& PlacementJob::makeColumn(QorObject& planogram, IQorinApplication& player) const
{
    const ProductBox& product = products_.front();
    QorUniverse& universe = *planogram.getUniverse();
    const auto file = product.fromDatabase ? modelFiles_.find(product.texts.reference) : modelFiles_.end();
    QorUniverse* const model = file != modelFiles_.end() ? player.getModelInside(file->second) : nullptr;
    QorObject* item = model ? model->firstTopObject() : nullptr;
    if (!item)
        item = &makeProductObject(universe, product);
    return *makeProductColumn(*item, universe, player.getPlanogram()->tools).object;
}

// A shelf that was once full is left for good, so that the products keep their order.
SO* PlacementJob::findShelf(const QorObject& planogram, float width)
{
    for (const SO* const bay : baysOf(planogram)) {
        const Box3 box = computeBayBox(*bay);
        for (SO* const shelf : shelvesOf(*bay)) {
            if (fullShelves_.contains(shelf))
                continue;
            const FreeRoom room = freeRoomOn(*shelf, box);
            const std::optional<int> most = maxFacings(*shelf);
            if (room.start + width <= room.end && (!most || productColumnCount(*shelf) < *most))
                return shelf;
            fullShelves_.insert(shelf);
        }
    }
    return nullptr;
}

} // namespace qorin
