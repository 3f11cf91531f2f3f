// The classes "Instance" and "SO". Both act on the instances in the object that the view shows; the second is
// the older one.
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "api/player_reference.h"
#include "api/viewed_items.h"
#include "scene/multiverse.h"
#include "scene/qor_material.h"
#include "scene/qor_script.h"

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
auto materialPlace(std::string_view word, const Type& type, Value MaterialInfo::*value, Setter set)
{
    const auto place = property(
        word, type, [=](const SO& instance) { return instance.getMaterialInfo()->*value; }, set);
    return TableEntry{place.entry, [run = place.run](Call& call, SO* instance) {
                          if (!instance || instance->getMaterialInfo())
                              run(call, instance);
                      }};
}

Str copyInstance(Call& call, SO& instance)
{
    return formatElement(viewedObject(call)->duplicateSO(instance), viewedInstances(call));
}

bool deleteInstance(Call& call, SO& instance)
{
    if (!call.isInquiryOnly())
        instance.releaseHookAssociations();
    return true;
}

Str addInstance(Call& call)
{
    QorObject* const object = as::object.parse(call).value_or(nullptr);
    return formatElement(object ? call.player.getView().addSO(*object) : nullptr, viewedInstances(call));
}

// The functions of the class "SO" answer nothing, and without a current instance do nothing.
template <class Act>
auto soFunction(std::string_view usage, Act act)
{
    return deprecated(function(usage, [=](Call& call, SO* instance) {
        if (instance)
            act(call, *instance);
        return Str();
    }));
}

template <class Type, class Setter>
auto soSetter(std::string_view usage, const Type& type, Setter set)
{
    return soFunction(usage, [=](Call& call, SO& instance) {
        if (const auto value = type.parse(call))
            std::invoke(set, instance, *value);
    });
}

void setMaterialByName(Call& call, SO& instance)
{
    if (QorMaterial* const material = instance.getUniverse()->materials.findName(restOfStatement(call)))
        instance.setMaterial(material);
}

// Takes the selected instances with the current one. There are no snapshots yet that could bring them back.
Str destroySelection(Call& call)
{
    std::vector<NodeWatch<SO>> selection{NodeWatch<SO>(currentInstance(call))};
    if (viewedObject(call))
        for (SO& instance : viewedInstances(call))
            if (instance.isSelected())
                selection.emplace_back(&instance);
    deleteInScene(call, [&] {
        for (const NodeWatch<SO>& instance : selection)
            if (instance)
                destroySOTree(*instance);
    });
    call.universe().multiverse.removeEmpty();
    return {};
}

} // namespace

const CommandClass& instanceCommands()
{
    static const auto commands =
        ClassCommands<SO>(
            "Instance[element]", selectInstance,
            {
                property("Name", as::text, &SO::getName, &SO::setName),
                property("CatchMaterial", as::boolean, &SO::catchesMaterial, &SO::setCatchMaterial),
                property("Frozen", as::boolean, &SO::isFrozen, &SO::setFrozen),
                property("Material", as::sharedMaterial, &SO::getMaterial, &SO::setMaterial),
                materialPlace("MaterialGlobalReference", as::boolean, &MaterialInfo::globalReference,
                              &SO::setMaterialGlobalReference),
                materialPlace("MaterialOrientation", as::degrees3, &MaterialInfo::orientation,
                              &SO::setMaterialOrientation),
                materialPlace("MaterialPosition", as::vector3, &MaterialInfo::position,
                              &SO::setMaterialPosition),
                materialPlace("MaterialScale", as::real, &MaterialInfo::scale, &SO::setMaterialScale),
                property("Object", as::object, &SO::getObject, setObject),
                eventScript("OnActionRefreshScript", SceneEvent::ActionRefresh),
                eventScript("OnClickScript", SceneEvent::Click),
                eventScript("OnMouseDownScript", SceneEvent::MouseDown),
                eventScript("OnMouseOutScript", SceneEvent::MouseOut),
                eventScript("OnMouseOverScript", SceneEvent::MouseOver),
                eventScript("OnMouseUpScript", SceneEvent::MouseUp),
                property("Orientation", as::degrees3, &SO::getOrientation, recorded(&SO::setOrientation)),
                property("Position", as::vector3, &SO::getPosition, recorded(&SO::setPosition)),
                property("Scales", as::vector3, &SO::getScales, recorded(&SO::setScales)),
                property("Selectable", as::boolean, &SO::isSelectable, &SO::setSelectable),
                property("Size", as::real, &SO::getSize, &SO::setSize),
                property("Tooltip", as::text, &SO::getTooltip, &SO::setTooltip),
                elementFunction("Copy", "null", copyInstance),
                deletion(deleteInstance),
                elementFunction("GetVersion", "", [](Call&, SO& element) { return formatChangeId(element); }),
                function("New Object", addInstance),
                elementFunction("GetAbsoluteOrientation", "",
                                [](Call&, SO& instance) {
                                    return as::degrees3.format(instance.getAbsoluteOrientation());
                                }),
                elementFunction(
                    "GetAbsolutePosition", "",
                    [](Call&, SO& instance) { return as::vector3.format(instance.getAbsolutePosition()); }),
            },
            listFunctions<SO>(viewedInstances, currentInstance,
                              [](Call& call, SO* instance) { shownIn(call).setCurrentSO(instance); }))
            .onlyWhen(viewedObject);
    return commands;
}

const CommandClass& soCommands()
{
    static const ClassCommands<SO> commands = {
        "SO",
        currentInstance,
        {
            soFunction("Delete", [](Call&, SO& instance) { instance.releaseHookAssociations(); }),
            function("Destroy", destroySelection),
            soFunction("SetMaterial name", setMaterialByName),
            soSetter("SetOrientation degrees,degrees,degrees", as::degrees3, recorded(&SO::setOrientation)),
            soSetter("SetPosition x,y,z", as::vector3, recorded(&SO::setPosition)),
            soSetter("SetSize factor", as::real, &SO::setSize),
        },
    };
    return commands;
}

} // namespace qorin
