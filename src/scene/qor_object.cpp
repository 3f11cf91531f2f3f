#include "scene/qor_object.h"

#include "scene/element_kinds.h"
#include "scene/item_names.h"
#include "scene/qor_light_source.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace qorin {

QorObject::QorObject() = default;

QorObject::~QorObject()
{
    // Instances and hooks let go of each other before the members that they would tell of it have gone.
    releaseReferences();
    sos_.clear();
    clearHooks();
}

QorObject& QorObject::operator=(const QorObject& source)
{
    if (&source == this)
        return *this;
    shape_ = source.shape_;
    lightSource_ = source.lightSource_;
    flags_ = source.flags_;
    userData_ = source.userData_;
    properties_ = source.properties_;
    element_ = source.element_;
    clearHooks();
    for (const ParentHookReference& hook : source.parentHooks_)
        newParentHook(&hook);
    for (const ChildHookReference& hook : source.childHooks_)
        newChildHook(&hook);
    for (const HotSpot& spot : source.hotSpots_)
        newHotSpot(&spot);
    for (const HotSegment& segment : source.hotSegments_)
        newHotSegment(&segment);
    releaseAllSOs();
    duplicateSOsOf(source);
    return *this;
}

void QorObject::duplicateSOsOf(const QorObject& source)
{
    std::unordered_map<const SO*, SO*> copies;
    for (const SO& model : source.sos_)
        if (SO* const copy = duplicateSO(model))
            copies[&model] = copy;
    for (const SO* const model : source.getSOsFromHighest()) {
        const HooksAssociation* const hooks = model->getAssociation();
        const auto copy = copies.find(model);
        const auto parent = hooks ? copies.find(hooks->parent) : copies.end();
        if (copy != copies.end() && parent != copies.end())
            copy->second->attachAsStored(*parent->second, *hooks->parentHook.get(), *hooks->childHook.get());
    }
}

QorObject& QorObject::duplicateDeep() const
{
    UniList<QorObject>& objects = getUniverse()->objects;
    const std::vector<QorObject*> contents = withContents();
    std::unordered_map<const SceneItem*, QorObject*> copies;
    for (const QorObject* object : contents)
        copies[object] = &objects.add(objects.makeUniqueName(object->getName()), object);
    for (const QorObject* object : contents) {
        QorObject& copy = *copies[object];
        copy.visitReferences([&](NodeLink& link) {
            if (const auto shown = copies.find(link.getItem()); shown != copies.end())
                link.relink(shown->second);
        });
        copy.referencesReplaced();
        copy.touch();
    }
    return *copies[this];
}

void QorObject::visitReferences(const LinkVisitor& visit)
{
    visit(shape_);
    visit(lightSource_);
    for (SO& instance : sos_)
        instance.visitReferences(visit);
}

void QorObject::releaseReferences()
{
    UniNode::releaseReferences();
    for (SO& instance : sos_)
        instance.forgetAssociation();
}

void QorObject::referencesReplaced()
{
    for (SO& instance : sos_)
        instance.takeHooksOfObjects();
}

UniListBase& QorObject::listIn(QorUniverse& universe) const { return universe.objects; }

template <class Visit>
void QorObject::visitItems(Visit visit)
{
    const auto visitAll = [&](const auto& items) {
        for (const Node& item : items)
            visit(item);
    };
    visitAll(sos_);
    visitAll(parentHooks_);
    visitAll(childHooks_);
    visitAll(hotSpots_);
    visitAll(hotSegments_);
}

void QorObject::joined(QorUniverse& universe)
{
    number_ = universe.nextObjectNumber();
    visitItems([&](const Node& item) { universe.itemNames.add(item.getName(), *this); });
    for (SO& instance : sos_) {
        instance.holderJoined();
        universe.changes.note(instance);
    }
    awaitsFrame_.takeOut();
    change_.takeOut();
    outdateMeasures();
}

void QorObject::left(QorUniverse& universe)
{
    visitItems([&](const Node& item) { universe.itemNames.remove(item.getName(), *this); });
    for (SO& instance : sos_)
        universe.changes.noteGone(instance);
}

void QorObject::renameItem(Node& item, std::string_view name)
{
    QorUniverse* const universe = getUniverse();
    if (universe)
        universe->itemNames.remove(item.getName(), *this);
    item.setName(name);
    if (universe)
        universe->itemNames.add(item.getName(), *this);
}

SO* QorObject::createSO(QorObject* object)
{
    SO& instance = sos_.addTail(std::make_unique<SO>(*this));
    instanceChanged(instance);
    if (instance.setObject(object) != SO::ObjectSet) {
        sos_.remove(instance);
        return nullptr;
    }
    touch();
    contentsChanged();
    return &instance;
}

