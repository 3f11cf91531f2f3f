// The class "Plano": the product that is selected. Those with a model of their own can be read, counted and
// turned; only those that are drawn as boxes can become others.
#include "api/drag_commands.h"
#include "api/plano_values.h"
#include "api/viewed_items.h"
#include "core/angles.h"
#include "plano/selected_items.h"
#include "tools/tool_table.h"
#include "tools/view_input.h"

namespace qorin {

namespace {

Str addGenericProduct(Call& call)
{
    if (!viewedObject(call))
        return {};
    call.player.getView().getInput().setActivity(ToolId::PlanoSODragWorldYZ);
    const ProductBox product{.texts = {}, .size = {100, 100, 100}};
    startDrag(call, PlanoItemDAD(std::make_shared<ProductBox>(product)));
    return {};
}

auto getText(const char* word, std::string_view key)
{
    return function(word, [key](Call& call) {
        const QorObject* const product = selectedProduct(call.player);
        return product ? product->getUserDataValue(key) : Str();
    });
}

auto getSize(const char* word, int axis)
{
    return function(word, [axis](Call& call) {
        const QorObject* const product = selectedProduct(call.player);
        const float size = product ? product->getBox().size()[axis] : 0;
        if (product && isUnread(*product) && size == 0) {
            call.explain("The model of the product cannot be read");
            return Str();
        }
        return product ? as::planoLength.format(call, size / Millimetres) : Str();
    });
}

// Changes one thing about a product that can become another one.
template <class Change>
auto rebuild(const char* usage, Change change)
{
    return setter(usage, [change](Call& call, std::string_view text) {
        if (std::optional<ProductBox> product = readSelectedProduct(call.player)) {
            change(call, *product, text);
            explainUnless(rebuildSelectedProduct(call.player, *product), call);
        } else if (selectedProduct(call.player))
            call.explain("The product has a model of its own, which says how it is");
    });
}

auto setSize(const char* usage, int axis)
{
    return rebuild(usage, [axis](Call& call, ProductBox& product, std::string_view text) {
        product.size[axis] = lengthArgument(call, text) * Millimetres;
    });
}

Str getColor(Call& call)
{
    const QorObject* const product = selectedProduct(call.player);
    return product ? formatColor(getProductColor(*product)) : Str();
}

Str pickColor(Call& call)
{
    const std::optional<ProductBox> now = readSelectedProduct(call.player);
    const auto chosen = now ? call.player.askForColor(now->color) : std::nullopt;
    // The user may have selected another one meanwhile.
    if (std::optional<ProductBox> product = chosen ? readSelectedProduct(call.player) : std::nullopt) {
        product->color = *chosen;
        rebuildSelectedProduct(call.player, *product);
    }
    return {};
}

Str getCount(Call& call)
{
    const SO* const column = selectedProductColumn(call.player);
    const int count = column ? getNumber(*column->getObject(), "prodCount") : 0;
    return count > 0 ? intToText(count) : "-";
}

void setCount(Call& call, std::string_view text)
{
    if (selectedProductColumn(call.player))
        explainUnless(setSelectedProductCount(call.player, std::clamp(textToInt(text), 0, 100)), call);
}

Str getRemoteFileName(Call& call)
{
    const SO* const current = shownIn(call).getCurrentSO();
    const QorObject* const product =
        current && current->getObject() ? productInside(*current->getObject()) : nullptr;
    return product ? product->getUniverse()->getRemoteFileName() : Str();
}

auto rotate(const char* word, float angle)
{
    return function(word, [angle](Call& call) {
        if (selectedProductColumn(call.player))
            explainUnless(rotateSelectedColumn(call.player, angle), call);
        return Str();
    });
}

} // namespace

std::vector<CommandWord> planoProductWords()
{
    const auto isSelectedGeneric = [](Call& call) {
        const QorObject* const product = selectedProduct(call.player);
        return success(product && isGeneric(*product));
    };
    const std::vector<CommandWord> any = commandsFor<Planogram>({
        function("AddGenericProduct", addGenericProduct,
                 "Puts a new one in the user's hand, a white box of 10 cm."),
        function("GetProdRemoteFileName", getRemoteFileName),
    });
    const std::vector<CommandWord> ofSelected = commandsFor<Planogram>({
        function("GetGenericProduct", isSelectedGeneric,
                 "Whether the selected product is such a box. Only of these can the texts, sizes and colours "
                 "be changed."),
        function("GetProdColor", getColor),
        getText("GetProdReference", "reference"),
        getText("GetProdName", "name"),
        getSize("GetProdWidth", 1),
        getSize("GetProdHeight", 2),
        getSize("GetProdDepth", 0),
        function("GetProdCount", getCount,
                 "How many stand behind each other at most; - where there is room for."),
        getText("GetProdUnitsHKI", "units_hki"),
        getText("GetProdUnitsTRE", "units_tre"),
        getText("GetProdUnitsOUL", "units_oul"),
        getText("GetProdPrice", "price"),
        getText("GetProdEAN", "ean"),
        getText("GetProdLabel", "label"),
        rebuild("SetProdReference text",
                [](Call&, ProductBox& product, std::string_view text) { product.texts.reference = text; }),
        rebuild("SetProdName text",
                [](Call&, ProductBox& product, std::string_view text) { product.texts.name = text; }),
        setSize("SetProdWidth length", 1),
        setSize("SetProdHeight length", 2),
        setSize("SetProdDepth length", 0),
        setter(
            "SetProdCount integer", setCount,
            "How many may stand behind each other; 0 for as many as there is room for. Puts a new column on "
            "the nearest shelf."),
        function("PickProdColor", pickColor),
        rotate("RotateProductLeft", Pi / 2),
        rotate("RotateProductRight", -Pi / 2),
    });
    return joined(any, idleAtTimes(ofSelected, [](Call& call) -> std::string_view {
                      return selectedProduct(call.player) ? "" : "No product is selected";
                  }));
}

} // namespace qorin
