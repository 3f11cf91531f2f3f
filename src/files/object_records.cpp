// Objects, with the instances, hooks and hot items in them.
#include "core/file_names.h"
#include "files/event_fields.h"
#include "files/node_records.h"
#include "scene/element_kinds.h"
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
    InstanceRecord = 0x801D,

    // Of instances and of hooks alike.
    Position = 1,
    Orientation = 2,
    Class = 93
};

auto nameField()
{
    return field<ModelWriter::Name>(
               ModelWriter::Name.meaning, [](const auto& item) -> const Str& { return item.getName(); },
               [](auto& item, const Str& name) { item.setName(name); })
        .unless("");
}

constexpr ItemEntry Material{21, "", holds::a<QorMaterial>};
const RecordField<SO> MaterialPlaceFields[] = {
    field<72>(
        "enlarges its textures here", [](const SO& instance) { return instance.getMaterialInfo()->scale; },
        &SO::setMaterialScale),
    field<73>(
        "moves them", [](const SO& instance) { return instance.getMaterialInfo()->position; },
        &SO::setMaterialPosition),
    field<74>(
        "turns them", [](const SO& instance) { return instance.getMaterialInfo()->orientation; },
        &SO::setMaterialOrientation),
};
// Apart from the others: older readers know by the missing items that the textures keep their place.
constexpr ItemEntry UnusedPlace{
    0x807C,
    "in place of these three, while its textures keep their place in the world; older files have neither",
    holds::record<MaterialPlaceFields>};
constexpr ItemEntry MaterialPlacement{0x801F,
                                      "its material; without one it looks as the instance around it does",
                                      holds::record<Material, MaterialPlaceFields, UnusedPlace>};

void writeMaterialPlacement(ModelWriter& writer, const SO& instance)
{
    const MaterialInfo* const placement = instance.getMaterialInfo();
    if (!placement || !writer.numberOf(placement->material))
        return;
    const auto record = writer.open(MaterialPlacement);
    writer.reference<Material>(placement->material);
    std::optional<ModelWriter::Chunk> unused;
    if (placement->globalReference)
        unused.emplace(writer, UnusedPlace);
    writeFields(writer, MaterialPlaceFields, instance);
}

void readMaterialPlacement(ModelReader& reader, const StreamItem& record, SO& instance)
{
    instance.setMaterial(reader.find<QorMaterial>(record.find(Material)));
    if (!instance.getMaterial())
        return;
    readFields(reader, MaterialPlaceFields, record, instance);
    readFields(reader, MaterialPlaceFields, record.find(UnusedPlace), instance);
    const bool hasNoPlace = std::ranges::none_of(MaterialPlaceFields, [&](const RecordField<SO>& field) {
        return record.find(field.id).id == field.id;
    });
    instance.setMaterialGlobalReference(hasNoPlace);
}

constexpr ItemEntry ForeignObject{0x804D, "in place of the next item, an object of one of the models inside",
                                  holds::record<ModelWriter::ModelPlace, ModelWriter::NumberInModel>};

void writeForeignObject(ModelWriter& writer, const SO& instance)
{
    const QorObject* const object = instance.getObject();
    if (!object || writer.numberOf(object))
        return;
    const auto reference = writer.open(ForeignObject);
    writer.objectInside(*object);
}

// Older files do not say what a model was that cannot be had. In a column of products or the holder of a
// tester it was one, and its file has the reference for a name.
void tellByFileName(QorObject& standIn, ElementKind product)
{
    if (product == ElementKind::Other || !standIn.getUserData().empty())
        return;
    standIn.setUserData(typeProperty(product));
    standIn.setUserDataValue("reference",
                             stripExtension(bareNameOf(standIn.getUniverse()->getRemoteFileName())));
}

// Of a damaged chair, what is left is better than nothing. But a product of which a part is missing has
// another size, or no name, and all figures would be wrong.
void readForeignObject(const ModelReader& reader, const StreamItem& reference, SO& instance)
{
    const ModelReader::Inside model = reader.findInside(reference);
    const ElementKind product = instance.getHolder().getElement().product;
    if (model.standIn && (model.isMissing || product != ElementKind::Other)) {
        // The hooks of the instance know its object by the number.
        model.standIn->setNumber(reference.find(ModelWriter::NumberInModel).as<std::int32_t>().value_or(0));
        tellByFileName(*model.standIn, product);
        instance.setObject(model.standIn);
    } else
        instance.setObject(model.shown);
}

constexpr std::uint16_t ShownObject = 20;

// Whatever frame of an animation is shown.
template <AnimValue& (SO::*value)()>
const Vect3& atRest(const SO& instance)
{
    return (const_cast<SO&>(instance).*value)().getRest();
}

