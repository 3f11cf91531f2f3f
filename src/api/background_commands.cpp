// The class "Background".
#include "api/command_classes.h"
#include "api/commands.h"
#include "api/player_reference.h"
#include "core/file_names.h"
#include "core/value_text.h"
#include "scene/background.h"
#include "scene/qor_color.h"
#include "scene/qor_picture.h"
#include "workspace/i_qorin_view.h"
#include "workspace/own_scene.h"
#include "workspace/view_settings.h"

namespace qorin {

namespace {

using Background = QorBackgroundSettings;

void showColor(Call& call, Background& background)
{
    background.showColor(textToVect3(restOfStatement(call)));
    if (isOwn(call.player, background))
        call.player.getView().getSettings().background = background.getColor()->getRGB();
}

// Wherever the scene comes from, a host's file lies in the folder of the host.
void showPicture(Call& call, Background& background)
{
    const Str folder = call.player.resolvePath({}),
              name = nameToKeep(call, Str(restOfStatement(call)), folder);
    background.showPicture(movedStoredPath(name, folder, background.getUniverse()->getName()));
}

} // namespace

const CommandClass& backgroundCommands()
{
    static const as::Choice<Background::Style> style = {
        {"PlainColor", Background::PlainColor},
        {"Picture", Background::Picture},
        {"CubeMap", Background::CubeMap},
    };
    static const CommandClass commands = ClassCommands<Background>(
        "Background", [](Call& call) { return &call.universe().background; },
        {
            deprecatedSetter("SetColor red,green,blue", showColor),
            deprecatedSetter("SetPicture file", showPicture),
            property("BackPlane", as::boolean, &Background::hasBackPlane, &Background::setBackPlane,
                     "Puts the background on a plane that hides what is behind it and catches shadows."),
            property("BackPlaneDepth", as::real, &Background::getBackPlaneDepth,
                     &Background::setBackPlaneDepth, "How far the plane of BackPlane is from the camera."),
            property("BackPlaneLuminosity", as::real, &Background::getBackPlaneLuminosity,
                     &Background::setBackPlaneLuminosity,
                     "How much the plane shines by itself in realistic light; 1 leaves no shadow on it."),
            property("Color", as::color, &Background::getColor, &Background::setColor,
                     "What shows where there is neither scene nor picture."),
            property("Picture", as::sharedPicture, &Background::getPicture, &Background::setPicture,
                     "Stretched over the whole view when the style is Picture."),
            property("PictureInterpolation", as::boolean, &Background::hasPictureInterpolation,
                     &Background::setPictureInterpolation,
                     "Blends the pixels of the picture, which otherwise show where it is enlarged."),
            property("Style", style, &Background::getStyle, &Background::setStyle,
                     "Whether the view shows the colour or the picture. Setting one of them does not change "
                     "it. CubeMap takes a picture of six squares side by side, and shows them on the inside "
                     "of a cube around the scene. From left to right, they are what a camera with the "
                     "FieldOfView 90 sees at the orientations 90,0,0; 0,0,-90; 0,90,-90; 180,0,90; "
                     "-90,0,180 and 0,-90,-90."),
        });
    return commands;
}

} // namespace qorin
