// The classes "Color", "ColorMap" and "ColorMapStrip".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "scene/qor_color_map.h"

namespace qorin {

namespace {

// Strips are those of the current map. Without one, their statements do nothing.
QorColorMap* currentMap(Call& call) { return call.universe().colorMaps.getCurrent(); }

ColorStrip* selectStrip(Call& call)
{
    QorColorMap& map = *currentMap(call);
    return call.position > 0 ? map.getStrips().nodeAt(static_cast<std::size_t>(call.position))
                             : map.getCurrentStrip();
}

Str formatStrip(const QorColorMap& map, const ColorStrip* strip)
{
    return formatElement(strip, map.getStrips());
}

void setRange(ColorStrip& strip, Vect2 range)
{
    strip.setStart(range.x);
    strip.setEnd(range.y);
}

Str removeStrip(Call& call, ColorStrip& strip)
{
    currentMap(call)->removeStrip(strip);
    return "1";
}

Str setCurrentStrip(Call& call)
{
    QorColorMap& map = *currentMap(call);
    const std::optional<ColorStrip*> strip = parseElement(call, map.getStrips());
    if (strip)
        map.setCurrentStrip(*strip);
    return success(strip.has_value());
}

} // namespace

const CommandClass& colorCommands()
{
    static const auto commands =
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
    static const auto commands = nodeClass("ColorMap", &QorUniverse::colorMaps, "COLMAP");
    return commands;
}

const CommandClass& colorMapStripCommands()
{
    static const auto commands =
        ClassCommands<ColorStrip>(
            "ColorMapStrip[index]", selectStrip,
            {
                property("MaxColor", as::color, &ColorStrip::getEndColor, &ColorStrip::setEndColor),
                property("MinColor", as::color, &ColorStrip::getStartColor, &ColorStrip::setStartColor),
                property(
                    "Range", as::vector2,
                    [](ColorStrip& strip) {
                        return Vect2{strip.getStart(), strip.getEnd()};
                    },
                    setRange),
                elementFunction("Delete", "0", removeStrip),
                function("GetCount",
                         [](Call& call) {
                             return intToText(static_cast<int>(currentMap(call)->getStrips().count()));
                         }),
                function("GetCurrent",
                         [](Call& call) {
                             return formatStrip(*currentMap(call), currentMap(call)->getCurrentStrip());
                         }),
                function("New",
                         [](Call& call) {
                             return formatStrip(*currentMap(call), &currentMap(call)->splitLastStrip());
                         }),
                function("SetCurrent index", setCurrentStrip),
            })
            .onlyWhen(currentMap);
    return commands;
}

} // namespace qorin