const RecordField<SO> InstanceFields[] = {
    nameField(),
    {ForeignObject, writeForeignObject, readForeignObject},
    reference<ShownObject, QorObject>("what it shows", &SO::getObject, &SO::setObject),
    field<Position>("where the origin of the object is", atRest<&SO::animatedPosition>,
                    [](SO& so, const Vect3& position) { so.setPosition(position); })
        .unless(0.0f),
    field<Orientation>("how it is turned", atRest<&SO::animatedOrientation>,
                       [](SO& so, const Vect3& angles) { so.setOrientation(angles); })
        .unless(0.0f),
    field<3>("how it is stretched along its axes; 1 without this item", atRest<&SO::animatedScales>,
             [](SO& so, const Vect3& scales) { so.setScales(scales); })
        .unless(1.0f),
    field<134>("the point of the object that is put at the position, in place of the origin", &SO::getAnchor,
               &SO::setAnchor)
        .unless(0.0f),
    field<4>("enlarges it on top of that; 1 without this item", &SO::getSize, &SO::setSize).unless(1.0f),
    field<75>("whether a material that is dropped on it stays there", &SO::catchesMaterial,
              &SO::setCatchMaterial)
        .unless(false),
    field<158>("whether the user can select it; true without this item", &SO::isSelectable,
               &SO::setSelectable)
        .unless(true),
    field<172>("whether it is selected", &SO::isSelected, &SO::setSelected).unless(false),
    field<76>("whether it is left out while others hang on it", &SO::isSkippedWhenHooked,
              &SO::setSkipWhenHooked)
        .unless(false),
    script<168>("runs on a click", SceneEvent::Click),
    script<173>("runs when a button is pressed on it", SceneEvent::MouseDown),
    script<186>("runs when the pointer leaves it", SceneEvent::MouseOut),
    script<187>("runs when the pointer comes onto it", SceneEvent::MouseOver),
    script<185>("runs when a button is released on it", SceneEvent::MouseUp),
    script<188>("runs again and again while the user drags it", SceneEvent::ActionRefresh),
    track<126>("moves it", &SO::animatedPosition),
    track<132>("turns it", &SO::animatedOrientation),
    track<133>("stretches it", &SO::animatedScales),
    {MaterialPlacement, writeMaterialPlacement, readMaterialPlacement, readMaterialPlacement},
    tooltip(),
};

// A frozen instance could not be placed any more, so it is frozen last.
const RecordField<SO> FrozenField[] = {
    field<162>("whether it keeps its place, whoever moves it", &SO::isFrozen, &SO::setFrozen).unless(false),
};

constexpr ItemEntry Instances{0x801E, "objects in their places inside this one",
                              holds::records<InstanceRecord, InstanceFields, FrozenField>};

void writeInstances(ModelWriter& writer, const QorObject& object)
{
    if (object.getSOs().isEmpty() || writer.form == ModelForm::Snapshot) // which has each by itself
        return;
    const auto list = writer.open(Instances);
    std::int32_t place = 0;
    for (const SO& instance : object.getSOs()) {
        if (!writer.isStored(instance.getObject()))
            continue;
        writer.instancePlaces[&instance] = place++;
        const auto record = writer.open(InstanceRecord);
        writeFields(writer, InstanceFields, instance);
        writeFields(writer, FrozenField, instance);
    }
}

void readInstances(ModelReader& reader, const StreamItem& list, QorObject& object)
{
    reader.records(list, InstanceRecord, [&](const StreamItem& record) {
        SO& instance = *object.createSO(nullptr);
        readFields(reader, InstanceFields, record, instance);
        readFields(reader, FrozenField, record, instance);
        if (!instance.getObject() && !record.find(ShownObject).data.empty())
            reader.orphans.push_back(&instance);
    });
}

const RecordField<QorObject> LightField[] = {
    reference<28, QorLightSource>("", &QorObject::getLightSource, &QorObject::setLightSource),
};

constexpr ItemEntry Lamp{0x802C, "a lamp at its origin", holds::record<LightField>};

void writeLight(ModelWriter& writer, const QorObject& object)
{
    if (!writer.numberOf(object.getLightSource()))
        return;
    const auto record = writer.open(Lamp);
    writeFields(writer, LightField, object);
}

// Older files give the light its strength and colour here.
void readLight(ModelReader& reader, const StreamItem& record, QorObject& object)
{
    readFields(reader, LightField, record, object);
    QorLightSource* const light = object.getLightSource();
    if (!light)
        return;
    if (const auto intensity = record.find(77).as<float>())
        light->setIntensity(*intensity);
    if (QorColor* const color = reader.find<QorColor>(record.find(29)))
        light->setColor(color);
}

void readLightOver(ModelReader& reader, const StreamItem& record, QorObject& object)
{
    readFieldsOver(reader, LightField, record, object);
}

