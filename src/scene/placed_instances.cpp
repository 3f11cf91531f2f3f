#include "scene/placed_instances.h"

#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/scene_reading.h"

#include <algorithm>
#include <utility>

namespace qorin {

namespace {

// What is turned by less looks the same.
constexpr float Unturned = 1e-6f;

// What an instance adds to the cost of an exact box, in polygons.
constexpr double InstanceCost = 10;

bool isToBeDrawn(const SO& instance)
{
    return instance.getObject() && !(instance.isSkippedWhenHooked() && instance.latestUser());
}

PlacedInstance describe(SO& instance)
{
    PlacedInstance placed;
    placed.matrix = instance.getMatrix();
    placed.object = instance.getObject();
    placed.isOnlyMoved = matricesNear(placed.matrix.linear, Mat3(), Unturned);
    placed.isSelected = instance.isSelected();
    placed.isStuckOn = placed.object && placed.object->isStuckOn();
    const EventScripts& scripts = instance.getScripts();
    placed.hasScripts =
        std::any_of(scripts.begin(), scripts.end(), [](const NodeLink& script) { return script.getItem(); });
    placed.hasTooltip = !instance.getTooltip().empty();
    placed.instance = &instance;
    if (const MaterialInfo* const info = instance.getMaterialInfo()) {
        placed.material = info->material;
        placed.hasGlobalTextures = info->globalReference;
        placed.textureMatrix = info->getMatrix();
    }
    return placed;
}

} // namespace

void PlacedInstances::noteChange(SO& instance)
{
    if (!isComplete_ || instance.isChangeNoted_)
        return;
    try {
        changed_.push_back(&instance);
        instance.isChangeNoted_ = true;
    } catch (const std::bad_alloc&) {
        isComplete_ = false; // all are placed anew
    }
}

void PlacedInstances::noteNewOrder()
{
    isComplete_ = false;
    changed_.clear();
}

void PlacedInstances::update()
{
    if (isComplete_ && changed_.empty())
        return;
    SceneReading::assertNone();
    // Should memory run out half way, all are placed anew the next time.
    const bool wasComplete = std::exchange(isComplete_, false);
    const std::vector<SO*> changed = std::exchange(changed_, {});
    isComplete_ = wasComplete && std::all_of(changed.begin(), changed.end(),
                                             [this](SO* instance) { return place(*instance); });
    if (!isComplete_)
        placeAll();
}

bool PlacedInstances::place(SO& instance)
{
    instance.isChangeNoted_ = false;
    const bool isDrawn = isToBeDrawn(instance);
    if (instance.place_ == SO::NoPlace)
        placeNew(instance, isDrawn);
    else if (isDrawn == (instance.place_ < drawn_))
        putAt(instance.place_, describe(instance));
    else
        return false;
    return true;
}

void PlacedInstances::placeNew(SO& instance, bool isDrawn)
{
    const PlacedInstance placed = describe(instance);
    placed_.push_back(placed);
    // Only the order of those to draw matters, so one of the others makes room for the last of them.
    putAt(placed_.size() - 1, isDrawn ? placed_[drawn_] : placed);
    if (isDrawn)
        putAt(drawn_++, placed);
}

void PlacedInstances::placeAll()
{
    placed_.clear();
    std::vector<PlacedInstance> others;
    for (SO& instance : instances_) {
        instance.isChangeNoted_ = false;
        (isToBeDrawn(instance) ? placed_ : others).push_back(describe(instance));
    }
    drawn_ = placed_.size();
    placed_.insert(placed_.end(), others.begin(), others.end());
    for (std::size_t place = 0; place < placed_.size(); ++place)
        placed_[place].instance->place_ = place;
    groups_.assign((placed_.size() + GroupSize - 1) / GroupSize, {});
    isComplete_ = true;
}

void PlacedInstances::putAt(std::size_t place, const PlacedInstance& placed)
{
    placed_[place] = placed;
    placed.instance->place_ = place;
    const std::size_t group = place / GroupSize;
    if (group == groups_.size())
        groups_.emplace_back();
    groups_[group].isOutdated = true;
}

ObjectMeasures PlacedInstances::measure()
{
    ObjectMeasures all;
    for (std::size_t i = 0; i < groups_.size(); ++i) {
        if (groups_[i].isOutdated)
            groups_[i] = measureGroup(i);
        all.add(groups_[i].measures);
    }
    return all;
}

PlacedInstances::Group PlacedInstances::measureGroup(std::size_t group) const
{
    Group measured;
    measured.isOutdated = false;
    ObjectMeasures& sum = measured.measures;
    for (const PlacedInstance& placed : getGroup(group)) {
        sum.counts.scripts |= placed.hasScripts;
        sum.counts.tooltips |= placed.hasTooltip;
        if (!placed.object)
            continue;
        const ObjectMeasures& shown = placed.object->getMeasures();
        sum.counts.add(shown.counts);
        sum.weight += shown.weight > 0 ? shown.weight + InstanceCost : 0;
        sum.box.merge(placed.object->getBoxWithLights().transformed(placed.matrix));
        if (!placed.object->getLightSource())
            sum.boxWithoutLights.merge(placed.object->getBox().transformed(placed.matrix));
        for (const ParentHookReference& hook : placed.object->getParentHooks()) {
            measured.hooks.box.extend(hook.getPosition() * placed.matrix);
            measured.hooks.leastParameter = std::min(measured.hooks.leastParameter, hook.getParameter());
        }
    }
    return measured;
}

} // namespace qorin
