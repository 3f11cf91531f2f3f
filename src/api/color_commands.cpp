// The classes "Color", "ColorMap" and "ColorMapStrip".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "scene/qor_color_map.h"

namespace qorin {

namespace {

Str addColor(Call& call, const QorColor* source)
{
    UniList<QorColor>& colors = call.universe().colors;
    return formatElement(&colors.add("COLOR", source), colors);
}

Str addColorMap(Call& call, const QorColorMap* source)
{
    UniList<QorColorMap>& maps = call.universe().colorMaps;
    return formatElement(&maps.add("COLMAP", source), maps);
}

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

constexpr as::Element<QorColor> color = {"color", &QorUniverse::colors};

// No view takes a colour yet, so no drag begins and nothing is dropped.
Str refuseDrag(Call&, QorColor&) { return "0"; }

} // namespace

const CommandClass& colorCommands()
{
    static const ClassCommands<QorColor> commands = {
        "Color",
        selectNode(&QorUniverse::colors),
        {
            property("Name", as::text, &QorColor::getName, &QorColor::setName),
            property("RGB", as::vector3, &QorColor::getRGB, &QorColor::setRGB),
            elementFunction("Copy", "null",
                            [](Call& call, QorColor& source) { return addColor(call, &source); }),
            function("New", [](Call& call) { return addColor(call, nullptr); }),
            elementFunction("DragDrop", "0", refuseDrag),
            elementFunction("Drop", "0", refuseDrag),
        },
        collectionFunctions(&QorUniverse::colors),
    };
    return commands;
}

const CommandClass& colorMapCommands()
{
    static const ClassCommands<QorColorMap> commands = {
        "ColorMap",
        selectNode(&QorUniverse::colorMaps),
        {
            property("Name", as::text, &QorColorMap::getName, &QorColorMap::setName),
            elementFunction("Copy", "null",
                            [](Call& call, QorColorMap& source) { return addColorMap(call, &source); }),
            function("New", [](Call& call) { return addColorMap(call, nullptr); }),
        },
        collectionFunctions(&QorUniverse::colorMaps),
    };
    return commands;
}

const CommandClass& colorMapStripCommands()
{
    static const auto commands =
        ClassCommands<ColorStrip>(
            "ColorMapStrip", selectStrip,
            {
                property("MaxColor", color, &ColorStrip::getEndColor, &ColorStrip::setEndColor),
                property("MinColor", color, &ColorStrip::getStartColor, &ColorStrip::setStartColor),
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
                function("SetCurrent", setCurrentStrip),
            })
            .onlyWhen(currentMap);
    return commands;
}

} // namespace qorin
