#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/qor_color.h"
#include "scene/qor_color_map.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { ColorList = 0x800B, ColorRecord = 0x8002, MapList = 0x800C, MapRecord = 0x8003 };

const RecordField<QorColor> ColorFields[] = {
    field<33>("red, green and blue, from 0 to 1", &QorColor::getRGB, &QorColor::setRGB),
};

struct StoredStrip {
    float start = 0, end = 0;
    QorColor *startColor = nullptr, *endColor = nullptr;
};
const RecordField<StoredStrip> StripFields[] = {
    field<6>("the value from 0 to 1 where it begins", &StoredStrip::start),
    field<7>("the value where it ends", &StoredStrip::end),
    reference<8>("its colour where it begins; black without one", &StoredStrip::startColor),
    reference<9>("its colour where it ends", &StoredStrip::endColor),
};
constexpr std::uint16_t StripRecord = 0x8015;
constexpr ItemEntry Strips{0x8014, "from low values to high ones", holds::records<StripRecord, StripFields>};

// Older files say once for all strips which colour an end has that names none.
constexpr std::uint16_t CommonColor = 5;

void writeColor(ModelWriter& writer, const QorColor& color) { writeFields(writer, ColorFields, color); }

void readColor(ModelReader& reader, const StreamItem& record, QorColor& color)
{
    color.setRGB({}); // unless the record has another one
    readFields(reader, ColorFields, record, color);
}

void writeColorMap(ModelWriter& writer, const QorColorMap& map)
{
    const auto strips = writer.open(Strips);
    for (const ColorStrip& strip : map.getStrips()) {
        const auto record = writer.open(StripRecord);
        writeFields(
            writer, StripFields,
            StoredStrip{strip.getStart(), strip.getEnd(), strip.getStartColor(), strip.getEndColor()});
    }
    writer.unsaid(placeOf(map.getCurrentStrip(), map.getStrips()));
}

void readColorMap(ModelReader& reader, const StreamItem& record, QorColorMap& map)
{
    QorColor* const commonColor = reader.find<QorColor>(record.find(CommonColor));
    const StreamItem strips = record.find(Strips);
    reader.records(strips, StripRecord, [&](const StreamItem& item) {
        StoredStrip strip{.startColor = commonColor, .endColor = commonColor};
        readFields(reader, StripFields, item, strip);
        map.addStrip(strip.start, strip.end, strip.startColor, strip.endColor);
    });
    if (const auto current = reader.unsaid<Place>(strips))
        map.setCurrentStrip(map.getStrips().nodeAt(*current));
}

} // namespace

NodeRecord records::color() { return nodeRecord<QorColor, writeColor, readColor>; }
NodeRecord records::colorMap() { return nodeRecord<QorColorMap, writeColorMap, readColorMap>; }

ModelPart parts::colors()
{
    return makePart({ColorList, "colours", holds::records<ColorRecord, ModelWriter::Name, ColorFields>},
                    writeNodes<ColorList, ColorRecord, &QorUniverse::colors, writeColor>,
                    readNodes<ColorRecord, &QorUniverse::colors, readColor>);
}

ModelPart parts::colorMaps()
{
    return makePart({MapList, "colour maps", holds::records<MapRecord, ModelWriter::Name, Strips>},
                    writeNodes<MapList, MapRecord, &QorUniverse::colorMaps, writeColorMap>,
                    readNodes<MapRecord, &QorUniverse::colorMaps, readColorMap>);
}

} // namespace qorin
