// The class "Object". The object that the view shows is its current element.
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "api/viewed_items.h"
#include "core/value_text.h"
#include "scene/qor_light_source.h"

namespace qorin {

namespace {

using O = QorObject;

UniList<O>& objectsOf(Call& call) { return call.universe().objects; }

// `isSet` is the value of the property while the flag is set.
auto flag(const char* word, O::Flag flag, bool isSet = true, const char* sentence = "")
{
    return property(
        word, as::boolean, [=](const O& object) { return object.hasFlag(flag) == isSet; },
        [=](O& object, bool value) { object.setFlag(flag, value == isSet); }, sentence);
}

Str getUserData(const O& object) { return object.getUserData().empty() ? "< NULL >" : object.getUserData(); }

Str addObject(Call& call, const O* source)
{
    return formatElement(&objectsOf(call).add("OBJECT", source), objectsOf(call));
}

// An object that an instance shows stays.
auto removal(void (*remove)(O&))
{
    return [=](Call& call, O& object) {
        const bool isFree = !object.getFirstInstance();
        if (isFree && !call.isInquiryOnly())
            deleteInScene(call, [&] { remove(object); });
        return isFree;
    };
}

Str selectByName(Call& call)
{
    const auto name = as::text.parse(call);
    O* const object = name ? objectsOf(call).findName(*name) : nullptr;
    if (object)
        shownIn(call).setObject(object);
    return success(object);
}

// Lights are no part of an object's size.
template <class Measure>
auto boxFunction(const char* word, Measure measure)
{
    return withoutArguments("", function(word, [=](Call&, const O* object) {
                                return object ? vector3ToText((object->computeBox(false).*measure)()) : Str();
                            }));
}

// What an object holds counts as often as it is shown there.
const as::Choice<double O::Counts::*>& statistics()
{
    using Counts = O::Counts;
    static const as::Choice<double Counts::*> counts = {
        {"DirectionalLightCount", &Counts::directionalLights},
        {"PointLightCount", &Counts::pointLights},
        {"PolygonCount", &Counts::polygons},
        {"QuadCount", &Counts::quads},
        {"TriangleCount", &Counts::triangles},
        {"VertexCount", &Counts::vertices},
    };
    return counts;
}

Str getStats(Call& call, const O* object)
{
    const auto count = statistics().parse(call);
    if (count && !object)
        call.reportNoCurrentElement();
    return count && object ? doubleToText(object->getCounts().**count) : Str();
}

// The name stands without quotes. Only "0" behind it hides the object.
Str setVisibility(Call& call)
{
    std::string_view visibility = restOfStatement(call);
    if (O* const object = objectsOf(call).findName(cutAt(visibility, ',')))
        object->setFlag(O::Hidden, visibility == "0");
    return {};
}

Str centre(Call&, O& object)
{
    object.centreOnOrigin();
    return "1";
}

Str rotate(Call& call, O& object)
{
    const auto axis = as::axis.parse(call);
    if (axis)
        object.rotateQuarterTurn(*axis);
    return success(axis.has_value());
}

Str scale(Call& call, O& object)
{
    const auto factor = as::real.parse(call);
    const bool isUsable = factor && *factor >= 1e-20f;
    if (isUsable)
        object.scale(*factor);
    return success(isUsable);
}

// Objects cannot be written to files yet.
Str refuseToSave(Call&, O&) { return "0"; }

} // namespace

const CommandClass& objectCommands()
{
    static const Str getStatsUsage = "GetStats " + statistics().name, rotateUsage = "Rotate " + as::axis.name;
    static const CommandClass commands =
        ClassCommands<O>(
            "Object[element]", selectElement,
            {
                nameProperty(),
                flag("CastShadows", O::NoShadows, false),
                property("Light", as::lightSource, &O::getLightSource, &O::setLightSource),
                flag("Pickable", O::Pickable),
                property("Shape", as::shape, &O::getShape, &O::setShape),
                property("UserData", as::text, getUserData, &O::setUserData),
                flag("Visible", O::Hidden, false),
                elementFunction("Copy", "null",
                                [](Call& call, O& object) { return addObject(call, &object); }),
                deletion(removal([](O& object) { deleteObject(object); }), "DeepDelete"),
                deletion(removal(unlinkObject)),
                elementFunction("GetTreeViewVersion", "",
                                [](Call&, O& object) { return formatChangeId(object.getTreeVersion()); }),
                function("GetListVersion", [](Call& call) { return formatChangeId(objectsOf(call)); }),
                versionFunction(),
                function("New", [](Call& call) { return addObject(call, nullptr); }),
                deprecated(function("Select 'name'", selectByName)),
                elementFunction("Center", "0", centre),
                elementFunction("DragDrop", "0", refuseDrag),
                function("DragDropPath 'model file','object'", refuseDrag),
                elementFunction("Drop x,y", "0", refuseDrag),
                boxFunction("GetCenter", &Box3::centre),
                boxFunction("GetDimensions", &Box3::size),
                function(getStatsUsage.c_str(), getStats),
                withoutArguments(
                    "", elementFunction("GetUID", "",
                                        [](Call&, O& object) { return intToText(object.getNumber()); })),
                function("SetVisibility name,visible", setVisibility),
                elementFunction(rotateUsage.c_str(), "0", rotate),
                elementFunction("Save 'file'", "0", refuseToSave),
                elementFunction("Scale factor", "0", scale),
            })
            .withList(objectsOf, viewedObject,
                      [](Call& call, O* object) { shownIn(call).setObject(object); });
    return commands;
}

} // namespace qorin
