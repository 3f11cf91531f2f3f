#include "plano/product_boxes.h"

#include "scene/mesh/mesh_shapes.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

QorObject& findUnitBox(QorUniverse& universe)
{
    constexpr std::string_view Name = "basebox";
    if (QorObject* const box = universe.objects.findName(Name))
        return *box;
    QorObject& box = buildBoxObject(universe, {1, 1, 1}, Name);
    box.setName(Name);
    return box;
}

} // namespace

QorObject& makeProductObject(QorUniverse& universe, const ProductBox& product)
{
    QorObject& box = findUnitBox(universe);
    QorObject& object = universe.objects.add(universe.objects.makeUniqueName("prod"));
    object.createSO(&box)->setScales(product.size);
    object.setUserData(
        makeProductProperties(entryOf(ElementKind::Product).type, product.texts, product.color));
    return object;
}

} // namespace qorin
