// The class "Camera".
#include "api/command_classes.h"
#include "api/commands.h"
#include "scene/rotation.h"
#include "workspace/camera_animation.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

using Camera = VisuParamsX;

// What a statement does with the camera gets keys while the animation records.
template <class Change>
auto moving(Change change)
{
    return [change](Camera& camera, const auto& value) {
        moveCamera(camera, [&] { std::invoke(change, camera, value); });
    };
}

// The angle is the same for windows of every size.
using camera_limits::ImageWidth;
float getFieldOfView(const Camera& camera) { return camera.fieldOfView(ImageWidth); }
void setFieldOfView(Camera& camera, float angle) { camera.setFieldOfView(ImageWidth, angle); }

bool isStereo(const Camera& camera) { return camera.getStereoMode() == Camera::BothEyes; }
void setStereo(Camera& camera, bool on) { camera.setStereoMode(on ? Camera::BothEyes : Camera::CenterEye); }

// The camera keeps its roll.
Str lookAt(Call& call, Camera& camera)
{
    if (restOfStatement(call).empty()) {
        call.reportMissingArgument();
        return "0";
    }
    const std::optional<Vect3> target = as::vector3.parse(call);
    if (!target)
        return "0";
    Vect3 angles = directionToEuler(normalised(*target - camera.getPosition()));
    angles.z = camera.getOrientation().z;
    moveCamera(camera, [&] { camera.setOrientation(angles); });
    return "1";
}

auto viewCommand(const char* word, const char* name, const char* sentence)
{
    const auto run = [name](Call& call) {
        return success(call.player.getView().runCommandByName(name, IQorinView::Run));
    };
    return withoutArguments("0", function(word, run, sentence));
}

void setPosition(Call& call, Camera& camera)
{
    if (const std::optional<Vect3> position = as::vector3.parse(call))
        moveCamera(camera, [&] { camera.setPosition(*position); });
}

void setOrientation(Call& call, Camera& camera)
{
    if (const std::optional<Vect3> angles = as::degrees3.parse(call))
        moveCamera(camera, [&] { camera.setOrientation(*angles); });
}

void setClipPlane(Call& call, Camera& camera)
{
    camera.setClipDistance(textToFloat(restOfStatement(call)));
    camera.setFrontClip(true);
}

void setFocalLength(Call& call, Camera& camera)
{
    const float length = textToFloat(restOfStatement(call));
    camera.setFocalLength(length);
    camera.setDefaultFocalLength(length);
}

void setStereoVision(Call& call, Camera& camera) { setStereo(camera, textToInt(restOfStatement(call)) != 0); }

} // namespace

const CommandClass& cameraCommands()
{
    static const CommandClass commands = ClassCommands<Camera>(
        "Camera",
        [](Call& call) {
            Camera& camera = call.player.getView().getVisuParams();
            followWhileRecording(camera); // the current frame may be another one than that on the screen
            return &camera;
        },
        {
            property("Position", as::vector3, &Camera::getPosition, moving(&Camera::setPosition),
                     "Where the eye is."),
            property("Orientation", as::degrees3, &Camera::getOrientation, moving(&Camera::setOrientation),
                     "Where it looks: around the vertical, up or down, and tilted. 0,0,0 looks along the x "
                     "axis, towards its lower end."),
            elementFunction("LookAt real,real,real", "0", lookAt, "Turns the camera towards a point."),
            viewCommand(
                "FitViewToScene", "FitViewCmd",
                "Moves the camera, without turning it, until the whole scene is seen; and again when the "
                "window gets another size before the user has seen it, unless you move the camera."),
            viewCommand("FitViewToSceneExact", "FitViewCmdExact",
                        "Moves the camera as FitViewToScene does, but leaves no margin around the scene."),
            viewCommand(
                "DefaultView", "InitViewPt",
                "Looks at the whole scene from the front, along the x axis; at a flat plan, from above. "
                "FieldOfView, EyesSeparation, Stereo and the clip plane are as in a new player again; "
                "Perspective stays."),
            property("FieldOfView", as::degrees, getFieldOfView, moving(setFieldOfView),
                     "How much is seen from the left to the right of the window, between 11.4 and 126.9."),
            property("Perspective", as::boolean, &Camera::hasPerspective, &Camera::setPerspective,
                     "0 shows things in the same size however far they are, as plans do."),
            property("Scale", as::real, &Camera::getScale, &Camera::setScale,
                     "Pixels for a step in the scene, while Perspective is 0."),
            property("FrontClipPlane", as::boolean, &Camera::hasFrontClip, &Camera::setFrontClip,
                     "1 cuts away what is nearer than FrontClipDistance."),
            property("FrontClipDistance", as::real, &Camera::getClipDistance, &Camera::setClipDistance),
            property("Stereo", as::boolean, isStereo, setStereo,
                     "Shows depth through glasses that are red on the left and cyan on the right."),
            property("EyesSeparation", as::real, &Camera::getEyesSeparation, &Camera::setEyesSeparation,
                     "The eyes are 500 times as far apart in the scene: 0.02 suits centimetres, and 0.0002 "
                     "metres."),
            elementFunction("GetPosition", "",
                            [](Call&, Camera& camera) { return as::vector3.format(camera.getPosition()); }),
            elementFunction(
                "GetOrientation", "",
                [](Call&, Camera& camera) { return as::degrees3.format(camera.getOrientation()); }),
            elementFunction(
                "GetVersion", "", [](Call&, Camera& camera) { return intToText(camera.getChangeCount()); },
                "A number that grows with every change of the camera."),
            deprecated(property("ClipPlane", as::real, &Camera::getClipDistance, &Camera::setClipDistance)),
            deprecatedSetter("SetPosition real,real,real", setPosition),
            deprecatedSetter("SetOrientation degrees,degrees,degrees", setOrientation),
            deprecatedSetter("SetClipPlane real", setClipPlane),
            deprecatedSetter("SetFocalLength real", setFocalLength),
            deprecatedSetter("SetStereoVision 0 or 1", setStereoVision),
        });
    return commands;
}

} // namespace qorin
