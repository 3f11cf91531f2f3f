#include "plano/placement_job.h"

#include "core/numbers.h"
#include "core/sql_text.h"
#include "plano/host_database.h"
#include "plano/mounting.h"
#include "plano/outlook.h"
#include "plano/planogram.h"
#include "plano/planogram_change.h"
#include "plano/working_sets.h"
#include "scene/qor_universe.h"
#include "scene/snapping.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/model_opening.h"
#include "workspace/undo.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <limits>

namespace qorin {

namespace {

// Free room along a shelf, as somebody measures it who stands before that.
struct Room {
    float start, end;
    bool holds(float width) const { return start + width <= end; }
};

Room wholeRoomOn(const SO& shelf)
{
    constexpr float Before = 5, Behind = 10;
    const Outlook outlook(shelf);
    const Box3 box = outlook.boxOf(shelf), bay = computeBayBox(*shelf.getHookParent(), outlook.fromScene());
    return {std::max(bay.min.y + Before, box.min.y), std::min(bay.max.y - Behind, box.max.y)};
}

Room freeRoomOn(const SO& shelf)
{
    const Room whole = wholeRoomOn(shelf);
    const Box3 items = hookedItemsBox(shelf, Outlook(shelf).fromScene());
    return {items.valid() ? items.max.y : whole.start, whole.end};
}

// From a shelf up to the next one of its bay.
float heightOver(const SO& shelf)
{
    const float top = shelf.getBox().max.z;
    float height = std::numeric_limits<float>::infinity();
    for (const SO* const other : shelvesOf(*shelf.getHookParent()))
        if (const float above = other->getBox().min.z - top; above > 0)
            height = std::min(height, above);
    return height;
}

// With its middle at a place along the shelf.
bool hangOnShelf(SO& shelf, SO& item, float middle)
{
    PlanogramChange change(item);
    const auto hooks = findSnapTarget(shelf, *item.getObject(), {}, {1, 1, 1});
    if (!hooks || !item.attachTo(shelf, *hooks->parentHook, *hooks->childHook))
        return false;
    layOnHook(item, Outlook(shelf).toRight() * middle, true);
    return change.settle(); // something tall may stand there on the shelf below
}

bool hangBehindOthers(SO& shelf, SO& item)
{
    const float width = item.getObject()->getBox().size().y;
    const Room room = freeRoomOn(shelf);
    return room.holds(width) && hangOnShelf(shelf, item, room.start + width / 2);
}

} // namespace

PlacementJob::PlacementJob(IQorinApplication& player, ProductBoxes products)
    : DBDialogue(player),
      products_(std::move(products)),
      planogram_(player.getView().getVisuParams().getObject())
{
    refuseSeparators();
    askForModels(&PlacementJob::askForAliases);
}

// The host would take a statement apart there. Such a product has no model.
void PlacementJob::refuseSeparators()
{
    for (ProductBox& product : products_) {
        if (!product.fromDatabase || product.texts.reference.find("@@") == Str::npos)
            continue;
        product.fromDatabase = false;
        player_.log("Prohibited product reference \"" + product.texts.reference + '"');
    }
}

// Nothing is asked when there is nothing that it could be about.
template <class IsWanted>
void PlacementJob::askAbout(std::string_view question, std::string_view column, IsWanted isWanted,
                            Reader read)
{
    Str conditions;
    for (const ProductBox& product : products_) {
        if (!product.fromDatabase || !isWanted(product.texts.reference))
            continue;
        if (!conditions.empty())
            conditions += " OR ";
        conditions.append(column).append(" = ").append(sqlQuote(product.texts.reference));
    }
    if (conditions.empty())
        beginPlacing();
    else
        ask(Str(question) + conditions, std::move(read));
}

void PlacementJob::askForModels(void (PlacementJob::*then)())
{
    askAbout(
        "SELECT REFERENCE + '=' + 'zlibrary/zProducts/' + BRAND + '/' + PRODUCTLINE + '/' + REFERENCE + "
        "'.qmo' AS FileName FROM PRODUCT WHERE ",
        "REFERENCE", [](const Str&) { return true; },
        [this, then](std::string_view answer) {
            modelFiles_ = readPairs(answer);
            (this->*then)();
        });
}

// Some lists have the code that is printed on a product in place of its reference.
void PlacementJob::askForAliases()
{
    askAbout(
        "SELECT EAN + '=' + PRODUCT_REFERENCE AS mapping FROM ALIAS WHERE ", "EAN",
        [this](const Str& reference) { return !modelFiles_.contains(reference); },
        [this](std::string_view answer) {
            const DBPairs references = readPairs(answer);
            for (ProductBox& product : products_)
                if (const auto found = references.find(product.texts.reference);
                    found != references.end() && !found->second.empty())
                    product.texts.reference = found->second;
            askForModels(&PlacementJob::beginPlacing);
        });
}

void PlacementJob::beginPlacing()
{
    goOn([this] {
        if (planogram_)
            takeShelves();
        placeSome();
    });
}

// The user sees them come. A model may have to be fetched from far away, so there is one in a tick at most.
void PlacementJob::placeSome()
{
    constexpr int MostInATick = 5;
    constexpr int Pause = 50; // milliseconds
    // Whoever has opened another project, or taken the products back, wants no more of them there.
    if (!planogram_ || planogram_->getUniverse() != player_.getUniverse() || *areTakenBack_)
        return;
    if (player_.getView().isDragging()) // what came now would go back with the drag
        return goOn([this] { placeSome(); }, Pause);
    beginOwnStep();
    QorUniverse& universe = *planogram_->getUniverse();
    bool hasModel = false;
    for (int i = 0; i < MostInATick && !hasModel && !products_.empty(); ++i) {
        QorObject* product = findModel();
        hasModel = product;
        if (!product)
            product = &makeProductObject(universe, products_.front());
        QorObject& column = makeProductColumn(*product, universe, player_.getPlanogram()->tools);
        if (!place(column)) {
            deleteLeftover(column, &universe);
            if (shelves_.empty())
                return finish();
            ++homeless_;
        }
        products_.pop_front();
    }
    if (products_.empty())
        finish();
    else
        goOn([this] { placeSome(); });
}

// Whoever takes back what he has done meanwhile keeps the products.
void PlacementJob::beginOwnStep()
{
    const auto latest = latestStep(player_).lock();
    if (hasBegun_ && (!latest || latest == step_.lock()))
        return;
    hasBegun_ = true;
    beginUndoStep(player_);
    step_ = latestStep(player_);
    tellWhenUndone(player_, [areTakenBack = areTakenBack_] { *areTakenBack = true; });
}

void PlacementJob::finish()
{
    dropEmptyStep(player_);
    const std::size_t left = products_.size() + homeless_;
    if (left > 0)
        tellPlanner(player_, intToText(static_cast<std::int64_t>(left)) +
                                 (left > 1 ? " products" : " product") + " not placed");
}

void PlacementJob::takeShelves()
{
    for (const SO* const bay : baysOf(*planogram_))
        for (SO* const shelf : shelvesOf(*bay))
            shelves_.emplace_back(shelf);
}

bool PlacementJob::place(QorObject& column)
{
    const float width = column.getBox().size().y;
    if (getMount(column) != Mount::OnShelf || !hasShelfFor(width))
        return false;
    SO* const item = planogram_->createSO(&column);
    if (!item)
        return false;
    // What is too tall for all of them stands in the shelf above. The planner sees it, and can move that.
    const bool hasPlace = placeUnder(column.getBox().size().z, *item) || placeUnder(0, *item);
    if (!hasPlace)
        item->releaseHookAssociations();
    return hasPlace;
}

bool PlacementJob::placeUnder(float height, SO& item)
{
    for (auto place = shelves_.begin(); place != shelves_.end();) {
        SO* const shelf = *place;
        const bool isOpen = shelf && shelf->getHookParent() && canTakeProduct(*shelf, *item.getObject());
        if (isOpen && heightOver(*shelf) < height)
            ++place; // lower products may still come there
        else if (isOpen && hangBehindOthers(*shelf, item))
            return true;
        else
            place = shelves_.erase(place);
    }
    return false;
}

// Whether a shelf would be wide enough, were it empty.
bool PlacementJob::hasShelfFor(float width) const
{
    return std::any_of(shelves_.begin(), shelves_.end(), [&](SO* shelf) {
        return shelf && shelf->getHookParent() && wholeRoomOn(*shelf).holds(width);
    });
}

QorObject* PlacementJob::findModel() const
{
    const ProductBox& product = products_.front();
    const auto file = product.fromDatabase ? modelFiles_.find(product.texts.reference) : modelFiles_.end();
    QorUniverse* const model = file != modelFiles_.end() ? getModelInside(player_, file->second) : nullptr;
    return model ? model->firstTopObject() : nullptr;
}

void startPlacement(IQorinApplication& player, ProductBoxes products)
{
    if (player.getPlanogram())
        player.getDatabase().dialogues.start(DBDialogues::Placement,
                                             std::make_unique<PlacementJob>(player, std::move(products)));
}

} // namespace qorin
