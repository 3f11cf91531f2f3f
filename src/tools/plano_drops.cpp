#include "tools/plano_drops.h"

#include "core/numbers.h"
#include "core/sql_text.h"
#include "plano/host_database.h"
#include "plano/mounting.h"
#include "plano/planogram.h"
#include "plano/planogram_change.h"
#include "plano/schematic_view.h"
#include "plano/selected_items.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_universe.h"
#include "tools/snap_current_so.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/own_scene.h"
#include "workspace/player_settings.h"
#include "workspace/undo.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

QorObject& makeElement(const PlanoItemDAD& item, QorUniverse& universe, const ToolCatalogue& tools)
{
    QorObject& product = item.box ? makeProductObject(universe, *item.box) : *item.model;
    QorObject& element = makeProductColumn(product, universe, tools);
    if (inputDevices().isKeyDown(key::Shift))
        setProductColumnMount(element, Mount::OnPegs);
    return element;
}

// The backs of two bays leave a slit between them, which the pointer may be in.
std::optional<Pick> pickBesideSlit(IQorinView& view, PixelPoint point)
{
    constexpr int Farthest = 32;
    std::optional<Pick> pick = pickUnder(view, point);
    for (int way = 1; !pick && way <= Farthest; way *= 2) {
        pick = pickUnder(view, {point.x - way, point.y});
        if (!pick)
            pick = pickUnder(view, {point.x + way, point.y});
    }
    return pick;
}

// The instance's own material, or the first one inside.
QorMaterial* findMaterial(const SO& instance)
{
    QorMaterial* material = instance.getMaterial();
    if (!material && instance.getObject())
        for (const SO& part : instance.getObject()->getSOs())
            if ((material = findMaterial(part)))
                break;
    return material;
}

// Tells the host's database of a colour, now or later.
auto tellerOf(IQorinApplication& player, const QorObject& product)
{
    return [&player, reference = product.getUserDataValue("reference"),
            table = kindOf(product) == ElementKind::Tool ? "PROP" : "PRODUCT"](Color24 color) {
        if (reference.empty())
            return;
        queueDBCommand(player, Str("UPDATE ") + table +
                                   " SET SIDE_COLOR_TOP = " + intToText(color.toColorRef()) +
                                   " WHERE REFERENCE = " + sqlQuote(reference));
        queueGenCommand(player, "BuildProduct", reference);
    };
}

} // namespace

bool dropPlanoItem(IQorinView& view, const PlanoItemDAD& payload, PixelPoint point, DropMode mode)
{
    IQorinApplication& player = view.getApplication();
    VisuParamsX& camera = view.getVisuParams();
    QorObject* const shown = camera.getObject();
    const Planogram* const planogram = player.getPlanogram();
    const std::optional<Pick> pick = planogram ? pickBesideSlit(view, point) : std::nullopt;
    if (!pick || shown->getShape() || (payload.model && !shown->canShow(*payload.model)))
        return false;
    const Vect3 place = toScene(camera, *pick);

    // Shows where such an element fits, and keeps the model, which would go with the last instance of it.
    QorUniverse aside;
    QorObject& sample = makeElement(payload, aside, planogram->tools);
    aside.objects.add({}).createSO(&sample);
    if (mode == DropMode::Check)
        return findNearestShelf(*shown, sample, place).has_value();

    const NodeWatch<SO> previous(camera.getCurrentSO());
    SO& item = *shown->createSO(&makeElement(payload, *shown->getUniverse(), planogram->tools));
    PlanogramChange change(item);
    change.add(item);
    if (hookAt(item, place)) {
        camera.setCurrentSO(&item, VisuParamsX::ClearSelection);
        if (player.getSettings().snapDragDrop)
            snapCurrentSO(view);
        if (change.settle())
            return true;
    }
    change.takeBack();
    camera.setCurrentSO(previous);
    return false;
}

bool dropPlanoColor(IQorinView& view, Color24 color, PixelPoint point, DropMode mode)
{
    const std::optional<Pick> pick = pickUnder(view, point);
    SO* const instance = pick ? pick->instance : nullptr;
    QorObject* const product =
        instance && instance->getObject() ? productInside(*instance->getObject(), Tools::Included) : nullptr;
    if (!product)
        return false;
    const QorMaterial* const material = findMaterial(*instance);
    QorColor* const paint = material ? material->getColor(QorMaterial::Diffuse) : nullptr;
    const bool isBox = isGeneric(*product);
    if (!isBox && !paint)
        return false;
    // The host makes the model of a product anew that its database knows. Nobody keeps any other.
    IQorinApplication& player = view.getApplication();
    const bool isRebuilt = !isBox && paint->getUniverse() == product->getUniverse() &&
                           !product->getUserDataValue("reference").empty();
    if (!isRebuilt && !isOwn(player, isBox ? static_cast<const Refresher&>(*product) : *paint))
        return false;
    if (mode == DropMode::Check)
        return true;

    const auto tell = tellerOf(player, *product);
    tell(color);
    const Color24 before = isBox ? getProductColor(*product) : Color24::fromFloats(paint->getRGB());
    if (color == before) // nobody would see what an undo takes back
        return true;
    tellWhenUndone(player, [tell, before] { tell(before); });
    if (!isBox) {
        paint->setRGB(color.toFloats());
        instance->touch(); // the planogram does not hear of changes inside a model
        return true;
    }
    // The program draws it anew.
    product->setUserDataValue("color", intToText(color.toColorRef()));
    removeSchematicViews(*product);
    updatePlanogram(player, PlanogramUpdate::WhenChanged);
    return true;
}

} // namespace qorin
