// Which instances hang on which, and by what hooks. These come last, when both ends are there.
#include "files/node_records.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <unordered_map>
#include <utility>

namespace qorin {

namespace {

enum : std::uint16_t { AssociationList = 0x8039, AssociationRecord = 0x803A };

// An end is known by the object that it belongs to, and its place there, from 0. The object may be one of a
// model inside this one.
struct End {
    const QorObject* object;
    std::int32_t place;
};
struct StoredEnd {
    std::int32_t object, place;
};
constexpr ItemContent OwnEnd{"object, integer"};
constexpr ItemEntry PlaceInObject{155, "the place there, from 0", holds::a<std::int32_t>};
constexpr ItemContent ForeignEnd =
    holds::record<ModelWriter::ModelPlace, ModelWriter::NumberInModel, PlaceInObject>;

enum WhichEnd { Parent, Child, ParentHook, ChildHook, EndCount };
constexpr ItemEntry Ends[EndCount] = {
    {98, "the instance on which the other hangs: the object that it stands in, and its place there", OwnEnd},
    {99, "the instance that hangs there", OwnEnd},
    {100, "the parent hook: its object, and its place there", OwnEnd},
    {101, "the child hook", OwnEnd}};
constexpr ItemEntry ForeignEnds[EndCount] = {
    {0x8054, "in place of 98, where the object is one of a model inside", ForeignEnd},
    {0x8055, "in place of 99", ForeignEnd},
    {0x8056, "in place of 100", ForeignEnd},
    {0x8057, "in place of 101", ForeignEnd}};

template <WhichEnd Which>
void writeEnd(ModelWriter& writer, const End& end)
{
    if (const auto number = writer.numberOf(end.object)) {
        writer.value<Ends[Which]>(StoredEnd{*number, end.place});
        return;
    }
    const auto record = writer.open(ForeignEnds[Which]);
    writer.objectInside(*end.object);
    writer.value<PlaceInObject>(end.place);
}

template <class Item>
std::int32_t placeIn(const List<Item>& list, const Item& item)
{
    return static_cast<std::int32_t>(list.position(item)) - 1;
}

// Among the instances that are written. Those of a model inside this one are all there.
std::optional<std::int32_t> placeOf(const ModelWriter& writer, const SO& instance)
{
    if (!writer.numberOf(&instance.getHolder()))
        return placeIn(instance.getHolder().getSOs(), instance);
    const auto place = writer.instancePlaces.find(&instance);
    return place == writer.instancePlaces.end() ? std::nullopt : std::optional(place->second);
}

void writeAssociation(ModelWriter& writer, const SO& child, const HooksAssociation& association)
{
    const SO& parent = *association.parent;
    const QorObject &parentHolder = parent.getHolder(), &parentObject = association.parentHook->getObject(),
                    &childObject = association.childHook->getObject();
    const auto parentPlace = placeOf(writer, parent), childPlace = placeOf(writer, child);
    if (!parentPlace || !childPlace || !writer.isStored(&parentHolder) || !writer.isStored(&parentObject) ||
        !writer.isStored(&childObject))
        return;
    const auto record = writer.open(AssociationRecord);
    writeEnd<Parent>(writer, {&parentHolder, *parentPlace});
    writeEnd<Child>(writer, {&child.getHolder(), *childPlace});
    writeEnd<ParentHook>(
        writer, {&parentObject, placeIn(parentObject.getParentHooks(), *association.parentHook.get())});
    writeEnd<ChildHook>(writer,
                        {&childObject, placeIn(childObject.getChildHooks(), *association.childHook.get())});
}

class StoredEnds {
public:
    explicit StoredEnds(const ModelReader& reader) : reader_(reader) {}

    End read(const StreamItem& record, WhichEnd which)
    {
        if (const auto stored = record.find(Ends[which]).as<StoredEnd>())
            return {reader_.find<QorObject>(stored->object), stored->place};
        const StreamItem foreign = record.find(ForeignEnds[which]);
        const ModelReader::Inside model = reader_.findInside(foreign);
        const auto number = [&](std::uint16_t id) {
            return foreign.find(id).as<std::int32_t>().value_or(-1);
        };
        const End end{model.universe ? findObject(*model.universe, number(ModelWriter::NumberInModel))
                                     : nullptr,
                      number(PlaceInObject)};
        if (model.isMissing && end.object)
            makeHooks(*model.shown, end.place);
        return end;
    }

private:
    // What hangs on a model that could not be had, or hangs by its hooks, does so again when it is back.
    void makeHooks(QorObject& standIn, std::int32_t lastPlace) const
    {
        constexpr std::int32_t Most = 1000;
        while (lastPlace < Most && std::cmp_less_equal(standIn.getParentHooks().count(), lastPlace)) {
            reader_.spend(sizeof(ParentHookReference) + sizeof(ChildHookReference));
            standIn.newParentHook();
            standIn.newChildHook();
        }
    }

