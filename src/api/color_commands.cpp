// The classes "Color", "ColorMap" and "ColorMapStrip".
#include "api/command_classes.h"
#include "api/drag_commands.h"
#include "api/node_commands.h"
#include "api/part_commands.h"
#include "scene/qor_color_map.h"

namespace qorin {

namespace {

void setRange(ColorStrip& strip, Vect2 range)
{
    strip.setStart(range.x);
    strip.setEnd(range.y);
}

} // namespace

const CommandClass& colorCommands()
{
    static const CommandClass commands = nodeClass(
        "Color", &QorUniverse::colors, "COLOR",
        {
            property("RGB", as::vector3, &QorColor::getRGB, &QorColor::setRGB,
                     "Red, green and blue up to 1,1,1: white. Whatever has the colour changes with it."),
            elementFunction(
                "DragDrop", "0", dragNode<ColorDAD>,
                "Puts the colour in the user's hand, who drops it on a lamp or, anywhere else, on "
                "the background."),
            elementFunction("Drop x,y", "0", dropNode<ColorDAD>,
                            "Drops the colour on the view, that many pixels from its upper left corner."),
        });
    return commands;
}

const CommandClass& colorMapCommands()
{
    static const CommandClass commands = nodeClass(
        "ColorMap", &QorUniverse::colorMaps,
        {"COLMAP",
         "Adds an empty map, which leaves solid textures grey. It gets strips once it is the current one."});
    return commands;
}

const CommandClass& colorMapStripCommands()
{
    static const PartsOf<QorColorMap, ColorStrip> strips = {
        [](Call& call) { return call.universe().colorMaps.getCurrent(); },
        &QorColorMap::getStrips,
        &QorColorMap::getCurrentStrip,
        &QorColorMap::setCurrentStrip,
        &QorColorMap::splitLastStrip,
        &QorColorMap::removeStrip,
        "Cuts the last strip of the current colour map in half; the second half is the new strip.",
    };
    static const CommandClass commands = partClass(
        "ColorMapStrip", strips,
        {
            property("MaxColor", as::color, &ColorStrip::getEndColor, &ColorStrip::setEndColor,
                     "The colour at the end of the strip; null is black."),
            property("MinColor", as::color, &ColorStrip::getStartColor, &ColorStrip::setStartColor,
                     "The colour at its start, which blends into the other one."),
            property(
                "Range", as::vector2,
                [](ColorStrip& strip) {
                    return Vect2{strip.getStart(), strip.getEnd()};
                },
                setRange,
                "The values of the solid texture that the strip colours. Its neighbours move along."),
        });
    return commands;
}

} // namespace qorin