SO& QorObject::returnSO(std::uint64_t identity)
{
    auto returned = std::make_unique<SO>(*this);
    returned->setIdentity(identity);
    SO* previous = sos_.getLast(); // who came later has a higher identity
    while (previous && previous->getIdentity() > identity)
        previous = sos_.previous(*previous);
    const bool isLast = previous == sos_.getLast();
    SO& instance =
        previous ? sos_.insertAfter(std::move(returned), *previous) : sos_.addHead(std::move(returned));
    if (!isLast)
        placed_.noteNewOrder();
    instanceChanged(instance);
    touch();
    contentsChanged();
    return instance;
}

void QorObject::setUserData(std::string_view text)
{
    if (!store(userData_, text))
        return;
    properties_.reset();
    touch();
}

const PropertyMap& QorObject::getProperties() const
{
    if (!properties_) {
        properties_.emplace(userData_);
        element_ = &findElement(properties_->getWord("type"));
    }
    return *properties_;
}

const ElementEntry& QorObject::getElement() const
{
    getProperties();
    return *element_;
}

void QorObject::setUserDataValue(std::string_view key, std::string_view value)
{
    PropertyMap properties = getProperties();
    properties.set(key, value);
    setUserData(properties.toText());
}

bool QorObject::isStuckOn() const
{
    return kindOf(*this) == ElementKind::Label || getProperties().has("propType", "STICKER");
}

SO* QorObject::createSOAt(const Vect3& position, const Vect3& orientation, const Vect3& scales, float size,
                          QorObject* object)
{
    SO* const instance = createSO(object);
    if (instance) {
        instance->setPosition(position);
        instance->setOrientation(orientation);
        instance->setScales(scales);
        instance->setSize(size);
    }
    return instance;
}

SO* QorObject::createSOWithFrame(const Mat4& frame, QorObject* object)
{
    SO* const instance = createSO(object);
    if (instance) {
        instance->setSize(std::max({length(frame.linear.x), length(frame.linear.y), length(frame.linear.z)}));
        instance->setFrame(frame);
    }
    return instance;
}

SO* QorObject::duplicateSO(const SO& model)
{
    if (model.getObject() && !canShow(*model.getObject()))
        return nullptr;
    SO* const copy = createSO(nullptr);
    *copy = model;
    return copy;
}

void QorObject::removeSO(SO& instance)
{
    renameItem(instance, {});
    if (instance.getObject())
        instance.getObject()->noteChange();
    sos_.remove(instance);
    touch();
    contentsChanged();
}

void QorObject::releaseAllSOs()
{
    const std::vector<SO*> instances = getSOsFromHighest();
    std::for_each(instances.rbegin(), instances.rend(), [](SO* so) { so->releaseHookAssociations(); });
}

std::vector<SO*> QorObject::getSOsFromHighest() const
{
    std::vector<SO*> instances;
    for (SO& instance : sos_)
        if (!instance.getHookParent())
            instances.push_back(&instance);
    for (std::size_t i = 0; i < instances.size(); ++i)
        for (SO* const child : instances[i]->getHookedInstances())
            if (child->getHookParent() == instances[i]) // else it is there, since its hook has gone
                instances.push_back(child);
    return instances;
}

std::size_t QorObject::countHolders() const
{
    std::unordered_set<const QorObject*> holders;
    for (const SO* instance : getSOsShowingThis())
        if (instance->getUniverse() == getUniverse())
            holders.insert(&instance->getHolder());
    return holders.size();
}

bool QorObject::canShow(const QorObject& other) const
{
    if (&other == this)
        return false;
    // What holds nothing cannot hold this object, nor can anything hold what nobody shows.
    if (other.sos_.isEmpty() || !hasSOsShowingThis())
        return true;
    const std::vector<QorObject*> contents = other.withContents();
    return std::find(contents.begin(), contents.end(), this) == contents.end();
}

std::vector<QorObject*> QorObject::collect(const std::function<bool(const QorObject&)>& isWanted) const
{
    static std::uint64_t walks = 0;
    const std::uint64_t walk = ++walks;

    struct Step {
        const QorObject* object;
        const SO* next;
    };
    std::vector<Step> path{{this, sos_.getFirst()}};
    std::vector<QorObject*> found;
    while (!path.empty()) {
        Step& step = path.back();
        if (!step.next) {
            found.push_back(const_cast<QorObject*>(step.object));
            path.pop_back();
            continue;
        }
        const QorObject* const shown = step.next->getObject();
        step.next = step.object->sos_.next(*step.next);
        if (shown && shown->lastWalk_ != walk && isWanted(*shown)) {
            shown->lastWalk_ = walk;
            path.push_back({shown, shown->sos_.getFirst()});
        }
    }
    return found;
}