template <class Hook>
const RecordField<Hook> HookFields[] = {
    nameField(),
    field<Class>("its class; only hooks of one class fit each other", &Hook::getClass, &Hook::setClass),
    field<Position>("its place in the object", &Hook::getPosition, &Hook::setPosition).unless(0.0f),
    field<Orientation>("how it is turned there", &Hook::getOrientation, &Hook::setOrientation).unless(0.0f),
    field<160>("added to the distance when the nearest hook is looked for", &Hook::getParameter,
               &Hook::setParameter),
};
const RecordField<ParentHookReference> ParentHookFields[] = {
    field<159>("whether only one instance at a time may hang here", &ParentHookReference::isExclusive,
               &ParentHookReference::setExclusive),
};
const RecordField<ChildHookReference> ChildHookFields[] = {
    field<94>("whether the x of its position shifts an instance along the parent hook",
              &ChildHookReference::getXMoves, &ChildHookReference::setXMoves),
    field<95>("whether its y does", &ChildHookReference::getYMoves, &ChildHookReference::setYMoves),
};
const RecordField<HotSpot> HotSpotFields[] = {
    nameField(),
    field<Class>("its class", &HotSpot::getClass, &HotSpot::setClass),
    field<Position>("its place in the object", &HotSpot::getPosition, &HotSpot::setPosition),
};
const RecordField<HotSegment> HotSegmentFields[] = {
    nameField(),
    field<Class>("its class", &HotSegment::getClass, &HotSegment::setClass),
    field<96>("where it ends", &HotSegment::getEnd, &HotSegment::setEnd),
    field<97>("where it starts", &HotSegment::getStart, &HotSegment::setStart),
};

// Those that are there stay, as far as they are the same and in the same order, for what hangs on them.
template <class Point, class Add, class... Fields>
void readPointsOver(ModelReader& reader, const StreamItem& list, QorObject& object, const List<Point>& points,
                    Add add, const Fields&... fields)
{
    Point* next = points.getFirst();
    for (const StreamItem& record : list.items()) {
        const std::uint64_t identity = reader.unsaid<std::uint64_t>(record).value_or(0);
        while (next && next->getIdentity() != identity)
            object.removePoint(*std::exchange(next, points.next(*next)));
        Point& point = next ? *std::exchange(next, points.next(*next)) : add();
        point.setIdentity(identity);
        (readFieldsOver(reader, fields, record, point), ...);
    }
    while (next)
        object.removePoint(*std::exchange(next, points.next(*next)));
}

// Points of four kinds, each in a list of its own.
template <std::uint16_t ListTag, std::uint16_t RecordTag, const auto&... Fields, class Point>
RecordField<QorObject> points(std::string_view meaning, const List<Point>& (QorObject::*getAll)() const,
                              Point& (QorObject::*add)(const Point*))
{
    return {{ListTag, meaning, holds::records<RecordTag, Fields...>},
            [getAll](ModelWriter& writer, const QorObject& object) {
                const List<Point>& all = (object.*getAll)();
                if (all.isEmpty())
                    return;
                const auto list = writer.open(ListTag);
                for (const Point& point : all) {
                    const auto record = writer.open(RecordTag);
                    (writeFields(writer, Fields, point), ...);
                    writer.unsaid(point.getIdentity());
                }
            },
            [add](ModelReader& reader, const StreamItem& list, QorObject& object) {
                reader.records(list, RecordTag, [&](const StreamItem& record) {
                    Point& point = (object.*add)(nullptr);
                    (readFields(reader, Fields, record, point), ...);
                });
            },
            [getAll, add](ModelReader& reader, const StreamItem& list, QorObject& object) {
                readPointsOver(
                    reader, list, object, (object.*getAll)(),
                    [&]() -> Point& { return (object.*add)(nullptr); }, Fields...);
            }};
}

template <std::uint16_t Id>
auto flag(std::string_view meaning, QorObject::Flag flag)
{
    return field<Id>(
        meaning, [flag](const QorObject& object) { return object.hasFlag(flag); },
        [flag](QorObject& object, bool isOn) { object.setFlag(flag, isOn); });
}

