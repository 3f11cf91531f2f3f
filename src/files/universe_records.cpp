// What belongs to a universe as a whole, but for its light and its animation.
#include "files/event_fields.h"
#include "files/node_records.h"
#include "files/number_arrays.h"
#include "scene/background.h"
#include "scene/qor_color.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "scene/selection_box.h"

namespace qorin {

namespace {

enum : std::uint16_t {
    Versions = 0x804F,
    FileVersion = 151,
    FloatArrayVersion = 176,
    IntArrayVersion = 177,
    Revision = 182,

    Events = 0x807B,
    Metadata = 0x8075,
    Background = 0x803C,
    PictureSettings = 0x8050,
    Box = 0x8059,
    CornersX = 0x805A,
    CornersY = 0x805B
};

constexpr int FirstText = 0x806F; // of the metadata

const RecordField<QorUniverse> ScriptFields[] = {
    script<184>(SceneEvent::Load),     script<168>(SceneEvent::Click),     script<173>(SceneEvent::MouseDown),
    script<186>(SceneEvent::MouseOut), script<187>(SceneEvent::MouseOver), script<185>(SceneEvent::MouseUp),
};

const RecordField<QorUniverse> PictureFields[] = {
    field<174>(&QorUniverse::getSavePictures, &QorUniverse::setSavePictures),
    field<152>(&QorUniverse::getPicturesQuality, &QorUniverse::setPicturesQuality),
};

using Settings = QorBackgroundSettings;
const RecordField<Settings> BackgroundFields[] = {
    field<102>([](const Settings& background) { return static_cast<std::int32_t>(background.getStyle()); },
               [](Settings& background, std::int32_t style) {
                   if (style >= Settings::PlainColor && style <= Settings::CubeMap)
                       background.setStyle(static_cast<Settings::Style>(style));
               }),
    reference<103, QorColor>(&Settings::getColor, &Settings::setColor),
    reference<22, QorPicture>(&Settings::getPicture, &Settings::setPicture),
    field<35>(&Settings::hasPictureInterpolation, &Settings::setPictureInterpolation),
    field<106>(&Settings::hasBackPlane, &Settings::setBackPlane),
    field<104>(&Settings::getBackPlaneDepth, &Settings::setBackPlaneDepth),
    field<117>(&Settings::hasBackPlaneVariant, &Settings::setBackPlaneVariant),
    field<118>(&Settings::getOffset, &Settings::setOffset),
    field<105>(&Settings::getBackPlaneLuminosity, &Settings::setBackPlaneLuminosity),
};

using Corners = std::array<Vect2, 4>;

} // namespace

void writeVersions(ModelWriter& writer)
{
    const auto record = writer.open(Versions);
    writer.value<FileVersion>(std::int32_t{3});
    writer.value<FloatArrayVersion>(std::int32_t{2});
    writer.value<IntArrayVersion>(std::int32_t{2});
    writer.value<Revision>(std::int32_t{2});
}

void readVersions(ModelReader& reader, const StreamItem& record)
{
    const auto version = [&](std::uint16_t id) { return record.find(id).as<std::int32_t>().value_or(1); };
    reader.fileVersion = version(FileVersion);
    reader.floatArrayVersion = version(FloatArrayVersion);
    reader.intArrayVersion = version(IntArrayVersion);
}

void writeUniverseEvents(ModelWriter& writer)
{
    const auto record = writer.open(Events);
    if (!writer.universe.getTooltip().empty())
        writer.text(TooltipChunk, writer.universe.getTooltip());
    writeFields(writer, ScriptFields, writer.universe);
}

void readUniverseEvents(ModelReader& reader, const StreamItem& record)
{
    reader.universe.setTooltip(record.find(TooltipChunk).text());
    readFields(reader, ScriptFields, record, reader.universe);
}

void writeMetadata(ModelWriter& writer)
{
    const auto record = writer.open(Metadata);
    for (int i = 0; i < QorUniverse::MetadataCount; ++i)
        writer.text(static_cast<std::uint16_t>(FirstText + i),
                    writer.universe.getMetadata(static_cast<QorUniverse::MetadataText>(i)));
}

void readMetadata(ModelReader& reader, const StreamItem& record)
{
    for (const StreamItem& item : record.items())
        if (item.id >= FirstText && item.id < FirstText + QorUniverse::MetadataCount)
            reader.universe.setMetadata(static_cast<QorUniverse::MetadataText>(item.id - FirstText),
                                        item.text());
}

void writeBackground(ModelWriter& writer)
{
    const auto record = writer.open(Background);
    writeFields(writer, BackgroundFields, writer.universe.background);
}

void readBackground(ModelReader& reader, const StreamItem& record)
{
    readFields(reader, BackgroundFields, record, reader.universe.background);
}

void writeSelectionBox(ModelWriter& writer)
{
    const SelectionBox* const box = writer.universe.getSelectionBox();
    if (!box)
        return;
    std::array<float, 4> x, y;
    for (int i = 0; i < 4; ++i) {
        x[static_cast<std::size_t>(i)] = box->getCorner(i).x;
        y[static_cast<std::size_t>(i)] = box->getCorner(i).y;
    }
    const auto record = writer.open(Box);
    writeFloats(writer, CornersX, x);
    writeFloats(writer, CornersY, y);
    writer.unsaid(Corners{box->getCorner(0), box->getCorner(1), box->getCorner(2), box->getCorner(3)});
}

void readSelectionBox(ModelReader& reader, const StreamItem& record)
{
    const auto x = readFloats(reader, record.find(CornersX), 4),
               y = readFloats(reader, record.find(CornersY), 4);
    if (!x || !y)
        return;
    SelectionBox& box = reader.universe.makeSelectionBox();
    const auto exact = reader.unsaid<Corners>(record);
    for (std::size_t i = 0; i < 4; ++i)
        box.setCorner(static_cast<int>(i), exact ? (*exact)[i] : Vect2{(*x)[i], (*y)[i]}, false);
}

void writePictureSettings(ModelWriter& writer)
{
    const auto record = writer.open(PictureSettings);
    writeFields(writer, PictureFields, writer.universe);
}

void readPictureSettings(ModelReader& reader, const StreamItem& record)
{
    readFields(reader, PictureFields, record, reader.universe);
}

} // namespace qorin
