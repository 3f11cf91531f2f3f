#include "plano/selected_items.h"

#include "core/numbers.h"
#include "plano/measure_bay.h"
#include "plano/plano_materials.h"
#include "plano/planogram.h"
#include "plano/planogram_change.h"
#include "plano/schematic_view.h"
#include "plano/shelf_geometry.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/own_scene.h"
#include "workspace/undo.h"
#include "workspace/visu_params_x.h"

#include <algorithm>

namespace qorin {

namespace {

// None in another model that the view shows by itself.
SO* currentItem(IQorinApplication& player)
{
    IQorinView& view = player.getView();
    return showsOwnScene(view) ? view.getVisuParams().getCurrentSO() : nullptr;
}

SO* selected(IQorinApplication& player, bool (*isWanted)(const QorObject&))
{
    SO* const current = currentItem(player);
    return current && current->getObject() && isWanted(*current->getObject()) ? current : nullptr;
}

// Others may show a column of another model, too, and its file would not know of the change.
SO* columnToChange(IQorinApplication& player)
{
    SO* const item = selectedProductColumn(player);
    return item && isOwn(player, *item->getObject()) ? item : nullptr;
}

std::vector<SO*> selectedColumns(IQorinApplication& player)
{
    if (!showsOwnScene(player.getView()))
        return {};
    std::vector<SO*> columns = player.getView().getVisuParams().getChosenSOs();
    std::erase_if(columns, [&](const SO* item) {
        const QorObject* const column = item->getObject();
        return !column || !isOwn(player, *column) || getMount(*column) == Mount::None;
    });
    return columns;
}

// Its own, when others show it too or it belongs to another model.
QorObject& takeForChange(QorObject& column, QorObject& product)
{
    QorUniverse& universe = *column.getUniverse();
    if (product.getUniverse() == &universe && product.countHolders() <= 1)
        return product;
    QorObject& own = makeProductObject(universe, {});
    for (SO& instance : column.getSOs())
        if (instance.getObject() == &product)
            instance.setObject(&own);
    return own;
}

void resizeParts(QorObject& product, const Vect3& size)
{
    for (SO& part : product.getSOs()) {
        if (!part.getObject())
            continue;
        const Vect3 extent = part.getObject()->getBox().size();
        Vect3 scales = part.getScales();
        for (int axis = 0; axis < 3; ++axis)
            if (extent[axis] > 0)
                scales[axis] = size[axis] / extent[axis];
        part.setScales(scales);
    }
}

// Changes what a column shows. Wherever that stands, it has to find room again; otherwise all is as it was.
template <class Change>
bool reshape(IQorinApplication& player, QorObject& column, Change change)
{
    PlanogramChange room(column.getSOsShowingThis());
    change(column);
    updatePlanogram(player, PlanogramUpdate::Anew);
    const bool hasRoom = room.settle();
    if (!hasRoom)
        updatePlanogram(player, PlanogramUpdate::Anew);
    return hasRoom;
}

template <class Change>
bool changeSelectedColumn(IQorinApplication& player, Change change)
{
    const SO* const item = columnToChange(player);
    if (!item)
        return false;
    QorObject& column = *item->getObject();
    return tryWithUndo(
        player, [&] { return reshape(player, column, change); },
        [&column, before = column.getUserData()] { return column.getUserData() != before; });
}

} // namespace

SO* selectedProductColumn(IQorinApplication& player) { return selected(player, isColumn); }
SO* selectedShelf(IQorinApplication& player) { return selected(player, isShelf); }
SO* selectedBay(IQorinApplication& player) { return selected(player, isBay); }

QorObject* selectedProduct(IQorinApplication& player)
{
    const SO* const column = selectedProductColumn(player);
    const SO* const first = column ? column->getObject()->getSOs().getFirst() : nullptr;
    return first ? first->getObject() : nullptr;
}

bool isGeneric(const QorObject& product)
{
    return !product.getUserDataValue("parashape").empty() && !isUnread(product);
}

std::optional<ProductBox> readSelectedProduct(IQorinApplication& player)
{
    const QorObject* const product = selectedProduct(player);
    if (!product || !isGeneric(*product))
        return std::nullopt;
    const auto text = [&](std::string_view key) { return product->getUserDataValue(key); };
    return ProductBox{{text("reference"), text("brand"), text("brandline"), text("name")},
                      product->getBox().size(),
                      getProductColor(*product)};
}

bool rebuildSelectedProduct(IQorinApplication& player, const ProductBox& wanted)
{
    QorObject* const old = columnToChange(player) ? selectedProduct(player) : nullptr;
    if (!old)
        return false;
    constexpr Range Sizes{10, 1000};
    const Vect3 wantedSize = clampEach(wanted.size, Sizes);
    if (const auto now = readSelectedProduct(player); now && now->texts == wanted.texts &&
                                                      now->color == wanted.color &&
                                                      vectorsNear(now->size, wantedSize, 0.001f))
        return true;
    const auto rebuild = [&](QorObject& column) {
        const Str type = old->getUserDataValue("type");
        removeSchematicViews(*old);
        QorObject& product = takeForChange(column, *old);
        resizeParts(product, wantedSize);
        product.setUserData(makeProductProperties(type, wanted.texts, wanted.color));
    };
    QorObject& column = *selectedProductColumn(player)->getObject();
    return tryWithUndo(
        player, [&] { return reshape(player, column, rebuild); }, [] { return true; });
}

bool rotateSelectedColumn(IQorinApplication& player, float angle)
{
    return changeSelectedColumn(player, [angle](QorObject& column) { rollBy(column, angle); });
}

bool setSelectedProductCount(IQorinApplication& player, int count)
{
    const auto setCount = [count](QorObject& column) {
        column.setUserDataValue("prodCount", intToText(count));
    };
    SO* const item = selectedProductColumn(player);
    if (!item || !takeAdded(player, *item))
        return changeSelectedColumn(player, setCount);
    if (reshape(player, *item->getObject(), setCount))
        return true;
    removeAdded(player, *item);
    return false;
}

std::set<Mount> selectedMounts(IQorinApplication& player)
{
    std::set<Mount> mounts;
    for (const SO* const column : selectedColumns(player))
        mounts.insert(getMount(*column->getObject()));
    return mounts;
}

void mountSelectedColumns(IQorinApplication& player, Mount mount)
{
    tryWithUndo(player, [&] { return setProductColumnMount(selectedColumns(player), mount); });
}

bool canFitBayWidth(IQorinApplication& player)
{
    const SO* const current = currentItem(player);
    const QorObject* const item =
        current && current->getObject() ? productInside(*current->getObject(), Tools::Included) : nullptr;
    return item && isStretchItem(*item);
}

void fitBayWidth(IQorinApplication& player)
{
    if (SO* const current = currentItem(player))
        tryWithUndo(player, [&] { return fitToBayWidth(*current); });
}

void useForNewBays(IQorinApplication& player)
{
    const SO* const bay = selectedBay(player);
    if (Planogram* const planogram = player.getPlanogram(); planogram && bay)
        prefsFromBay(*bay, planogram->prefs);
}

bool changeSelectedShelf(IQorinApplication& player, const ShelfChange& change)
{
    SO* const shelf = selectedShelf(player);
    return shelf && tryWithUndo(
                        player, [&] { return rebuildShelf(*shelf, change); },
                        [shelf, before = shelf->getObject()] { return shelf->getObject() != before; });
}

bool isSelectedShelfTransparent(IQorinApplication& player)
{
    constexpr float BarelyVisible = 0.009999f;
    const SO* const shelf = selectedShelf(player);
    return shelf && shelf->getMaterial() && shelf->getMaterial()->values().transparency > BarelyVisible;
}

std::optional<Vect3> selectedShelfColor(IQorinApplication& player)
{
    const SO* const shelf = selectedShelf(player);
    const QorColor* const color =
        shelf && shelf->getMaterial() ? shelf->getMaterial()->getColor(QorMaterial::Diffuse) : nullptr;
    return color ? std::optional(color->getRGB()) : std::nullopt;
}

void setSelectedShelfMaterial(IQorinApplication& player, const Vect3& color, bool isTransparent)
{
    SO* const shelf = selectedShelf(player);
    const std::optional<Vect3> now = selectedShelfColor(player);
    const bool isSame = now && Color24::fromFloats(*now) == Color24::fromFloats(color) &&
                        isSelectedShelfTransparent(player) == isTransparent;
    if (shelf && !isSame)
        changeWithUndo(player, [&] {
            shelf->setMaterial(&makePlanoMaterial(*player.getUniverse(), color, isTransparent));
        });
}

} // namespace qorin
