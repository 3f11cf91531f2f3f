// The classes "Instance" and "SO". Both act on the instances in the object that the view shows; the second is
// the older one.
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "api/player_reference.h"
#include "api/viewed_items.h"
#include "plano/elements.h"
#include "plano/planogram.h"
#include "scene/qor_material.h"
#include "scene/qor_script.h"
#include "workspace/undo.h"

namespace qorin {

namespace {

const List<SO>& viewedInstances(Call& call) { return viewedObject(call)->getSOs(); }

SO* currentInstance(Call& call) { return shownIn(call).getCurrentSO(); }

SO* selectInstance(Call& call) { return selectItem(call, &QorObject::getSOs, currentInstance(call)); }

void setObject(Call& call, SO& instance, QorObject* object)
{
    if (!object)
        call.reportNullProperty();
    else if (instance.setObject(object) == SO::WouldContainItself)
        call.report("Can't set the property because it would introduce a cyclic dependency");
}

// A placement becomes a key while the animation records.
using SetPlacement = void (SO::*)(const Vect3& value, QorAnimation* animation);

auto recorded(SetPlacement set)
{
    return
        [=](SO& instance, const Vect3& value) { (instance.*set)(value, &instance.getUniverse()->animation); };
}

// How the material lies on the instance. Without a material the statement does nothing.
template <class Type, class Value, class Setter>
CommandFor<SO> materialPlace(const char* word, const Type& type, Value MaterialInfo::*value, Setter set,
                             const char* sentence = "")
{
    CommandFor<SO> place = property(
        word, type, [=](const SO& instance) { return instance.getMaterialInfo()->*value; }, set, sentence);
    place.isHeardFor = [](void* instance) { return received<SO>(instance)->getMaterialInfo() != nullptr; };
    return place;
}

// With a new product or shelf begins a step of undo. The planner's functions then put it into its place, and
// none of them needs a step of its own for that.
template <class Add>
Str addWithUndo(Call& call, const QorObject* object, Add add)
{
    Planogram* const planogram = call.guest ? nullptr : call.player.getPlanogram();
    const bool isPart = planogram && object && isPutIntoBay(*object);
    auto before = isPart ? takeSnapshot(call.player) : nullptr;
    SO* const added = add();
    pushUndo(call.player, std::move(before), added != nullptr);
    if (isPart) {
        planogram->added = added;
        planogram->addedStep = latestStep(call.player);
    }
    return formatElement(added, viewedInstances(call));
}

Str copyInstance(Call& call, SO& instance)
{
    return addWithUndo(call, instance.getObject(), [&] {
        QorObject* const holder = viewedHolder(call);
        SO* const copy = holder ? holder->duplicateSO(instance) : nullptr;
        // It hangs on nothing, where the same position would mean another place.
        if (copy && instance.getHookParent())
            copy->setFrame(instance.getMatrix());
        return copy;
    });
}

void deleteInstance(Call&, SO& instance) { instance.releaseHookAssociations(); }

Str addInstance(Call& call)
{
    QorObject* const object = as::object.parse(call).value_or(nullptr);
    return addWithUndo(call, object, [&]() -> SO* {
        if (!call.guest)
            return object ? call.player.getView().addSO(*object) : nullptr;
        QorObject* const holder = viewedHolder(call);
        SO* const added = object && holder ? holder->createSO(object) : nullptr;
        if (added)
            shownIn(call).setCurrentSO(added);
        return added;
    });
}

// The functions of the class "SO" answer nothing, and without a current instance do nothing.
template <class Act>
auto soFunction(const char* usage, Act act)
{
    return deprecated(function(usage, [=](Call& call, SO* instance) {
        if (instance)
            act(call, *instance);
        return Str();
    }));
}

template <class Type, class Setter>
auto soSetter(const char* usage, const Type& type, Setter set)
{
    return soFunction(usage, [set, type = &type](Call& call, SO& instance) {
        if (const auto value = type->parse(call))
            std::invoke(set, instance, *value);
    });
}

void setMaterialByName(Call& call, SO& instance)
{
    if (QorMaterial* const material = instance.getUniverse()->materials.findName(restOfStatement(call)))
        instance.setMaterial(material);
}

auto viewCommand(const char* name)
{
    return [name](Call& call) {
        runViewCommand(call, name);
        return Str();
    };
}

} // namespace

const CommandClass& instanceCommands()
{
    static const CommandClass commands =
        ClassCommands<SO>(
            "Instance[element]", selectInstance,
            {
                nameProperty(),
                property("CatchMaterial", as::boolean, &SO::catchesMaterial, &SO::setCatchMaterial,
                         "Whether a material that is dropped on the instance stays there."),
                property("Frozen", as::boolean, &SO::isFrozen, &SO::setFrozen,
                         "Keeps the position, orientation, scales and size as they are."),
                property("Material", as::sharedMaterial, &SO::getMaterial, &SO::setMaterial,
                         "How the object looks. Without one it looks as the instance around it does."),
                materialPlace("MaterialGlobalReference", as::boolean, &MaterialInfo::globalReference,
                              &SO::setMaterialGlobalReference,
                              "Textures keep their place in the world when the instance moves."),
                materialPlace("MaterialOrientation", as::degrees3, &MaterialInfo::orientation,
                              &SO::setMaterialOrientation,
                              "Turns the textures on the instance. It needs a material, as do the next two."),
                materialPlace("MaterialPosition", as::vector3, &MaterialInfo::position,
                              &SO::setMaterialPosition, "Moves the textures on the instance."),
                materialPlace("MaterialScale", as::real, &MaterialInfo::scale, &SO::setMaterialScale,
                              "Enlarges the textures on the instance."),
                property("Object", as::object, &SO::getObject, setObject,
                         "What the instance shows. It cannot be what the instance stands in."),
                eventScript("OnActionRefreshScript", SceneEvent::ActionRefresh,
                            "Runs again and again while the user drags it with a tool."),
                eventScript("OnClickScript", SceneEvent::Click, "Runs when the user clicks on it."),
                eventScript("OnMouseDownScript", SceneEvent::MouseDown,
                            "Runs when the left button is pressed on it."),
                eventScript("OnMouseOutScript", SceneEvent::MouseOut, "Runs when the pointer leaves it."),
                eventScript("OnMouseOverScript", SceneEvent::MouseOver,
                            "Runs when the pointer comes onto it."),
                eventScript("OnMouseUpScript", SceneEvent::MouseUp,
                            "Runs when the left button is released on it."),
                property("Orientation", as::degrees3, &SO::getOrientation, recorded(&SO::setOrientation),
                         "How the object is turned: see \"Units and axes\". Becomes a key while the "
                         "animation records, as do the position and the scales."),
                property("Position", as::vector3, &SO::getPosition, recorded(&SO::setPosition),
                         "Where the origin of the object is."),
                property("Scales", as::vector3, &SO::getScales, recorded(&SO::setScales),
                         "Stretches the object along its axes; negative ones mirror it."),
                property("Selectable", as::boolean, &SO::isSelectable, &SO::setSelectable,
                         "Whether the user can select the instance."),
                property("Size", as::real, &SO::getSize, &SO::setSize,
                         "Enlarges the object on top of its scales."),
                property("Tooltip", as::text, &SO::getTooltip, &SO::setTooltip,
                         "Shows up under a resting pointer."),
                elementFunction(
                    "Copy", "null", copyInstance,
                    "Adds a copy to the object that the view shows. It does not become the current one."),
                deletion(alwaysFree, deleteInstance, "Delete",
                         "What hangs on the instance stays where it is."),
                versionFunction(),
                function("New Object", addInstance,
                         "Adds an instance of the object to the one that the view shows. It becomes the "
                         "current one, unless it is the first there."),
                elementFunction(
                    "GetAbsoluteOrientation", "",
                    [](Call&, SO& instance) {
                        return as::degrees3.format(instance.getAbsoluteOrientation());
                    },
                    "How the object is turned, whatever the instance hangs on."),
                elementFunction(
                    "GetAbsolutePosition", "",
                    [](Call&, SO& instance) { return as::vector3.format(instance.getAbsolutePosition()); },
                    "Where its origin is, whatever the instance hangs on."),
            })
            .withList(viewedInstances, currentInstance,
                      [](Call& call, SO* instance) { shownIn(call).setCurrentSO(instance); })
            .onlyWhen(showsObject);
    return commands;
}

const CommandClass& soCommands()
{
    static const CommandClass commands = ClassCommands<SO>(
        "SO", currentInstance,
        {
            deprecated(function("Delete", viewCommand("DeleteSO"))),
            function("Destroy", viewCommand("DestroySOCmd"),
                     "Deletes the current instance and the selected ones with all that hangs on them, and "
                     "the objects that nothing shows any more."),
            soFunction("SetMaterial name", setMaterialByName),
            soSetter("SetOrientation degrees,degrees,degrees", as::degrees3, recorded(&SO::setOrientation)),
            soSetter("SetPosition x,y,z", as::vector3, recorded(&SO::setPosition)),
            soSetter("SetSize factor", as::real, &SO::setSize),
        });
    return commands;
}

} // namespace qorin
