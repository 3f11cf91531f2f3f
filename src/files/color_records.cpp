#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/qor_color.h"
#include "scene/qor_color_map.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t {
    ColorList = 0x800B,
    ColorRecord = 0x8002,
    MapList = 0x800C,
    MapRecord = 0x8003,
    Strips = 0x8014,
    StripRecord = 0x8015
};

const RecordField<QorColor> ColorFields[] = {field<33>(&QorColor::getRGB, &QorColor::setRGB)};

// Older files say once for all strips which colour an end has that names none.
constexpr std::uint16_t CommonColor = 5;

void readStrip(ModelReader& reader, const StreamItem& record, QorColorMap& map, QorColor* commonColor)
{
    float start = 0, end = 0;
    QorColor *startColor = nullptr, *endColor = nullptr;
    for (const StreamItem& item : record.items()) {
        switch (item.id) {
        case 6:
            start = item.as<float>().value_or(start);
            break;
        case 7:
            end = item.as<float>().value_or(end);
            break;
        case 8:
            startColor = reader.find<QorColor>(item);
            break;
        case 9:
            endColor = reader.find<QorColor>(item);
            break;
        }
    }
    map.addStrip(start, end, startColor ? startColor : commonColor, endColor ? endColor : commonColor);
}

} // namespace

void writeColors(ModelWriter& writer)
{
    writer.nodes(ColorList, ColorRecord, writer.universe.colors,
                 [&](const QorColor& color) { writeFields(writer, ColorFields, color); });
}

void readColors(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, ColorRecord, reader.universe.colors, [&](QorColor& color, const StreamItem& record) {
        color.setRGB({}); // unless the record has another one
        readFields(reader, ColorFields, record, color);
    });
}

void writeColorMaps(ModelWriter& writer)
{
    writer.nodes(MapList, MapRecord, writer.universe.colorMaps, [&](const QorColorMap& map) {
        const auto strips = writer.open(Strips);
        for (const ColorStrip& strip : map.getStrips()) {
            const auto record = writer.open(StripRecord);
            writer.value<6>(strip.getStart());
            writer.value<7>(strip.getEnd());
            writer.reference<8>(strip.getStartColor());
            writer.reference<9>(strip.getEndColor());
        }
        writer.unsaid(placeOf(map.getCurrentStrip(), map.getStrips()));
    });
}

void readColorMaps(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, MapRecord, reader.universe.colorMaps, [&](QorColorMap& map, const StreamItem& record) {
        QorColor* const commonColor = reader.find<QorColor>(record.find(CommonColor));
        const StreamItem strips = record.find(Strips);
        reader.records(strips, StripRecord,
                       [&](const StreamItem& strip) { readStrip(reader, strip, map, commonColor); });
        if (const auto current = reader.unsaid<Place>(strips))
            map.setCurrentStrip(map.getStrips().nodeAt(*current));
    });
}

} // namespace qorin
