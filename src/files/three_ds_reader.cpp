#include "files/three_ds_reader.h"

#include "files/import_options.h"
#include "scene/background.h"
#include "scene/lighting.h"
#include "scene/preparation.h"
#include "scene/qor_animation.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t {
    Editor = 0x3D3D,
    BackgroundPicture = 0x1100,
    UseBackgroundPicture = 0x1101,
    BackgroundColor = 0x1200,
    UseBackgroundColor = 0x1201,
    AmbientLight = 0x2100,
    MaterialEntry = 0xAFFF,
    NamedObject = 0x4000,
    Hidden = 0x4010,
    CastsNoShadows = 0x4012,
    TriangleMesh = 0x4100,
    LightEntry = 0x4600,
    Keyframer = 0xB000,
    Segment = 0xB008,
    CurrentFrame = 0xB009,
    ObjectNode = 0xB002
};

int readFrameNumber(ThreeDSChunk& chunk)
{
    return static_cast<int>(
        std::min<std::uint32_t>(chunk.read<std::uint32_t>(), QorAnimation::LastPossibleFrame));
}

} // namespace

ThreeDSReader::ThreeDSReader(QorUniverse& universe, std::string_view name,
                             const ThreeDSImportOptions& options)
    : universe_(universe),
      options_(options),
      root_(universe.objects.add(name))
{
}

void ThreeDSReader::read(ThreeDSChunk& file)
{
    file.forEachInside([&](ThreeDSChunk& chunk) {
        if (chunk.getId() == Editor)
            readEditor(chunk);
        else if (chunk.getId() == Keyframer)
            readKeyframer(chunk);
    });
    buildHierarchy();
    if (nodes_.empty() || file.isCut())
        placeMeshes();
    if (options_.getCenterScene())
        root_.move(root_.movementToOrigin());
    finishLights();

    const WorkLighting& lighting = universe_.workLighting;
    addDefaultDirLight(universe_, lighting.getSaturation() - lighting.getAmbientIntensity());
    universe_.background.setBackPlaneDepth(3 * root_.computeBox(false).cornerRadius());
}

void ThreeDSReader::readEditor(ThreeDSChunk& editor)
{
    QorBackgroundSettings& background = universe_.background;
    editor.forEachInside([&](ThreeDSChunk& chunk) {
        switch (chunk.getId()) {
        case BackgroundPicture:
            background.setPicture(pictureOf(chunk.readText()));
            break;
        case UseBackgroundPicture:
            background.setStyle(QorBackgroundSettings::Picture);
            break;
        case BackgroundColor:
            if (const std::optional<Vect3> rgb = chunk.readColor())
                background.setColor(&colorNode(*rgb));
            break;
        case UseBackgroundColor:
            background.setStyle(QorBackgroundSettings::PlainColor);
            break;
        case AmbientLight:
            if (const std::optional<Vect3> rgb = chunk.readColor()) {
                const StrongColor ambient = strongColor(*rgb);
                universe_.realLighting.setAmbientColor(ambient.color);
                universe_.realLighting.setAmbientIntensity(ambient.intensity);
            }
            break;
        case MaterialEntry:
            readMaterial(chunk);
            break;
        case NamedObject:
            readNamedObject(chunk);
            break;
        }
    });
}

void ThreeDSReader::readNamedObject(ThreeDSChunk& chunk)
{
    const Str name = chunk.readText();
    QorObject* mesh = nullptr;
    bool isHidden = false, castsNoShadows = false;
    chunk.forEachInside([&](ThreeDSChunk& inner) {
        switch (inner.getId()) {
        case TriangleMesh:
            mesh = readMesh(inner, name);
            break;
        case LightEntry:
            readLight(inner, name);
            break;
        case Hidden:
            isHidden = true;
            break;
        case CastsNoShadows:
            castsNoShadows = true;
            break;
        }
    });
    if (mesh) {
        mesh->setFlag(QorObject::Hidden, isHidden);
        mesh->setFlag(QorObject::NoShadows, castsNoShadows);
    }
}

void ThreeDSReader::readKeyframer(ThreeDSChunk& keyframer)
{
    QorAnimation& animation = universe_.animation;
    keyframer.forEachInside([&](ThreeDSChunk& chunk) {
        switch (chunk.getId()) {
        case Segment:
            animation.setFirstFrame(readFrameNumber(chunk));
            animation.setLastFrame(readFrameNumber(chunk));
            break;
        case CurrentFrame:
            animation.setCurrentFrame(readFrameNumber(chunk));
            break;
        case ObjectNode:
            readObjectNode(chunk);
            break;
        }
    });
    // Some files say another time than a frame. A key that is recorded there would make the animation that
    // long.
    animation.setCurrentFrame(
        std::clamp(animation.getCurrentFrame(), animation.getFirstFrame(), animation.getLastFrame()));
}

} // namespace qorin