void QorObject::refresh(std::uint32_t changeId)
{
    outdateMeasures();
    UniNode::refresh(changeId);
}

void QorObject::instanceChanged(SO& instance)
{
    placed_.noteChange(instance);
    if (!instance.change_.isInChain())
        instance.change_.putInto(changedInstances_);
    outdateMeasures();
    if (QorUniverse* const universe = getUniverse())
        universe->changes.note(instance);
}

void QorObject::instanceGoes(SO& instance)
{
    placed_.noteNewOrder();
    if (QorUniverse* const universe = getUniverse())
        universe->changes.noteGone(instance);
}

void QorObject::outdateMeasures()
{
    isMeasured_ = false;
    noteChange();
    if (awaitsFrame_.isInChain())
        return;
    if (QorUniverse* const universe = getUniverse())
        awaitsFrame_.putInto(universe->objectsToPrepare);
}

void QorObject::noteChange()
{
    if (change_.isInChain())
        return;
    if (QorUniverse* const universe = getUniverse())
        change_.putInto(universe->changedObjects);
}

std::vector<QorObject*> QorObject::takeChanged(QorUniverse& universe)
{
    std::vector<QorObject*> changed;
    while (QorObject* const object = ChangeNote<QorObject>::latest(universe.changedObjects)) {
        changed.push_back(object);
        object->change_.takeOut();
    }
    return changed;
}

std::vector<SO*> QorObject::takeChangedInstances()
{
    std::vector<SO*> changed;
    while (SO* const instance = ChangeNote<SO>::latest(changedInstances_)) {
        changed.push_back(instance);
        instance->change_.takeOut();
    }
    return changed;
}

void QorObject::prepareForFrame()
{
    getMeasures();
    awaitsFrame_.takeOut();
}

void QorObject::prepareChanged(QorUniverse& universe)
{
    while (QorObject* const object = ChangeNote<QorObject>::latest(universe.objectsToPrepare))
        object->prepareForFrame();
}

void QorObject::Tree::refresh(std::uint32_t changeId)
{
    if (!object_.hasSOsShowingThis()) {
        if (QorUniverse* const universe = object_.getUniverse())
            universe->treeViewVersion.propagate(changeId);
        return;
    }
    object_.visitUsersAs<SO>(
        [changeId](const SO& instance) { instance.getHolder().tree_.propagate(changeId); });
}

QorLightSource* QorObject::getLightSource() const { return lightSource_; }

void QorObject::setLightSource(QorLightSource* light) { set(lightSource_, light); }

void deleteObjectAlone(QorObject& object)
{
    const QorUniverse* const universe = object.getUniverse();
    QorShape* const shape = object.getShape();
    object.releaseAllSOs();
    object.contentsChanged();
    object.getList()->removeNode(object);
    if (shape && shape->getUniverse() == universe && !shape->latestUser())
        shape->getList()->removeNode(*shape);
}

void destroySOTree(SO& instance)
{
    std::vector<SO*> tree{&instance};
    for (std::size_t i = 0; i < tree.size(); ++i) {
        const std::vector<SO*> children = tree[i]->getHookedInstances();
        tree.insert(tree.end(), children.begin(), children.end());
    }
    for (; !tree.empty(); tree.pop_back()) {
        const QorUniverse* const universe = tree.back()->getUniverse();
        QorObject* const object = tree.back()->getObject();
        tree.back()->releaseHookAssociations();
        if (object)
            deleteLeftover(*object, universe);
    }
}

void deleteLeftover(QorObject& object, const QorUniverse* universe)
{
    if (object.getUniverse() == universe)
        deleteObject(object);
}

bool deleteObject(QorObject& object)
{
    if (object.hasSOsShowingThis())
        return false;
    std::vector<QorObject*> unused{&object};
    while (!unused.empty()) {
        QorObject& next = *unused.back();
        unused.pop_back();
        std::unordered_set<QorObject*> shown;
        for (const SO& instance : next.getSOs())
            if (instance.getObject() && instance.getObject()->getUniverse() == next.getUniverse())
                shown.insert(instance.getObject());
        deleteObjectAlone(next);
        // An object loses its last instance only once, so it is never put here twice.
        for (QorObject* held : shown)
            if (!held->hasSOsShowingThis())
                unused.push_back(held);
    }
    return true;
}

} // namespace qorin
