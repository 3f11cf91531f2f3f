// The class "Background".
#include "api/command_classes.h"
#include "api/commands.h"
#include "api/player_reference.h"
#include "core/value_text.h"
#include "pictures/qor_picture.h"
#include "scene/background.h"
#include "scene/qor_color.h"

namespace qorin {

namespace {

using Background = QorBackgroundSettings;

Str showColor(Call& call, Background& background)
{
    background.showColor(textToVect3(restOfStatement(call)));
    return {};
}

Str showPicture(Call& call, Background& background)
{
    background.showPicture(restOfStatement(call));
    return {};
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
            deprecated(elementFunction("SetColor red,green,blue", "", showColor)),
            deprecated(elementFunction("SetPicture file", "", showPicture)),
            property("BackPlane", as::boolean, &Background::hasBackPlane, &Background::setBackPlane),
            property("BackPlaneDepth", as::real, &Background::getBackPlaneDepth,
                     &Background::setBackPlaneDepth),
            property("BackPlaneLuminosity", as::real, &Background::getBackPlaneLuminosity,
                     &Background::setBackPlaneLuminosity),
            property("Color", as::color, &Background::getColor, &Background::setColor),
            property("Picture", as::sharedPicture, &Background::getPicture, &Background::setPicture),
            property("PictureInterpolation", as::boolean, &Background::hasPictureInterpolation,
                     &Background::setPictureInterpolation),
            property("Style", style, &Background::getStyle, &Background::setStyle),
        });
    return commands;
}

} // namespace qorin
