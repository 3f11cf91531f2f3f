// Objects, with the instances, hooks and hot items in them.
#include "files/event_fields.h"
#include "files/node_records.h"
#include "scene/qor_animation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <array>
#include <iterator>
#include <unordered_set>

namespace qorin {

namespace {

enum : std::uint16_t {
    ObjectList = 0x8012,
    ObjectRecord = 0x8009,
    ObjectNumber = 146,
    UserData = 0x8058,
    LightReference = 0x802C,
    InstanceList = 0x801E,
    InstanceRecord = 0x801D,
    ForeignObject = 0x804D,
    MaterialPlacement = 0x801F
};

template <std::uint16_t Id>
auto flag(QorObject::Flag flag)
{
    return field<Id>([flag](const QorObject& object) { return object.hasFlag(flag); },
                     [flag](QorObject& object, bool isOn) { object.setFlag(flag, isOn); });
}

const RecordField<QorObject> ObjectFields[] = {
    reference<19, QorShape>(&QorObject::getShape, &QorObject::setShape),
    flag<59>(QorObject::Hidden),
    flag<60>(QorObject::MeshPart),
    flag<121>(QorObject::NoShadows),
    flag<154>(QorObject::Pickable),
    flag<161>(QorObject::LookedThrough),
    flag<166>(QorObject::AlwaysHidden),
};

// What an object has besides instances: points of four kinds, each in a list of its own.
constexpr std::uint16_t Class = 93, Position = 1, Orientation = 2;

template <class Hook>
const RecordField<Hook> HookFields[] = {
    field<Class>(&Hook::getClass, &Hook::setClass),
    field<Position>(&Hook::getPosition, &Hook::setPosition).unless(0.0f),
    field<Orientation>(&Hook::getOrientation, &Hook::setOrientation).unless(0.0f),
    field<160>(&Hook::getParameter, &Hook::setParameter),
};
const RecordField<ParentHookReference> ParentHookFields[] = {
    field<159>(&ParentHookReference::isExclusive, &ParentHookReference::setExclusive),
};
const RecordField<ChildHookReference> ChildHookFields[] = {
    field<94>(&ChildHookReference::getXMoves, &ChildHookReference::setXMoves),
    field<95>(&ChildHookReference::getYMoves, &ChildHookReference::setYMoves),
};
const RecordField<HotSpot> HotSpotFields[] = {
    field<Class>(&HotSpot::getClass, &HotSpot::setClass),
    field<Position>(&HotSpot::getPosition, &HotSpot::setPosition),
};
const RecordField<HotSegment> HotSegmentFields[] = {
    field<Class>(&HotSegment::getClass, &HotSegment::setClass),
    field<96>(&HotSegment::getEnd, &HotSegment::setEnd),
    field<97>(&HotSegment::getStart, &HotSegment::setStart),
};

template <class Point>
struct PointKind {
    std::uint16_t listTag, recordTag;
    const List<Point>& (QorObject::*list)() const;
    Point& (QorObject::*add)(const Point*);
    std::array<std::span<const RecordField<Point>>, 2> fields{};
};
const PointKind<ParentHookReference> ParentHooks{0x8035,
                                                 0x8031,
                                                 &QorObject::getParentHooks,
                                                 &QorObject::newParentHook,
                                                 {HookFields<ParentHookReference>, ParentHookFields}};
const PointKind<ChildHookReference> ChildHooks{0x8036,
                                               0x8032,
                                               &QorObject::getChildHooks,
                                               &QorObject::newChildHook,
                                               {HookFields<ChildHookReference>, ChildHookFields}};
const PointKind<HotSpot> HotSpots{
    0x8037, 0x8033, &QorObject::getHotSpots, &QorObject::newHotSpot, {HotSpotFields}};
const PointKind<HotSegment> HotSegments{
    0x8038, 0x8034, &QorObject::getHotSegments, &QorObject::newHotSegment, {HotSegmentFields}};

template <class Point>
void writePoints(ModelWriter& writer, const PointKind<Point>& kind, const QorObject& object)
{
    const List<Point>& points = (object.*kind.list)();
    if (points.isEmpty())
        return;
    const auto list = writer.open(kind.listTag);
    for (const Point& point : points) {
        const auto record = writer.open(kind.recordTag);
        writer.name(point.getName());
        for (const auto fields : kind.fields)
            writeFields(writer, fields, point);
    }
}

template <class Point>
void readPoints(ModelReader& reader, const PointKind<Point>& kind, const StreamItem& list, QorObject& object)
{
    if (list.id != kind.listTag)
        return;
    reader.records(list, kind.recordTag, [&](const StreamItem& record) {
        Point& point = (object.*kind.add)(nullptr);
        point.setName(record.find(ModelWriter::Name).text());
        for (const auto fields : kind.fields)
            readFields(reader, fields, record, point);
    });
}

const RecordField<SO> InstanceFields[] = {
    reference<20, QorObject>(&SO::getObject, &SO::setObject),
    field<Position>(&SO::getPosition, [](SO& so, const Vect3& position) { so.setPosition(position); })
        .unless(0.0f),
    field<Orientation>(&SO::getOrientation, [](SO& so, const Vect3& angles) { so.setOrientation(angles); })
        .unless(0.0f),
    field<3>(&SO::getScales, [](SO& so, const Vect3& scales) { so.setScales(scales); }).unless(1.0f),
    field<134>(&SO::getAnchor, &SO::setAnchor).unless(0.0f),
    field<4>(&SO::getSize, &SO::setSize).unless(1.0f),
    field<75>(&SO::catchesMaterial, &SO::setCatchMaterial).unless(false),
    field<158>(&SO::isSelectable, &SO::setSelectable).unless(true),
    field<172>(&SO::isSelected, &SO::setSelected).unless(false),
    field<76>(&SO::isSkippedWhenHooked, &SO::setSkipWhenHooked).unless(false),
    script<168>(SceneEvent::Click),
    script<173>(SceneEvent::MouseDown),
    script<186>(SceneEvent::MouseOut),
    script<187>(SceneEvent::MouseOver),
    script<185>(SceneEvent::MouseUp),
    script<188>(SceneEvent::ActionRefresh),
};

// A frozen instance could not be placed any more, so it is frozen last.
const RecordField<SO> FrozenField[] = {field<162>(&SO::isFrozen, &SO::setFrozen).unless(false)};

// Without these, the textures lie in the world.
const RecordField<SO> MaterialPlaceFields[] = {
    field<72>([](const SO& instance) { return instance.getMaterialInfo()->scale; }, &SO::setMaterialScale),
    field<73>([](const SO& instance) { return instance.getMaterialInfo()->position; },
              &SO::setMaterialPosition),
    field<74>([](const SO& instance) { return instance.getMaterialInfo()->orientation; },
              &SO::setMaterialOrientation),
};

void writeMaterialPlacement(ModelWriter& writer, const SO& instance)
{
    const MaterialInfo* const placement = instance.getMaterialInfo();
    if (!placement || !writer.numberOf(placement->material))
        return;
    const auto record = writer.open(MaterialPlacement);
    writer.reference<21>(placement->material);
    if (!placement->globalReference || writer.form == ModelForm::Snapshot)
        writeFields(writer, MaterialPlaceFields, instance);
    writer.unsaid(placement->globalReference);
}

void readMaterialPlacement(ModelReader& reader, const StreamItem& record, SO& instance)
{
    instance.setMaterial(reader.find<QorMaterial>(record.find(21)));
    if (!instance.getMaterial())
        return;
    readFields(reader, MaterialPlaceFields, record, instance);
    const bool hasNoPlace = std::ranges::none_of(MaterialPlaceFields, [&](const RecordField<SO>& field) {
        return record.find(field.id).id == field.id;
    });
    instance.setMaterialGlobalReference(reader.unsaid<bool>(record).value_or(hasNoPlace));
}

void writeForeignObject(ModelWriter& writer, const QorObject* object)
{
    if (!object || writer.numberOf(object))
        return;
    const auto reference = writer.open(ForeignObject);
    writer.objectInside(*object);
}

void writeInstance(ModelWriter& writer, SO& instance)
{
    const auto record = writer.open(InstanceRecord);
    writer.name(instance.getName());
    writeForeignObject(writer, instance.getObject());
    writeFields(writer, InstanceFields, instance);
    writer.track<126>(instance.animatedPosition());
    writer.track<132>(instance.animatedOrientation());
    writer.track<133>(instance.animatedScales());
    writeMaterialPlacement(writer, instance);
    writeFields(writer, FrozenField, instance);
    if (!instance.getTooltip().empty())
        writer.text(TooltipChunk, instance.getTooltip());
}

void readForeignObject(const ModelReader& reader, const StreamItem& reference, SO& instance)
{
    const ModelReader::Inside model = reader.findInside(reference);
    if (model.isMissing) // the hooks of the instance know its object by the number
        model.shown->setNumber(reference.find(ModelWriter::NumberInModel).as<std::int32_t>().value_or(0));
    instance.setObject(model.shown);
}

void readInstance(ModelReader& reader, const StreamItem& record, SO& instance)
{
    instance.setName(record.find(ModelWriter::Name).text());
    readFields(reader, InstanceFields, record, instance, [&](const StreamItem& item) {
        switch (item.id) {
        case ForeignObject:
            return readForeignObject(reader, item, instance);
        case 126:
            return reader.animate(instance.animatedPosition(), item);
        case 132:
            return reader.animate(instance.animatedOrientation(), item);
        case 133:
            return reader.animate(instance.animatedScales(), item);
        case MaterialPlacement:
            return readMaterialPlacement(reader, item, instance);
        case TooltipChunk:
            return instance.setTooltip(item.text());
        }
    });
    readFields(reader, FrozenField, record, instance);
}

void writeInstances(ModelWriter& writer, const QorObject& object)
{
    if (object.getSOs().isEmpty())
        return;
    const auto list = writer.open(InstanceList);
    std::int32_t place = 0;
    for (SO& instance : object.getSOs()) {
        if (!writer.isStored(instance.getObject()))
            continue;
        writer.instancePlaces[&instance] = place++;
        writeInstance(writer, instance);
    }
}

// What is shown comes before what shows it.
std::vector<const QorObject*> inOrder(const ModelWriter& writer)
{
    std::vector<const QorObject*> ordered;
    std::unordered_set<const QorObject*> met;
    const auto isNext = [&](const QorObject& object) {
        return object.mark && object.getUniverse() == &writer.universe && met.insert(&object).second;
    };
    for (const QorObject& top : writer.universe.objects)
        if (isNext(top))
            std::ranges::copy(top.collect(isNext), std::back_inserter(ordered));
    return ordered;
}

// Marks of hosts, which files do not keep.
struct HostMarks {
    bool hiddenByName, tagged;
};

// Files have the objects in another order than the scene. A snapshot says how they stood there, by the places
// of their records.
constexpr std::uint16_t ListOrder = 0x8F06;

void writeListOrder(ModelWriter& writer)
{
    if (writer.form == ModelForm::File)
        return;
    const auto order = writer.open(ListOrder);
    for (const QorObject& object : writer.universe.objects)
        writer.bytes().write(*writer.numberOf(&object));
}

// A new object for each record of a snapshot; none for a file.
std::vector<QorObject*> makeObjects(const ModelReader& reader, const StreamItem& order)
{
    std::vector<QorObject*> objects(reader.kept ? order.data.size() / sizeof(std::int32_t) : 0);
    for (std::size_t place = 0; place < objects.size(); ++place) {
        std::int32_t record;
        std::memcpy(&record, order.data.data() + place * sizeof record, sizeof record);
        objects[static_cast<std::size_t>(record)] = &reader.universe.objects.add({});
    }
    return objects;
}

// Older files give the light its strength and colour here.
void readLightReference(ModelReader& reader, const StreamItem& record, QorObject& object)
{
    QorLightSource* const light = reader.find<QorLightSource>(record.find(28));
    if (!light)
        return;
    object.setLightSource(light);
    if (const auto intensity = record.find(77).as<float>())
        light->setIntensity(*intensity);
    if (QorColor* const color = reader.find<QorColor>(record.find(29)))
        light->setColor(color);
}

// 0 for one that is to get a number, and where the next ones would not fit.
int readNumber(const StreamItem& record)
{
    constexpr std::int32_t Largest = 2'000'000'000;
    const std::int32_t number = record.find(ObjectNumber).as<std::int32_t>().value_or(0);
    return number <= Largest ? std::max(number, 0) : 0;
}

void readObject(ModelReader& reader, const StreamItem& record, QorObject& object)
{
    object.setName(record.find(ModelWriter::Name).text());
    object.setNumber(readNumber(record));
    readFields(reader, ObjectFields, record, object, [&](const StreamItem& item) {
        if (item.id == UserData)
            object.setUserData(item.text());
        else if (item.id == LightReference)
            readLightReference(reader, item, object);
        else if (item.id == InstanceList)
            reader.records(item, InstanceRecord, [&](const StreamItem& instance) {
                readInstance(reader, instance, *object.createSO(nullptr));
            });
        readPoints(reader, ParentHooks, item, object);
        readPoints(reader, ChildHooks, item, object);
        readPoints(reader, HotSpots, item, object);
        readPoints(reader, HotSegments, item, object);
    });
    if (const auto marks = reader.unsaid<HostMarks>(record)) {
        object.setFlag(QorObject::HiddenByName, marks->hiddenByName);
        object.setFlag(QorObject::Tagged, marks->tagged);
    }
}

} // namespace

void writeObjects(ModelWriter& writer)
{
    const auto list = writer.open(ObjectList);
    for (const QorObject* const object : inOrder(writer)) {
        const auto record = writer.open(ObjectRecord);
        writer.value<ObjectNumber>(std::int32_t{object->getNumber()});
        writer.name(object->getName());
        writeFields(writer, ObjectFields, *object);
        if (!object->getUserData().empty())
            writer.text(UserData, object->getUserData());
        if (writer.numberOf(object->getLightSource())) {
            const auto light = writer.open(LightReference);
            writer.reference<28>(object->getLightSource());
        }
        writeInstances(writer, *object);
        writePoints(writer, ParentHooks, *object);
        writePoints(writer, ChildHooks, *object);
        writePoints(writer, HotSpots, *object);
        writePoints(writer, HotSegments, *object);
        writer.unsaid(
            HostMarks{object->hasFlag(QorObject::HiddenByName), object->hasFlag(QorObject::Tagged)});
        writer.number(*object);
    }
    writeListOrder(writer);
}

void readObjects(ModelReader& reader, const StreamItem& list)
{
    const std::vector<QorObject*> made = makeObjects(reader, list.find(ListOrder));
    auto next = made.begin();
    reader.records(list, ObjectRecord, [&](const StreamItem& record) {
        QorObject& object = next == made.end() ? reader.universe.objects.add({}) : **next++;
        readObject(reader, record, object);
        reader.add(object);
    });
}

} // namespace qorin
