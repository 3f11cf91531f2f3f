// The classes "Scene" and "Stage", which older hosts use. What they do can be done with the classes "Object"
// and "Instance", but for the picking. They take their arguments as they stand, without quotes.
#include "api/command_classes.h"
#include "api/drag_commands.h"
#include "api/viewed_items.h"
#include "core/angles.h"
#include "core/value_text.h"
#include "render/pick.h"

namespace qorin {

namespace {

// Of the object that the view shows. Nothing when it shows none.
template <class Answer>
auto aboutScene(const char* usage, Answer answer)
{
    return deprecated(function(usage, [answer](Call& call) {
        const QorObject* const object = viewedObject(call);
        return object ? answer(call, *object) : Str();
    }));
}

Str getCenter(Call&, const QorObject& object) { return vector3ToText(object.getBox().center()); }

Str countPolygons(Call&, const QorObject& object) { return doubleToText(object.getCounts().polygons); }

// What is no number counts as 0.
Vect3 cutVector(std::string_view& text)
{
    Vect3 vector;
    for (int axis = 0; axis < 3; ++axis)
        vector[axis] = textToFloat(cutAt(text, ','));
    return vector;
}

// What a camera at a point of the scene has in the middle of its picture.
Str pickObject(Call& call, const QorObject& object)
{
    std::string_view numbers = restOfStatement(call);
    const Vect3 position = cutVector(numbers), angles = cutVector(numbers);
    VisuParamsAttributes camera;
    camera.setPosition(position);
    camera.setOrientation({toRadians(angles.x), toRadians(angles.y), toRadians(angles.z)});
    camera.setViewWidth(shownIn(call).getViewWidth());
    constexpr int Size = 1001; // odd, so that there is a pixel in the middle
    const std::optional<Pick> pick =
        pickAt({.object = &object, .camera = &camera, .size = {Size, Size}, .pixel = {Size / 2, Size / 2}});
    return pick ? pick->object->getName() : Str();
}

// Of the first object in a model file.
Str createInstance(Call& call)
{
    QorObject* const object = resolveUniRefObject(call, restOfStatement(call));
    const SO* const instance = object ? call.player.getView().addSO(*object) : nullptr;
    return formatCount(instance ? viewedObject(call)->getSOs().position(*instance) : 0);
}

Str selectInstance(Call& call)
{
    const int position = textToInt(restOfStatement(call));
    QorObject* const object = viewedObject(call);
    if (SO* const instance =
            object && position > 0 ? object->getSOs().nodeAt(static_cast<std::size_t>(position)) : nullptr)
        shownIn(call).setCurrentSO(instance);
    return {};
}

Str showObject(Call& call)
{
    call.player.getView().showObjectByName(restOfStatement(call));
    return {};
}

IQorinView* getView(Call& call) { return &call.player.getView(); }

} // namespace

const CommandClass& sceneCommands()
{
    static const CommandClass commands =
        ClassCommands<IQorinView>("Scene", getView,
                                  {
                                      deprecated(function("CreateSOFromFile file", createInstance)),
                                      aboutScene("GetCenter", getCenter),
                                      aboutScene("GetNumberOfPolygons", countPolygons),
                                      aboutScene("PickObject x,y,z,degrees,degrees,degrees", pickObject),
                                  });
    return commands;
}

const CommandClass& stageCommands()
{
    static const CommandClass commands =
        ClassCommands<IQorinView>("Stage", getView,
                                  {
                                      deprecated(function("SelectSO position", selectInstance)),
                                      deprecated(function("SetScene object", showObject)),
                                  });
    return commands;
}

} // namespace qorin
