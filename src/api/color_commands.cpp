// The classes "Color", "ColorMap" and "ColorMapStrip".
#include "api/command_classes.h"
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
    static const CommandClass commands =
        nodeClass("Color", &QorUniverse::colors, "COLOR",
                  {
                      property("RGB", as::vector3, &QorColor::getRGB, &QorColor::setRGB),
                      elementFunction("DragDrop", "0", refuseDrag),
                      elementFunction("Drop x,y", "0", refuseDrag),
                  });
    return commands;
}

const CommandClass& colorMapCommands()
{
    static const CommandClass commands = nodeClass("ColorMap", &QorUniverse::colorMaps, "COLMAP");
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
    };
    static const CommandClass commands =
        partClass("ColorMapStrip", strips,
                  {
                      property("MaxColor", as::color, &ColorStrip::getEndColor, &ColorStrip::setEndColor),
                      property("MinColor", as::color, &ColorStrip::getStartColor, &ColorStrip::setStartColor),
                      property(
                          "Range", as::vector2,
                          [](ColorStrip& strip) {
                              return Vect2{strip.getStart(), strip.getEnd()};
                          },
                          setRange),
                  });
    return commands;
}

} // namespace qorin