const RecordField<QorObject> ObjectFields[] = {
    field<146>("a number that no other object of the model has or had", &QorObject::getNumber,
               [](QorObject& object, int number) {
                   constexpr int Largest = 2'000'000'000; // behind it the next ones would not fit
                   object.setNumber(number <= Largest ? std::max(number, 0) : 0);
               }),
    nameField(),
    reference<19, QorShape>("what it looks like", &QorObject::getShape, &QorObject::setShape),
    flag<59>("whether it is hidden, with all in it", QorObject::Hidden),
    flag<60>("whether it is a part of the object that holds it, and shown and hidden with that",
             QorObject::MeshPart),
    flag<121>("whether it casts no shadow", QorObject::NoShadows),
    flag<154>("whether tools that pick things find it", QorObject::Pickable),
    flag<161>("whether the pointer goes through it to what lies behind", QorObject::LookedThrough),
    flag<166>("whether it is never shown, nor counted in the size of what holds it", QorObject::AlwaysHidden),
    field<0x8058>("a text of whoever made it; in planograms it says what the thing is",
                  &QorObject::getUserData, &QorObject::setUserData)
        .unless(""),
    {Lamp, writeLight, readLight, readLightOver},
    {Instances, writeInstances, readInstances},
    points<0x8035, 0x8031, HookFields<ParentHookReference>, ParentHookFields>(
        "parent hooks, on which the child hooks of others hang", &QorObject::getParentHooks,
        &QorObject::newParentHook),
    points<0x8036, 0x8032, HookFields<ChildHookReference>, ChildHookFields>(
        "child hooks, by which it hangs on others", &QorObject::getChildHooks, &QorObject::newChildHook),
    points<0x8037, 0x8033, HotSpotFields>("points that snap to those of neighbours", &QorObject::getHotSpots,
                                          &QorObject::newHotSpot),
    points<0x8038, 0x8034, HotSegmentFields>("lines that do", &QorObject::getHotSegments,
                                             &QorObject::newHotSegment),
};

// Null at the top. Other players may hold it, too.
const QorObject* findHolder(const QorObject& object, const std::vector<QorUniverse*>& models)
{
    for (const SO* const instance : object.getSOsShowingThis())
        if (std::ranges::count(models, instance->getUniverse()))
            return &instance->getHolder();
    return nullptr;
}

// All that the top object shows above the one that the user sees.
std::unordered_set<const QorObject*> findScene(const ModelWriter& writer)
{
    const QorObject* top = writer.shown;
    if (!top)
        return {};
    const std::vector<QorUniverse*> models = writer.universe.withAllInside();
    while (const QorObject* const holder = findHolder(*top, models))
        top = holder;
    const std::vector<QorObject*> contents = top->withContents();
    return {contents.begin(), contents.end()};
}

// What is shown comes before what shows it, and the scene before what nobody shows any more.
std::vector<const QorObject*> inOrder(const ModelWriter& writer)
{
    std::vector<const QorObject*> ordered;
    std::unordered_set<const QorObject*> met;
    const auto isNext = [&](const QorObject& object) {
        return object.mark && object.getUniverse() == &writer.universe && met.insert(&object).second;
    };
    const std::unordered_set<const QorObject*> scene = findScene(writer);
    for (const bool isScene : {true, false})
        for (const QorObject& top : writer.universe.objects)
            if (scene.contains(&top) == isScene && isNext(top))
                std::ranges::copy(top.collect(isNext), std::back_inserter(ordered));
    return ordered;
}

void readObject(ModelReader& reader, const StreamItem& record, QorObject& object)
{
    object.setNumber(0); // it gets one later, unless the record has one
    readFields(reader, ObjectFields, record, object);
}

void writeObjects(ModelWriter& writer)
{
    const auto list = writer.open(ObjectList);
    for (const QorObject* const object : inOrder(writer)) {
        const auto record = writer.open(ObjectRecord);
        writeFields(writer, ObjectFields, *object);
        writer.number(*object);
    }
}

void readObjects(ModelReader& reader, const StreamItem& list)
{
    reader.records(list, ObjectRecord, [&](const StreamItem& record) {
        QorObject& object = reader.universe.objects.add({});
        readObject(reader, record, object);
        reader.add(object);
    });
}

} // namespace

ModelPart parts::objects()
{
    return makePart({ObjectList, "objects", holds::records<ObjectRecord, ObjectFields>}, writeObjects,
                    readObjects);
}

NodeRecord records::object()
{
    return {[]() -> std::unique_ptr<UniNode> { return std::make_unique<QorObject>(); },
            [](ModelWriter& writer, const UniNode& node) {
                writeFields(writer, ObjectFields, static_cast<const QorObject&>(node));
            },
            [](ModelReader& reader, const StreamItem& record, UniNode& node) {
                readFieldsOver(reader, ObjectFields, record, static_cast<QorObject&>(node));
            }};
}

void records::writeInstance(ModelWriter& writer, const SO& instance)
{
    writeFields(writer, InstanceFields, instance);
    writeFields(writer, FrozenField, instance);
}

void records::readInstance(ModelReader& reader, const StreamItem& record, SO& instance)
{
    instance.setFrozen(false);
    readFieldsOver(reader, InstanceFields, record, instance);
    readFieldsOver(reader, FrozenField, record, instance);
    const StreamItem shown = record.find(ShownObject);
    if (!shown.data.empty() && !reader.find<QorObject>(shown))
        reader.orphans.push_back(&instance);
}

} // namespace qorin
