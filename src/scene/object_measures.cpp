#include "scene/object_measures.h"

#include "scene/qor_light_source.h"
#include "scene/qor_object.h"
#include "scene/scene_reading.h"

#include <algorithm>

namespace qorin {

namespace {

// Contents get an exact box while it costs no more than so many polygons.
constexpr double ExactBoxLimit = 10000;

// Boxes end here: sizes of instances in instances may multiply beyond all numbers, and nothing can be centred
// or sorted by a box that is infinite. One more instance can still be placed with a box of this size.
constexpr Range BoxCoordinates{-1e24f, 1e24f};

bool hasLights(const ObjectMeasures::Counts& counts)
{
    return counts.pointLights + counts.directionalLights > 0;
}

} // namespace

void ObjectMeasures::Counts::add(const Counts& other)
{
    polygons += other.polygons;
    triangles += other.triangles;
    quads += other.quads;
    vertices += other.vertices;
    pointLights += other.pointLights;
    directionalLights += other.directionalLights;
    scripts |= other.scripts;
    tooltips |= other.tooltips;
}

void ObjectMeasures::add(const ObjectMeasures& other)
{
    counts.add(other.counts);
    weight += other.weight;
    box.merge(other.box);
    boxWithoutLights.merge(other.boxWithoutLights);
}

void QorObject::measureWithContents() const
{
    SceneReading::assertNone();
    // What is held comes before its holder. It waits here and not on the call stack, since scenes nest as
    // deep as their files say.
    std::vector<const QorObject*> waiting{this};
    while (!waiting.empty()) {
        const QorObject& object = *waiting.back();
        const std::size_t count = waiting.size();
        if (!object.isMeasured_) {
            object.placed_.update();
            object.placed_.visitObjectsToMeasure([&](const QorObject& shown) {
                if (!shown.isMeasured_ && waiting.back() != &shown)
                    waiting.push_back(&shown);
            });
        }
        if (waiting.size() > count)
            continue;
        if (!object.isMeasured_)
            object.measure();
        waiting.pop_back();
    }
}

void QorObject::measure() const
{
    measures_ = placed_.measure();
    const bool holdsLights = hasLights(measures_.counts);
    measureOwn(measures_);
    if (hasFlag(Hidden)) {
        ObjectMeasures::Counts& counts = measures_.counts;
        counts.polygons = counts.triangles = counts.quads = counts.vertices = 0;
    }
    boxWithLights_ = measureBox(measures_.box, true);
    box_ = holdsLights ? measureBox(measures_.boxWithoutLights, false) : boxWithLights_;
    isMeasured_ = true;
}

void QorObject::measureOwn(ObjectMeasures& sum) const
{
    ObjectMeasures::Counts& counts = sum.counts;
    if (shape_) {
        const auto polygons = static_cast<double>(shape_->getFaces().size());
        const auto vertices = static_cast<double>(shape_->getVertices().size());
        counts.polygons += polygons;
        counts.triangles += static_cast<double>(shape_->countFaces(3));
        counts.quads += static_cast<double>(shape_->countFaces(4));
        counts.vertices += vertices;
        sum.weight += std::max(polygons, std::min(vertices, 1.0));
    }
    if (lightSource_)
        ++(lightSource_->isDirectional() ? counts.directionalLights : counts.pointLights);
}

Box3 QorObject::measureBox(const Box3& ofInstances, bool withLights) const
{
    if (hasFlag(AlwaysHidden))
        return {};
    Box3 box = ofInstances;
    if (shape_)
        box.merge(shape_->getBox());
    if (box.largestCoordinate() > BoxCoordinates.high)
        return {clampEach(box.min, BoxCoordinates), clampEach(box.max, BoxCoordinates)};
    return measures_.weight < ExactBoxLimit ? exactBox(withLights) : box;
}

Box3 QorObject::exactBox(bool withLights) const
{
    struct Place {
        const QorObject* object;
        Mat4 placement;
    };
    Box3 box;
    std::vector<Place> places{{this, {}}};
    while (!places.empty()) {
        const Place place = places.back();
        places.pop_back();
        if (place.object->shape_)
            box.merge(place.object->shape_->getTransformedBox(place.placement));
        // What has no mesh at any depth is not gone into, so there are few places where there are few
        // polygons.
        for (const PlacedInstance& placed : place.object->placed_.getAll())
            if (placed.object && placed.object->measures_.weight > 0 &&
                (withLights || !placed.object->lightSource_))
                places.push_back({placed.object, placed.matrix * place.placement});
    }
    return box;
}

Box3 QorObject::computeBox(bool withLights) const
{
    Box3 box = withLights ? getMeasures().box : getMeasures().boxWithoutLights;
    if (shape_)
        box.merge(shape_->getBox());
    return box;
}

bool QorObject::hasLightSource() const { return hasLights(getCounts()); }

} // namespace qorin
