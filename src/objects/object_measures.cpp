// What is known of an object together with all that it holds: its counts and its box.
#include "objects/qor_object.h"
#include "scene/qor_light_source.h"

#include <algorithm>

namespace qorin {

namespace {

// Contents get an exact box while it costs no more than so many polygons. Each instance costs like ten of
// them.
constexpr double ExactBoxLimit = 10000, InstanceCost = 10;

// Boxes end here: sizes of instances in instances may multiply beyond all numbers, and nothing can be centred
// or sorted by a box that is infinite. One more instance can still be placed with a box of this size.
constexpr Range BoxCoordinates{-1e24f, 1e24f};

} // namespace

const QorObject::Measures& QorObject::getMeasures() const
{
    if (!measures_)
        for (const QorObject* object : collect([](const QorObject& held) { return !held.measures_; }))
            object->measures_ = object->measure();
    return *measures_;
}

QorObject::Measures QorObject::measure() const
{
    Measures sum;
    measureOwn(sum);
    for (const SO& instance : sos_)
        if (const QorObject* const shown = instance.getObject())
            sum.add(*shown->measures_);
    if (hasFlag(Hidden))
        sum.counts.polygons = sum.counts.triangles = sum.counts.quads = sum.counts.vertices = 0;
    if (!hasFlag(AlwaysHidden)) {
        sum.box = computeBox(true, !hasFlag(HiddenByName));
        if (sum.box.largestCoordinate() > BoxCoordinates.high)
            sum.box = {clampEach(sum.box.min, BoxCoordinates), clampEach(sum.box.max, BoxCoordinates)};
        else if (sum.weight < ExactBoxLimit)
            sum.box = exactBox();
    }
    return sum;
}

void QorObject::Measures::add(const Measures& held)
{
    weight += held.weight > 0 ? held.weight + InstanceCost : 0;
    counts.polygons += held.counts.polygons;
    counts.triangles += held.counts.triangles;
    counts.quads += held.counts.quads;
    counts.vertices += held.counts.vertices;
    counts.pointLights += held.counts.pointLights;
    counts.directionalLights += held.counts.directionalLights;
    counts.scripts |= held.counts.scripts;
    counts.tooltips |= held.counts.tooltips;
}

void QorObject::measureOwn(Measures& sum) const
{
    Counts& counts = sum.counts;
    if (shape_) {
        counts.polygons = static_cast<double>(shape_->getFaces().size());
        counts.triangles = static_cast<double>(shape_->countFaces(3));
        counts.quads = static_cast<double>(shape_->countFaces(4));
        counts.vertices = static_cast<double>(shape_->getVertices().size());
        sum.weight = std::max(counts.polygons, std::min(counts.vertices, 1.0));
    }
    if (lightSource_)
        ++(lightSource_->isDirectional() ? counts.directionalLights : counts.pointLights);
    for (const SO& instance : sos_) {
        const EventScripts& scripts = instance.getScripts();
        counts.scripts |= std::any_of(scripts.begin(), scripts.end(),
                                      [](const NodeLink& script) { return script.getItem(); });
        counts.tooltips |= !instance.getTooltip().empty();
    }
}

Box3 QorObject::exactBox() const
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
        if (place.object->shape_ && !place.object->hasFlag(HiddenByName))
            box.merge(place.object->shape_->getTransformedBox(place.placement));
        // What has no mesh at any depth is not gone into, so there are few places where there are few
        // polygons.
        for (const SO& instance : place.object->sos_)
            if (const QorObject* const shown = instance.getObject(); shown && shown->measures_->weight > 0)
                places.push_back({shown, instance.getMatrix() * place.placement});
    }
    return box;
}

Box3 QorObject::computeBox(bool withLights, bool withMesh) const
{
    Box3 box;
    for (const SO& instance : sos_)
        if (const QorObject* const shown = instance.getObject();
            shown && (withLights || !shown->lightSource_))
            box.merge(instance.getBox());
    if (shape_ && withMesh)
        box.merge(shape_->getBox());
    return box;
}

const SOTree& QorObject::getSOTree() const
{
    if (!soTree_)
        soTree_.emplace(*this);
    return *soTree_;
}

bool QorObject::hasLightSource() const { return getCounts().pointLights + getCounts().directionalLights > 0; }

} // namespace qorin
