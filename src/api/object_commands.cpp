// The class "Object". The object that the view shows is its current element.
#include "api/command_classes.h"
#include "api/drag_commands.h"
#include "api/node_commands.h"
#include "api/viewed_items.h"
#include "core/value_text.h"
#include "files/model_files.h"
#include "scene/qor_light_source.h"
#include "view/view_commands.h"
#include "workspace/camera_animation.h"
#include "workspace/file_needs.h"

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

void setShape(Call& call, O& object, QorShape* shape)
{
    if (shape && !object.getSOs().isEmpty())
        call.report("Can't set the property because the object holds instances");
    else
        object.setShape(shape);
}

Str addObject(Call& call, const O* source)
{
    return formatElement(&objectsOf(call).add("OBJECT", source), objectsOf(call));
}

// An object that an instance shows stays.
auto removal(void (*remove)(O&), const char* word, const char* sentence)
{
    return deletion(
        [](const O& object) { return !object.hasSOsShowingThis(); },
        [remove](Call& call, O& object) { deleteInScene(call.player.getView(), [&] { remove(object); }); },
        word, sentence);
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
auto boxFunction(const char* word, Measure measure, const char* sentence)
{
    const auto answer = [=](Call&, const O* object) {
        return object ? vector3ToText((object->getBox().*measure)()) : Str();
    };
    return withoutArguments("", function(word, answer, sentence));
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

Str getNumber(Call&, O& object) { return intToText(object.getNumber()); }

// The name stands without quotes. Only "0" behind it hides the object.
Str setVisibility(Call& call)
{
    std::string_view visibility = restOfStatement(call);
    if (O* const object = objectsOf(call).findName(cutAt(visibility, ',')))
        object->setFlag(O::Hidden, visibility == "0");
    return {};
}

Str move(Call& call, O& object, const Movement& movement)
{
    moveWithCameraKeys(object, movement, shownIn(call));
    return "1";
}

Str center(Call& call, O& object) { return move(call, object, object.movementToOrigin()); }

Str rotate(Call& call, O& object)
{
    const auto axis = as::axis.parse(call);
    return axis ? move(call, object, quarterTurn(*axis)) : "0";
}

Str scale(Call& call, O& object)
{
    const auto factor = as::real.parse(call);
    return factor && *factor >= 1e-20f ? move(call, object, {.factor = *factor}) : "0";
}

// The user's tool stays.
struct DraggedObject : MoveSODAD {
    explicit DraggedObject(O* shown) : MoveSODAD(shown) { switchToMoveTool = false; }
};

Str startDragOfObject(Call& call, O& object) { return startDrag(call, DraggedObject(&object)); }

Str dropObject(Call& call, O& object) { return dropOnView(call, MoveSODAD(&object)); }

Str save(Call& call, O& object)
{
    const std::optional<Str> path = as::fileName.parse(call);
    if (!path)
        return "0";
    const Str file = call.player.resolveNewPath(*path);
    const bool isSaved = !isFileNeeded(file, *object.getUniverse(), &object) && saveToFile(object, file);
    if (!isSaved)
        call.report("The object cannot be written to", file);
    return success(isSaved);
}

} // namespace

const CommandClass& objectCommands()
{
    static const Str getStatsUsage = "GetStats " + statistics().name, rotateUsage = "Rotate " + as::axis.name;
    static const CommandClass commands =
        ClassCommands<O>(
            "Object[element]", selectElement,
            {
                nameProperty(),
                flag("CastShadows", O::NoShadows, false,
                     "Whether the object throws a shadow, where a light casts any."),
                property("Light", as::lightSource, &O::getLightSource, &O::setLightSource,
                         "A lamp at the origin of the object. It shines wherever an instance of the object "
                         "stands."),
                flag("Pickable", O::Pickable, true,
                     "Whether the tools PickObject and PickPoint find it. Those around it need 1, too."),
                property("Shape", as::shape, &O::getShape, setShape,
                         "What the object looks like. It has a mesh or holds instances, never both."),
                property("UserData", as::text, getUserData, &O::setUserData, "Room for a text of yours."),
                flag("Visible", O::Hidden, false,
                     "0 hides the object with all that it holds, wherever it stands. It keeps its size."),
                elementFunction(
                    "Copy", "null", [](Call& call, O& object) { return addObject(call, &object); },
                    "The copy shows the same mesh, and has instances of its own, without names."),
                removal([](O& object) { deleteObject(object); }, "DeepDelete",
                        "Deletes as Delete does, and then all that the object held and nothing else shows."),
                removal(deleteObjectAlone, "Delete",
                        "Deletes the object unless an instance shows it, and its mesh with the last object "
                        "that has it."),
                elementFunction(
                    "GetTreeViewVersion", "",
                    [](Call&, O& object) { return formatChangeId(object.getTreeVersion()); },
                    "Another number when instances in it come or go, at any depth, or a name changes: for a "
                    "tree of the scene in your program."),
                function("GetListVersion", [](Call& call) { return formatChangeId(objectsOf(call)); }),
                versionFunction(),
                function(
                    "New", [](Call& call) { return addObject(call, nullptr); },
                    "Adds an empty object. It gets instances once it is the current one."),
                deprecated(function("Select 'name'", selectByName)),
                elementFunction("Center", "0", center,
                                "Moves the object with all that it holds, hooks and animations, too, so that "
                                "its middle is at its origin."),
                elementFunction("DragDrop", "0", startDragOfObject,
                                "Puts the object in the user's hand, who drops a new instance of it where "
                                "`ToolsPreferences DragDropMode` allows."),
                dragFromFile<DraggedObject>("DragDropPath 'model file','object'", resolveUniRefObject,
                                            "Puts an object of another model in the user's hand."),
                elementFunction("Drop x,y", "0", dropObject,
                                "Drops the object on the view, that many pixels from its upper left corner."),
                boxFunction("GetCenter", &Box3::center, "The middle of the box that just holds the object."),
                boxFunction("GetDimensions", &Box3::size, "The size of that box along x, y and z."),
                function(getStatsUsage.c_str(), getStats,
                         "Counts all that the object holds, each as often as it stands there."),
                withoutArguments(
                    "", elementFunction("GetUID", "", getNumber,
                                        "A number that stays with the object, as its index may not.")),
                function("SetVisibility name,visible", setVisibility,
                         "Sets Visible for the object of this name, which stands without quotes here."),
                elementFunction(
                    rotateUsage.c_str(), "0", rotate,
                    "Turns the object with all that it holds by 90 degrees, counter-clockwise when the "
                    "axis points at you."),
                elementFunction("Save 'file'", "0", save,
                                "Writes a model with this object and all that it needs."),
                elementFunction(
                    "Scale factor", "0", scale,
                    "Enlarges the object with all that it holds: from millimetres to metres by 0.001. "
                    "Another object with the same mesh keeps its size."),
            })
            .withList(objectsOf, viewedObject,
                      [](Call& call, O* object) { shownIn(call).setObject(object); });
    return commands;
}

} // namespace qorin
