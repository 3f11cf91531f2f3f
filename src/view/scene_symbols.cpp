#include "view/scene_symbols.h"

#include "scene/mesh/revolved_shape.h"
#include "scene/preparation.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/rotation.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

QorObject& addTurned(QorUniverse& universe, const PointList& profile, float unit)
{
    Revolution solid{profile, 36, TwoPi, Pi / 4};
    for (Vect2& point : solid.profile)
        point *= unit;
    QorObject& object = universe.objects.add("Part");
    object.setShape(buildRevolvedShape(universe, solid));
    return object;
}

QorMaterial& addPaint(QorUniverse& universe, const Vect3& rgb)
{
    QorColor& color = universe.colors.add("Color");
    color.setRGB(rgb);
    QorMaterial& material = universe.materials.add("Paint");
    material.setColor(QorMaterial::Diffuse, &color);
    material.setRoughness(0.2f);
    material.setAmbient(0);
    material.setSpecular(0.6f);
    material.setDiffuse(0.8f);
    material.setEmissive(0.3f); // seen in the dark, too
    return material;
}

constexpr Vect3 Red{1, 0.333f, 0.333f}, Green{0.333f, 1, 0.333f}, Blue{0.333f, 0.333f, 1};

// How large symbols are, as parts of what they belong to.
constexpr float HookSize = 0.1f, JoinedHookSize = 0.5f, HotSpotSize = 0.012f, HotSegmentSize = 0.006f;

Mat4 scaled(float size, const Mat4& place) { return {place.linear * size, place.origin}; }

// From the start to the end along z, and so thick.
Mat4 placeAlong(const HotSegment& segment, float thickness)
{
    const Vect3 way = segment.getEnd() - segment.getStart(), across = perpendicularVector(way);
    return {{across * thickness, normalised(cross(way, across)) * thickness, way}, segment.getStart()};
}

} // namespace

SceneSymbols::SceneSymbols()
{
    // In hundredths of the arrow's shaft.
    constexpr float Head = 6.25f, Unit = 1 / (100 + Head);
    QorObject& arrow = addTurned(universe_, {{0, 0}, {1, 0}, {1, 100}, {2.5f, 100}, {0, 100 + Head}}, Unit);
    QorObject& feathers =
        addTurned(universe_, {{0, -25}, {2.5f, -31.25f}, {3, -31.25f}, {1, -23.75f}, {1, 0}}, Unit);
    QorObject& bar = addTurned(universe_, {{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 1);
    QorObject& ball = universe_.objects.add("Part");
    ball.setShape(buildSphereShape(universe_, 1, 22, Pi / 2));

    const auto addSymbol = [this] { return &universe_.objects.add("Symbol"); };
    axes_ = addSymbol();
    childHook_ = addSymbol();
    hotSpot_ = addSymbol();
    hotSegment_ = addSymbol();
    QorMaterial* const paints[] = {&addPaint(universe_, Red), &addPaint(universe_, Green),
                                   &addPaint(universe_, Blue)};
    for (QorObject* const symbol : {axes_, childHook_}) {
        for (int axis = 0; axis < 3; ++axis) {
            Mat4 turn;
            for (int row = 0; row < 3; ++row)
                turn.linear[row] = Mat3()[(row + axis + 1) % 3];
            symbol->createSOWithFrame(turn, &arrow)->setMaterial(paints[axis]);
        }
    }
    childHook_->createSO(&feathers)->setMaterial(paints[2]);
    hotSpot_->createSO(&ball)->setMaterial(paints[0]);
    hotSegment_->createSO(&bar)->setMaterial(paints[0]);
    finishUniverseLoad(universe_);
}

std::vector<PlacedSymbol> SceneSymbols::place(const VisuParamsX& view, const ShownSymbols& shown) const
{
    std::vector<PlacedSymbol> symbols;
    const QorObject* const object = view.getObject();
    if (!object)
        return symbols;
    const Box3 box = object->computeBox(false);
    const float extent = box.largestExtent();
    if (shown.axes)
        placeAxes(view, box, symbols);

    const auto addAll = [&](const auto& points, const auto& current, const QorObject* symbol, auto place) {
        for (const auto& point : points)
            symbols.push_back({symbol, place(point), &point == current.get()});
    };
    const auto placeHook = [&](const HookReference& hook) {
        return scaled(HookSize * extent, hook.frameMatrix());
    };
    if (shown.parentHooks)
        addAll(object->getParentHooks(), view.currentParentHook, axes_, placeHook);
    if (shown.childHooks)
        addAll(object->getChildHooks(), view.currentChildHook, childHook_, placeHook);
    if (shown.hotSegments)
        addAll(object->getHotSegments(), view.currentHotSegment, hotSegment_,
               [&](const HotSegment& segment) { return placeAlong(segment, HotSegmentSize * extent); });
    if (shown.hotSpots)
        addAll(object->getHotSpots(), view.currentHotSpot, hotSpot_, [&](const HotSpot& spot) {
            return scaled(HotSpotSize * extent, {{}, spot.getPosition()});
        });
    return symbols;
}

// Of the scene or of the current instance; or the two hooks that join that to another one.
void SceneSymbols::placeAxes(const VisuParamsX& view, const Box3& box,
                             std::vector<PlacedSymbol>& symbols) const
{
    const SO* const current = view.getCurrentSO();
    if (!current) {
        symbols.push_back({axes_, scaled(ShownSymbols::AxesSize * box.largestCoordinate(), {})});
        return;
    }
    const Box3 shown = current->getObject() ? current->getObject()->getBoxWithLights() : Box3();
    if (const HooksAssociation* const hooks = current->getAssociation()) {
        const float size = JoinedHookSize * shown.largestExtent();
        symbols.push_back(
            {childHook_, scaled(size, hooks->childHook->frameMatrix()) * current->getMatrix(), true});
        symbols.push_back(
            {axes_, scaled(size, hooks->parentHook->frameMatrix()) * hooks->parent->getMatrix()});
    } else {
        symbols.push_back(
            {axes_, scaled(ShownSymbols::AxesSize * shown.largestCoordinate(), current->getMatrix()), true});
    }
}

} // namespace qorin
