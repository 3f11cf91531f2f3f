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

enum : std::uint16_t { VersionsTag = 0x804F, BoxTag = 0x8059 };

// A record of what one thing in the universe has.
template <std::uint16_t Tag, const auto& Fields, class Get>
ModelPart recordOf(std::string_view meaning, Get get)
{
    return {{Tag, meaning, holds::record<Fields>},
            [get](ModelWriter& writer, const QorUniverse& universe) {
                const auto record = writer.open(Tag);
                writeFields(writer, Fields, get(universe));
            },
            [get](ModelReader& reader, const StreamItem& record, QorUniverse& universe) {
                readFields(reader, Fields, record, get(universe));
            },
            [get](ModelReader& reader, const StreamItem& record, QorUniverse& universe) {
                readFieldsOver(reader, Fields, record, get(universe));
            }};
}

constexpr auto itself = [](auto& universe) -> auto& { return universe; };

using Versions = ModelReader::Versions;
const RecordField<Versions> VersionFields[] = {
    field<151>("version of the pixels", &Versions::pixels),
    field<176>("version of the rows of reals", &Versions::reals),
    field<177>("version of the rows of integers", &Versions::integers),
    field<182>("means nothing to a reader", &Versions::revision),
};

void writeVersions(ModelWriter& writer)
{
    const auto record = writer.open(VersionsTag);
    writeFields(writer, VersionFields, ModelReader::Latest);
}

void readVersions(ModelReader& reader, const StreamItem& record)
{
    readFields(reader, VersionFields, record, reader.versions);
}

const RecordField<QorUniverse> EventFields[] = {
    tooltip(),
    script<184>("runs when the model is opened", SceneEvent::Load),
    script<168>("runs on a click where no instance has a script for it", SceneEvent::Click),
    script<173>("runs there when a button is pressed", SceneEvent::MouseDown),
    script<186>("runs when the pointer leaves the background for an instance", SceneEvent::MouseOut),
    script<187>("runs when it comes back", SceneEvent::MouseOver),
    script<185>("runs when a button is released where no instance has a script for it", SceneEvent::MouseUp),
};

const RecordField<QorUniverse> PictureFields[] = {
    field<174>("whether files get the pictures themselves", &QorUniverse::getSavePictures,
               &QorUniverse::setSavePictures),
    field<152>("how good these are, from 0 to 10", &QorUniverse::getPicturesQuality,
               &QorUniverse::setPicturesQuality),
};

template <std::uint16_t Tag>
auto metadataText(std::string_view meaning, QorUniverse::MetadataText text)
{
    return field<Tag>(
        meaning, [text](const QorUniverse& universe) -> const Str& { return universe.getMetadata(text); },
        [text](QorUniverse& universe, const Str& value) { universe.setMetadata(text, value); });
}

const RecordField<QorUniverse> MetadataFields[] = {
    metadataText<0x806F>("who made it", QorUniverse::Creator),
    metadataText<0x8070>("when", QorUniverse::Date),
    metadataText<0x8071>("what it is", QorUniverse::Description),
    metadataText<0x8072>("who publishes it", QorUniverse::Publisher),
    metadataText<0x8073>("what others may do with it", QorUniverse::Rights),
    metadataText<0x8074>("its title", QorUniverse::Title),
};

using Settings = QorBackgroundSettings;
const RecordField<Settings> BackgroundFields[] = {
    field<102>(
        "0 shows the colour, 1 the picture, and 2 the picture all around",
        [](const Settings& background) { return static_cast<std::int32_t>(background.getStyle()); },
        [](Settings& background, std::int32_t style) {
            if (style >= Settings::PlainColor && style <= Settings::CubeMap)
                background.setStyle(static_cast<Settings::Style>(style));
        }),
    reference<103, QorColor>("", &Settings::getColor, &Settings::setColor),
    reference<22, QorPicture>("", &Settings::getPicture, &Settings::setPicture),
    field<35>("whether the pixels of the picture are blended", &Settings::hasPictureInterpolation,
              &Settings::setPictureInterpolation),
    field<106>("whether it lies on a plane that hides what is behind it", &Settings::hasBackPlane,
               &Settings::setBackPlane),
    field<104>("how far that plane is from the camera", &Settings::getBackPlaneDepth,
               &Settings::setBackPlaneDepth),
    field<117>("another kind of that plane, kept for other programs", &Settings::hasBackPlaneVariant,
               &Settings::setBackPlaneVariant),
    field<118>("kept for other programs, from -1000 to 1000", &Settings::getOffset, &Settings::setOffset),
    field<105>("how much the plane shines by itself, from 0 to 1", &Settings::getBackPlaneLuminosity,
               &Settings::setBackPlaneLuminosity),
};

constexpr ItemEntry CornersX{0x805A, "from the lower left one on, counter-clockwise; 1 is the view's width",
                             holds::reals};
constexpr ItemEntry CornersY{0x805B, "1 is its height", holds::reals};
using Corners = std::array<Vect2, 4>;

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
    const auto record = writer.open(BoxTag);
    writeFloats(writer, CornersX, x);
    writeFloats(writer, CornersY, y);
    writer.unsaid(Corners{box->getCorner(0), box->getCorner(1), box->getCorner(2), box->getCorner(3)});
}

void readSelectionBox(ModelReader& reader, const StreamItem& record)
{
    const auto x = readFloats(reader, record.find(CornersX), 4),
               y = readFloats(reader, record.find(CornersY), 4);
    if (!x || !y)
        return reader.universe.removeSelectionBox();
    SelectionBox& box = reader.universe.makeSelectionBox();
    const auto exact = reader.unsaid<Corners>(record);
    for (std::size_t i = 0; i < 4; ++i)
        box.setCorner(static_cast<int>(i), exact ? (*exact)[i] : Vect2{(*x)[i], (*y)[i]}, false);
}

} // namespace

ModelPart parts::versions()
{
    return makePart({VersionsTag, "versions", holds::record<VersionFields>}, writeVersions, readVersions);
}

ModelPart parts::events()
{
    return recordOf<0x807B, EventFields>("tooltip and scripts of the whole model", itself);
}

ModelPart parts::metadata()
{
    return setting(recordOf<0x8075, MetadataFields>("texts about the model", itself));
}

ModelPart parts::ownerPassword()
{
    return setting<QorUniverse>(field<0x8F07>("hash of the password that opens the model",
                                              &QorUniverse::getOwnerPasswordHash,
                                              &QorUniverse::setOwnerPasswordHash)
                                    .unless(""));
}

ModelPart parts::background()
{
    return recordOf<0x803C, BackgroundFields>(
        "background", [](auto& universe) -> auto& { return universe.background; });
}

ModelPart parts::selectionBox()
{
    return makePart(
        {BoxTag, "a region of the view that the user has marked", holds::record<CornersX, CornersY>},
        writeSelectionBox, readSelectionBox, readSelectionBox);
}

ModelPart parts::pictureSettings()
{
    return setting(recordOf<0x8050, PictureFields>("how pictures are saved", itself));
}

} // namespace qorin