    // There may be thousands of ends in a model with thousands of objects.
    const QorObject* findObject(const QorUniverse& model, int number)
    {
        const auto [objects, isNew] = objects_.try_emplace(&model);
        if (isNew)
            for (const QorObject& object : model.objects)
                objects->second.try_emplace(object.getNumber(), &object);
        const auto found = objects->second.find(number);
        return found == objects->second.end() ? nullptr : found->second;
    }

    const ModelReader& reader_;
    std::unordered_map<const QorUniverse*, std::unordered_map<int, const QorObject*>> objects_; // by number
};

// Null when there is no such object, or nothing in that place.
template <class Item>
Item* itemAt(const End& end, const List<Item>& (QorObject::*list)() const)
{
    return end.object && end.place >= 0
               ? (end.object->*list)().nodeAt(static_cast<std::size_t>(end.place) + 1)
               : nullptr;
}

void writeHookAssociations(ModelWriter& writer)
{
    const auto list = writer.open(AssociationList);
    for (const QorObject& object : writer.universe.objects)
        if (writer.numberOf(&object))
            for (const SO& instance : object.getSOs())
                if (const HooksAssociation* const association = instance.getAssociation())
                    writeAssociation(writer, instance, *association);
}

Hanger readHanger(StoredEnds& ends, const StreamItem& record)
{
    return {itemAt(ends.read(record, Child), &QorObject::getSOs),
            itemAt(ends.read(record, Parent), &QorObject::getSOs),
            itemAt(ends.read(record, ParentHook), &QorObject::getParentHooks),
            itemAt(ends.read(record, ChildHook), &QorObject::getChildHooks)};
}

void readHookAssociations(ModelReader& reader, const StreamItem& list)
{
    StoredEnds ends(reader);
    Hangers hangers;
    reader.records(list, AssociationRecord,
                   [&](const StreamItem& record) { hangers.add(readHanger(ends, record)); });
    hangers.attach();
}

} // namespace

ModelPart parts::hookAssociations()
{
    return makePart({AssociationList, "instances that hang on others",
                     holds::records<AssociationRecord, Ends, ForeignEnds>},
                    writeHookAssociations, readHookAssociations);
}

namespace {

// By which an instance hangs, in the piece of a snapshot: the numbers of the other instance and of the
// objects that have the hooks, and the identities of these.
struct HooksInPiece {
    std::int64_t parent, parentObject, childObject;
    std::uint64_t parentHook, childHook;
};

template <class Hook>
Hook* findHook(const QorObject* object, const List<Hook>& (QorObject::*list)() const, std::uint64_t identity)
{
    if (object)
        for (Hook& hook : (object->*list)())
            if (hook.getIdentity() == identity)
                return &hook;
    return nullptr;
}

} // namespace

void records::writeHooks(ModelWriter& writer, const SO& instance)
{
    if (const HooksAssociation* const hooks = instance.getAssociation())
        writer.unsaid(HooksInPiece{writer.piece.addItem(*hooks->parent.get()),
                                   *writer.numberOf(&hooks->parentHook->getObject()),
                                   *writer.numberOf(&hooks->childHook->getObject()),
                                   hooks->parentHook->getIdentity(), hooks->childHook->getIdentity()});
}

Hanger records::readHooks(const ModelReader& reader, const StreamItem& record, SO& instance)
{
    const auto hooks = reader.unsaid<HooksInPiece>(record);
    if (!hooks)
        return {&instance};
    return {
        &instance, reader.findInstance(hooks->parent),
        findHook(reader.find<QorObject>(hooks->parentObject), &QorObject::getParentHooks, hooks->parentHook),
        findHook(reader.find<QorObject>(hooks->childObject), &QorObject::getChildHooks, hooks->childHook)};
}

} // namespace qorin
