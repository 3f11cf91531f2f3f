#include "files/import_options.h"
#include "files/three_ds_import.h"
#include "scene/background.h"
#include "scene/lighting.h"
#include "scene/qor_animation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"
#include "tests/files/foreign_files.h"
#include "tests/print_vectors.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace qorin {
namespace {

using Chunks = std::vector<Chunk3DS>;

Chunk3DS chunk(std::uint16_t id, const Chunks& inner = {}) { return Chunk3DS(id).add(inner); }

Chunk3DS fileOf(const Chunks& editor, const Chunks& keyframer = {})
{
    return chunk(0x4D4D, {chunk(0x3D3D, editor), chunk(0xB000, keyframer)});
}

template <class... Numbers>
Chunk3DS value(std::uint16_t id, const Numbers&... numbers)
{
    return Chunk3DS(id).put(numbers...);
}

Chunk3DS real(std::uint16_t id, const Vect3& v) { return value(id, v.x, v.y, v.z); }
Chunk3DS percentage(std::uint16_t id, int percent)
{
    return chunk(id, {value(0x0030, static_cast<std::int16_t>(percent))});
}

using Triangle = std::array<std::uint16_t, 3>;

template <class Item, class Put>
Chunk3DS listOf(std::uint16_t id, const std::vector<Item>& items, Put put)
{
    Chunk3DS list = value(id, static_cast<std::uint16_t>(items.size()));
    for (const Item& item : items)
        put(list, item);
    return list;
}

Chunk3DS points(const std::vector<Vect3>& positions)
{
    return listOf(0x4110, positions, [](Chunk3DS& list, const Vect3& p) { list.put(p.x, p.y, p.z); });
}
Chunk3DS texCoords(const std::vector<Vect2>& uvs)
{
    return listOf(0x4140, uvs, [](Chunk3DS& list, Vect2 uv) { list.put(uv.x, uv.y); });
}
Chunk3DS faces(const std::vector<Triangle>& triangles, const Chunks& inner = {})
{
    const auto put = [](Chunk3DS& list, const Triangle& triangle) {
        list.put(triangle[0], triangle[1], triangle[2], std::uint16_t{7});
    };
    return listOf(0x4120, triangles, put).add(inner);
}
Chunk3DS facesOf(const Str& material, const std::vector<std::uint16_t>& indices)
{
    Chunk3DS group = value(0x4130, material, static_cast<std::uint16_t>(indices.size()));
    for (const std::uint16_t index : indices)
        group.put(index);
    return group;
}
Chunk3DS axes(const Mat4& frame)
{
    Chunk3DS chunk(0x4160);
    for (const Vect3& row : {frame.linear.x, frame.linear.y, frame.linear.z, frame.origin})
        chunk.put(row.x, row.y, row.z);
    return chunk;
}

Chunk3DS named(const Str& name, const Chunks& inner) { return value(0x4000, name).add(inner); }
Chunk3DS mesh(const Str& name, const Chunks& inner) { return named(name, {chunk(0x4100, inner)}); }

// Two triangles of a square, whose sides are 10 long.
const std::vector<Vect3> Square = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
const std::vector<Triangle> Halves = {{0, 1, 2}, {0, 2, 3}};
Chunk3DS square(const Str& name) { return mesh(name, {points(Square), faces(Halves)}); }

Chunk3DS material(const Str& name, const Chunks& inner = {})
{
    return chunk(0xAFFF, {value(0xA000, name)}).add(inner);
}

Chunk3DS node(int id, int parent, const Str& name, const Chunks& inner = {})
{
    constexpr std::uint16_t NoFlags = 0;
    return Chunk3DS(0xB002)
        .add(value(0xB030, static_cast<std::uint16_t>(id)))
        .add(value(0xB010, name, NoFlags, NoFlags, static_cast<std::uint16_t>(parent)))
        .add(inner);
}

// The values of a key are a vector, or an angle with an axis.
using Keys = std::vector<std::pair<std::uint32_t, std::vector<float>>>;
Chunk3DS track(std::uint16_t id, const Keys& keys)
{
    Chunk3DS chunk = value(id, std::uint16_t{0}, 0, 0, static_cast<std::int32_t>(keys.size()));
    for (const auto& [frame, values] : keys) {
        chunk.put(frame, std::uint16_t{0x05}, 0.5f, 0.25f); // with tension and bias
        for (const float each : values)
            chunk.put(each);
    }
    return chunk;
}

struct PlainOptions : ThreeDSImportOptions {
    PlainOptions() { setMergeTriangles(false); }
};

std::unique_ptr<QorUniverse> import(const Str& file, const ThreeDSImportOptions& options = PlainOptions())
{
    return read3DS(file, "plan", "/models/", options);
}

// The vertices of all that an object shows, as they lie in the object.
std::vector<Vect3> seenPoints(const QorObject& object, const Mat4& placement = {})
{
    std::vector<Vect3> seen;
    if (object.getShape())
        for (const ShapeVertex& vertex : object.getShape()->getVertices())
            seen.push_back(vertex.position * placement);
    for (const SO& instance : object.getSOs())
        for (const Vect3& point : seenPoints(*instance.getObject(), instance.getMatrix() * placement))
            seen.push_back(point);
    return seen;
}

void expectNear(const std::vector<Vect3>& actual, const std::vector<Vect3>& expected)
{
    const auto areNear = [](const Vect3& a, const Vect3& b) { return vectorsNear(a, b, 1e-3f); };
    EXPECT_TRUE(std::equal(actual.begin(), actual.end(), expected.begin(), expected.end(), areNear))
        << testing::PrintToString(actual) << " instead of " << testing::PrintToString(expected);
}

TEST(ThreeDSImport, WantsItsOwnFilesOnly)
{
    EXPECT_FALSE(import(""));
    EXPECT_FALSE(import("MM\6"));
    EXPECT_FALSE(import(Str(chunk(0x3D3D, {square("Wall")}))));

    const auto empty = import(Str(chunk(0x4D4D)));
    ASSERT_TRUE(empty);
    EXPECT_EQ(empty->getName(), "/models/");
    EXPECT_EQ(empty->objects.getFirst()->getName(), "plan");
    EXPECT_EQ(empty->workLighting.getLights().count(), 1u);
}

// The points are those of the world, whatever axes a mesh has.
TEST(ThreeDSImport, LeavesMeshesWhereTheyStand)
{
    const Mat4 turned{{{0, 2, 0}, {0, 0, 2}, {2, 0, 0}}, {50, 60, 70}};
    const Mat4 mirrored{{{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {5, 0, 0}};
    const Mat4 flat{{{1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {5, 0, 0}};
    for (const Mat4& frame : {Mat4(), turned, mirrored, flat}) {
        const auto scene = import(fileOf({mesh("Wall", {points(Square), axes(frame), faces(Halves)})}));
        const QorObject& root = *scene->objects.getFirst();
        expectNear(seenPoints(root), Square);
        EXPECT_EQ(scene->shapes.getFirst()->isTwoSided(), frame == mirrored);
        EXPECT_TRUE(vectorsNear(root.getSOs().getFirst()->getPosition(), frame.origin, 1e-3f));
    }

    PlainOptions centered;
    centered.setCenterScene(true);
    expectNear(seenPoints(*import(fileOf({square("Wall")}), centered)->objects.getFirst()),
               {{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}});
}

// The halves have all their points for themselves.
TEST(ThreeDSImport, JoinsEqualPointsButNotAcrossASeam)
{
    const std::vector<Vect3> all = {Square[0], Square[1], Square[2], Square[0], Square[2], Square[3]};
    const std::vector<Triangle> halves = {{0, 1, 2}, {3, 4, 5}};
    const std::vector<Vect2> smooth = {{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}};
    std::vector<Vect2> seam = smooth;
    seam[3] = {0.5f, 0};
    const auto countVertices = [&](const Chunks& coordinates) {
        Chunks chunks = {points(all), faces(halves)};
        chunks.insert(chunks.end(), coordinates.begin(), coordinates.end());
        return import(fileOf({mesh("Wall", chunks)}))->shapes.getFirst()->getVertices().size();
    };
    EXPECT_EQ(countVertices({}), 4u);
    EXPECT_EQ(countVertices({texCoords(smooth)}), 4u);
    EXPECT_EQ(countVertices({texCoords(seam)}), 5u);
}

TEST(ThreeDSImport, GivesEachMaterialOfAMeshItsPart)
{
    const std::vector<Triangle> three = {{0, 1, 2}, {0, 2, 3}, {0, 1, 3}};
    const auto build = [&](const Chunks& groups) {
        return import(fileOf({material("Red"), material("Blue"),
                              mesh("Box", {points(Square), faces(three, groups)}), material("Late")}));
    };

    const auto single = build({facesOf("Red", {1}), facesOf("Late", {0}), facesOf("Blue", {})});
    const SO& box = *single->objects.getFirst()->getSOs().getFirst();
    EXPECT_EQ(box.getMaterial(), single->materials.getFirst());
    EXPECT_EQ(box.getObject()->getShape()->getFaces().size(), 3u);

    const auto parted = build({facesOf("Red", {1}), facesOf("Blue", {0, 9})});
    EXPECT_FALSE(parted->objects.findName("Box")->getShape());
    Str parts;
    for (const SO& part : parted->objects.findName("Box")->getSOs()) {
        EXPECT_EQ(part.getObject()->getShape()->getFaces().size(), 1u);
        parts += part.getObject()->getName() + ' ' + part.getMaterial()->getName() + '\n';
    }
    EXPECT_EQ(parts, "Box_mat1 Red\nBox_mat2 Blue\n");
}

// A roof whose halves bend by 90 degrees.
TEST(ThreeDSImport, SmoothsWhatTheFileOrTheUserWants)
{
    const std::vector<Vect3> roof = {{0, 0, 0}, {0, 9, 0}, {5, 0, 5}, {-5, 0, 5}};
    const auto isSmooth = [&](const Chunks& groups, const ThreeDSImportOptions& options) {
        const Chunk3DS halves = faces({{0, 2, 1}, {0, 1, 3}}, groups);
        return import(fileOf({mesh("Roof", {points(roof), halves})}), options)
            ->shapes.getFirst()
            ->hasSmoothing();
    };
    const Chunks together = {value(0x4150, 1, 3)}, apart = {value(0x4150, 1, 2)};
    PlainOptions automatic, wide;
    automatic.setAutoSmoothing(true);
    wide.setAutoSmoothing(true);
    wide.setSmoothingAngle(toRadians(100));
    EXPECT_FALSE(isSmooth({}, PlainOptions()));
    EXPECT_TRUE(isSmooth(together, PlainOptions()));
    EXPECT_FALSE(isSmooth(apart, PlainOptions()));
    EXPECT_FALSE(isSmooth(together, automatic));
    EXPECT_TRUE(isSmooth(apart, wide));
}

TEST(ThreeDSImport, TranslatesMaterials)
{
    const auto color = [](std::uint16_t id, const Vect3& rgb) { return chunk(id, {real(0x0010, rgb)}); };
    const auto scene = import(fileOf({
        material("Plain"),
        material("Glass", {color(0xA020, {0.5f, 0.25f, 0}), percentage(0xA050, 50), percentage(0xA040, 0)}),
        material("Paint",
                 {color(0xA020, {0.5f, 0.25f, 0}), color(0xA030, {0.2f, 0.2f, 0.5f}), percentage(0xA041, 40),
                  percentage(0xA040, 100), percentage(0xA084, 250), chunk(0xA081)}),
        material("White", {chunk(0xA020, {real(0x0010, {}), value(0x0011, '\xFF', '\xFF', '\xFF')}),
                           color(0xA030, {1, 1, 1}), percentage(0xA050, 30)}),
    }));
    using M = QorMaterial;
    struct Look {
        const char* name;
        std::optional<Vect3> diffuse, specular;
        float diffuseFactor, specularFactor, faceColorBias, roughness, transparency, emissive;
    };
    for (const Look& look :
         {Look{"Plain", Vect3{}, {}, 1, 0, 0, 10, 0, 0},
          Look{"Glass", Vect3{1, 0.5f, 0}, {}, 0.5f, 0, 0, 32.765f, 0.5f, 0},
          Look{"Paint", Vect3{0.5f, 0.25f, 0}, Vect3{0.2f, 0.2f, 0.5f}, 1, 0.4f, 1, 1.054f, 0, 1},
          Look{"White", {}, {}, 1, 1, 0, 10, 0.3f, 0}}) {
        SCOPED_TRACE(look.name);
        const M& material = *scene->materials.findName(look.name);
        const auto rgbOf = [&](M::ColorUse use) {
            const QorColor* const node = material.getColor(use);
            return node ? std::optional(node->getRGB()) : std::nullopt;
        };
        EXPECT_EQ(rgbOf(M::Ambient), Vect3());
        EXPECT_EQ(rgbOf(M::Diffuse), look.diffuse);
        EXPECT_EQ(rgbOf(M::Specular), look.specular);
        EXPECT_EQ(rgbOf(M::Reflected), look.specular);
        const MaterialValues& values = material.values();
        EXPECT_FLOAT_EQ(values.diffuse, look.diffuseFactor);
        EXPECT_FLOAT_EQ(values.specular, look.specularFactor);
        EXPECT_FLOAT_EQ(values.faceColorBias, look.faceColorBias);
        EXPECT_NEAR(toDegrees(values.roughness), look.roughness, 0.001f);
        EXPECT_FLOAT_EQ(values.transparency, look.transparency);
        EXPECT_FLOAT_EQ(values.emissive, look.emissive);
        EXPECT_EQ(values.reflection, 0);
        EXPECT_EQ(values.twoSided, look.name == Str("Paint"));
    }
}

TEST(ThreeDSImport, SharesColorsThatHardlyDiffer)
{
    const auto diffuse = [](float red) {
        return material("M", {chunk(0xA020, {real(0x0010, {red, 1, 1})})});
    };
    const auto scene = import(fileOf({diffuse(0.3f), diffuse(0.309f), diffuse(0.318f), diffuse(0.291f)}));
    Str colors;
    for (const QorMaterial& material : scene->materials)
        colors += material.getColor(QorMaterial::Diffuse)->getName() + ' ';
    EXPECT_EQ(colors, "color1 color1 color3 color1 "); // the second one is the black of the shadows
}

TEST(ThreeDSImport, NamesPicturesAsTheFileDoes)
{
    const auto map = [](std::uint16_t id, const Str& fileName, const Chunks& more) {
        return chunk(id, more).add(value(0xA300, fileName));
    };
    const Chunk3DS amount = value(0x0030, std::int16_t{60});
    const Str file = "maps\\Holz gr\xFCn.jpg", name = "maps\\Holz gr\xC3\xBCn.jpg";
    const auto scene = import(fileOf({
        material("All", {map(0xA200, file, {amount, value(0xA354, 2.0f), value(0xA356, -3.0f)}),
                         map(0xA230, file, {}), map(0xA220, "sky.jpg", {amount})}),
        material("None", {map(0xA200, file, {}), map(0xA220, "sky.jpg", {})}),
        value(0x1100, "sky.jpg"),
        chunk(0x1101),
    }));
    ASSERT_EQ(scene->pictures.count(), 2u);
    const QorPicture &wood = *scene->pictures.getFirst(), &sky = *scene->pictures.getLast();
    EXPECT_EQ(wood.getFileName(), name);
    EXPECT_EQ(scene->background.getPicture(), &sky);
    EXPECT_EQ(scene->background.getStyle(), QorBackgroundSettings::Picture);

    const QorMaterial &all = *scene->materials.getFirst(), &none = *scene->materials.getLast();
    const TextureSlot &texture = all.getSlot(QorMaterial::Texture),
                      &bumps = all.getSlot(QorMaterial::BumpMap);
    EXPECT_EQ(texture.picture, &wood);
    EXPECT_EQ(texture.scales, (Vect2{2, -3}));
    EXPECT_FALSE(texture.projected);
    EXPECT_FLOAT_EQ(all.values().textureAmount, 0.6f);
    EXPECT_EQ(bumps.picture, &wood);
    EXPECT_FLOAT_EQ(all.values().bumpiness, 0.02f);
    EXPECT_EQ(all.getReflectionMap(), &sky);
    EXPECT_FLOAT_EQ(all.values().reflection, 0.6f);
    EXPECT_FALSE(none.getSlot(QorMaterial::Texture).picture);
    EXPECT_FALSE(none.getReflectionMap());
}

TEST(ThreeDSImport, HidesMeshesButNoLights)
{
    const Chunk3DS wall = chunk(0x4100, {points(Square), faces(Halves)}), lamp = real(0x4600, {});
    const auto scene = import(fileOf({named("Both", {chunk(0x4010), wall, lamp, chunk(0x4012)})}));
    for (const QorObject& object : scene->objects) {
        EXPECT_EQ(object.hasFlag(QorObject::Hidden), object.getShape() != nullptr);
        EXPECT_EQ(object.hasFlag(QorObject::NoShadows), object.getShape() != nullptr);
    }
}

TEST(ThreeDSImport, PlacesLights)
{
    const auto light = [](const Str& name, const Vect3& place, const Chunks& inner) {
        return named(name, {real(0x4600, place).add(inner)});
    };
    const Chunk3DS ranged = chunk(0x4625), inner = value(0x4659, 3.0f), outer = value(0x465A, 30.0f);
    const auto scene = import(fileOf({
        square("Floor"),
        light("Lamp", {0, 0, 10}, {real(0x0010, {0.5f, 0.5f, 0}), value(0x465B, 4.0f), ranged, inner}),
        light("Spot", {0, 0, 100},
              {value(0x4610, 0.0f, 0.0f, 0.0f, 30.0f, 45.0f).add(chunk(0x4630)), ranged, inner, outer,
               chunk(0x4620)}),
        chunk(0x2100, {real(0x0010, {0.4f, 0.2f, 0.2f})}),
    }));
    const QorLightSource &lamp = *scene->lightSources.getFirst(), &spot = *scene->lightSources.getLast();
    EXPECT_EQ(lamp.getColor()->getRGB(), (Vect3{1, 1, 0}));
    EXPECT_FLOAT_EQ(lamp.getIntensity(), 2);
    EXPECT_FALSE(lamp.isDirectional());
    EXPECT_EQ(lamp.getAttenuation(), (QorLightSource::Attenuation{0, 2 * std::sqrt(300.0f), 1, 0, 0}));

    EXPECT_FALSE(spot.getColor());
    EXPECT_TRUE(spot.isDirectional() && spot.castsShadows() && !spot.isEnabled());
    EXPECT_FLOAT_EQ(spot.getAperture(), Pi / 4);
    EXPECT_TRUE(spot.hasFalloff());
    EXPECT_EQ(spot.getAttenuation(), (QorLightSource::Attenuation{3, 30, 0, 1, 0}));
    const SO& place = *scene->objects.findName("Spot")->getSOsShowingThis().front();
    EXPECT_EQ(place.getPosition(), (Vect3{0, 0, 100}));
    EXPECT_FLOAT_EQ(place.getSize(), 0.5f); // a twentieth of the floor
    EXPECT_TRUE(vectorsNear(eulerToFrameMatrix(place.getOrientation()).z, {0, 0, -1}, 1e-5f));

    EXPECT_EQ(scene->realLighting.getAmbientColor()->getRGB(), (Vect3{1, 0.5f, 0.5f}));
    EXPECT_FLOAT_EQ(scene->realLighting.getAmbientIntensity(), 0.4f);
}

// Each object with what it shows, and where.
Str outline(const QorObject& object)
{
    Str text = object.getName();
    if (object.getSOs().isEmpty())
        return text;
    text += '(';
    for (const SO& instance : object.getSOs())
        text += (text.back() == '(' ? "" : " ") + outline(*instance.getObject());
    return text + ')';
}

TEST(ThreeDSImport, BuildsTheHierarchy)
{
    constexpr int None = 0xFFFF;
    const Str dummy = "$$$DUMMY";
    const auto instanceName = [](const Str& name) { return value(0xB011, name); };
    const auto build = [](const Chunks& nodes) {
        const auto scene = import(fileOf({square("Body"), square("Wheel"), square("Unused")}, nodes));
        return outline(*scene->objects.getFirst());
    };
    EXPECT_EQ(build({}), "plan(Body Wheel Unused)");
    EXPECT_EQ(build({node(0, None, "Body"), node(1, 0, "Wheel"), node(2, 0, "Wheel")}),
              "plan(Body(Body_mesh Wheel Wheel))");
    EXPECT_EQ(build({node(0, None, dummy), node(1, 0, "Body"), node(2, None, dummy)}), "plan(DUMMY(Body))");
    EXPECT_EQ(build({node(7, None, "Wheel", {instanceName("Left")}),
                     node(8, None, "Wheel", {instanceName("Right")})}),
              "plan(Left(Wheel) Right(Wheel))");
    // In a circle, beside themselves, below nothing, and with the number that says that there is none.
    EXPECT_EQ(build({node(0, 1, dummy), node(1, 0, "Body"), node(2, 2, "Wheel")}),
              "plan(Body(DUMMY Body_mesh) Wheel(Wheel_mesh))");
    EXPECT_EQ(build({node(None, 77, "Body"), node(1, None, "Wheel")}), "plan(Body Wheel)");

    // Deeper than anybody can draw.
    Chunks chain;
    for (int i = 0; i < 300; ++i)
        chain.push_back(node(i, i - 1, dummy));
    EXPECT_EQ(import(fileOf({}, chain))->objects.getFirst()->getSOs().count(), 2u);
}

// The file turns clockwise: the same axes as those of the mesh are a turn by 240 degrees.
TEST(ThreeDSImport, PlacesNodesByTheirFirstKeys)
{
    const Mat4 turned{{{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}, {5, 6, 7}};
    const Chunk3DS wheel = mesh("Wheel", {points(Square), axes(turned), faces(Halves)});
    const Chunks place = {track(0xB020, {{0, {5, 6, 7}}}), track(0xB021, {{0, {toRadians(240), 1, 1, 1}}})};
    expectNear(seenPoints(*import(fileOf({wheel}, {node(0, 0xFFFF, "Wheel", place)}))->objects.getFirst()),
               Square);

    const Chunks pivot = {real(0xB013, {10, 0, 0}), track(0xB020, {{0, {1, 2, 3}}}),
                          track(0xB021, {{0, {2, 0, 0, 0}}}), track(0xB022, {{0, {2, 2, 2}}})};
    for (const Chunks& below : {Chunks(), Chunks{node(1, 0, "$$$DUMMY")}}) {
        Chunks nodes = {node(0, 0xFFFF, "Wall", pivot)};
        nodes.insert(nodes.end(), below.begin(), below.end());
        const auto scene = import(fileOf({square("Wall")}, nodes));
        expectNear(seenPoints(*scene->objects.getFirst()),
                   {{-19, 2, 3}, {1, 2, 3}, {1, 22, 3}, {-19, 22, 3}});
        EXPECT_FALSE(scene->animation.hasTracks());
    }
}

TEST(ThreeDSImport, MovesNodesFromKeyToKey)
{
    const Keys turns = {{0, {0, 0, 1, 0}},
                        {10, {toRadians(90), 0, 1, 0}},
                        {20, {toRadians(90), 0, 1, 0}},
                        {40, {toRadians(180), 0, 1, 0}}};
    const Keys ways = {{0, {1, 0, 0}}, {10, {2, 0, 0}}, {10, {9, 9, 9}}, {20, {4, 0, 0}}, {30, {NAN, 0, 0}}};
    PlainOptions centered;
    centered.setCenterScene(true);
    const auto scene = import(
        fileOf({square("Wheel")}, {value(0xB008, 5, 40), value(0xB009, 10),
                                   node(0, 0xFFFF, "Wheel", {track(0xB020, ways), track(0xB021, turns)})}),
        centered);
    QorAnimation& animation = scene->animation;
    EXPECT_EQ(animation.getFirstFrame(), 5);
    EXPECT_EQ(animation.getLastFrame(), 40);
    EXPECT_EQ(animation.getCurrentFrame(), 10);

    SO& wheel = *scene->objects.findName("Wheel")->getSOsShowingThis().front();
    EXPECT_EQ(wheel.animatedPosition().getTrack()->keys.size(), 2u);
    const Vect3 start = wheel.getPosition();
    EXPECT_EQ(start, (Vect3{-5, -5, 0})); // the middle of the square has come to the origin
    for (int frame = 0; frame <= 40; frame += 5) {
        animation.showFrame(frame);
        const float way = frame <= 10 ? frame * 0.1f : std::min(frame * 0.2f - 1, 3.0f);
        EXPECT_TRUE(vectorsNear(wheel.getPosition(), start + Vect3{way, 0, 0}, 1e-4f)) << frame;
        const Mat3 turn = axisAngleToMatrix(toRadians(9) * static_cast<float>(frame), {0, 1, 0});
        EXPECT_TRUE(matricesNear(eulerToFrameMatrix(wheel.getOrientation()), turn, 1e-4f)) << frame;
    }
}

TEST(ThreeDSImport, OpensAtAFrameThatThereIs)
{
    for (const auto& [said, frame] : {std::pair{28800, 300}, std::pair{0, 5}, std::pair{-1, 300}}) {
        const auto scene = import(fileOf({square("Wheel")}, {value(0xB009, said), value(0xB008, 5, 300)}));
        EXPECT_EQ(scene->animation.getCurrentFrame(), frame);
    }
}

// About the axes of what holds the node, and not about its own, which have turned with it.
TEST(ThreeDSImport, TurnsOnFromKeyToKey)
{
    const auto turn = [](float degrees, const Vect3& axis) {
        return std::vector<float>{toRadians(degrees), axis.x, axis.y, axis.z};
    };
    const Vect3 x{1, 0, 0}, z{0, 0, 1};
    const Keys keys = {{0, turn(30, x)},    {10, turn(90, z)},     {20, turn(90, {})},
                       {20, turn(45, z)},   {30, turn(NAN, x)},    {40, turn(-60, x)},
                       {100, turn(720, z)}, {101, turn(1e9f, {})}, {102, turn(-270, x)}};
    const auto scene = import(fileOf({square("Wheel")}, {node(0, 0xFFFF, "Wheel", {track(0xB021, keys)})}));
    SO& wheel = *scene->objects.findName("Wheel")->getSOsShowingThis().front();
    const Mat3 first = axisAngleToMatrix(toRadians(30), x),
               second = first * axisAngleToMatrix(toRadians(90), z),
               third = second * axisAngleToMatrix(toRadians(-60), x);
    const auto later = [&](float degrees) { return third * axisAngleToMatrix(toRadians(degrees), z); };
    const std::pair<int, Mat3> cases[] = {{0, first},
                                          {10, second},
                                          {20, second},
                                          {30, second},
                                          {40, third},
                                          {55, later(180)},
                                          {70, later(360)},
                                          {85, later(540)},
                                          {100, third},
                                          {101, third},
                                          {102, third * axisAngleToMatrix(toRadians(90), x)}};
    for (const auto& [frame, expected] : cases) {
        scene->animation.showFrame(frame);
        EXPECT_TRUE(matricesNear(eulerToFrameMatrix(wheel.getOrientation()), expected, 1e-4f)) << frame;
    }
}

// Of the walls, one comes after the other, and each face for itself. The nodes behind them say nothing new.
TEST(ThreeDSImport, ShowsWhatIsLeftOfACutFile)
{
    const Str file =
        fileOf({square("Near"), square("Far")}, {node(0, 0xFFFF, "Near"), node(1, 0xFFFF, "Far")});
    std::vector<std::size_t> counts;
    for (std::size_t length = 6; length <= file.size(); ++length) {
        const auto scene = import(file.substr(0, length));
        ASSERT_TRUE(scene);
        const std::size_t count = seenPoints(*scene->objects.getFirst()).size();
        if (counts.empty() || count != counts.back())
            counts.push_back(count);
    }
    EXPECT_EQ(counts, (std::vector<std::size_t>{0, 3, 4, 7, 8}));
}

// A mesh of thousands of parts, which thousands of nodes show.
TEST(ThreeDSImport, OpensAlsoWhatNobodyCanDraw)
{
    constexpr int Many = 5000;
    const Chunks parts(Many, facesOf("Red", {0})), nodes(Many, node(0, 0xFFFF, "Box"));
    const Chunks editor = {material("Red"), mesh("Box", {points(Square), faces(Halves, parts)})};
    EXPECT_TRUE(import(fileOf(editor, nodes)));
}

// Each of them spoils itself at most; the wall behind them stands.
TEST(ThreeDSImport, LeavesOutWhatCannotBeUsed)
{
    const float none = NAN;
    const Chunk3DS tooMany = value(0x4110, std::uint16_t{60000}, 1.0f);
    std::vector<Vect3> endless = Square;
    endless[3].z = INFINITY;
    const Chunks bad = {
        mesh("NoFaces", {points(Square)}),
        mesh("FewPoints", {tooMany, faces(Halves)}),
        mesh("FewFaces", {points(Square), value(0x4120, std::uint16_t{60000}, 0, 0)}),
        mesh("BadCorners", {points(Square), faces({{0, 1, 4}, {0, 1, 65535}})}),
        mesh("Endless", {points({endless[3], endless[3], endless[3]}), faces({{0, 1, 2}})}),
        named("Light", {real(0x4600, {0, none, 0})}),
        named("Light", {value(0x4600, 1.0f)}),
    };
    for (const Chunk3DS& each : bad) {
        const auto scene = import(fileOf({each, square("Wall")}));
        ASSERT_TRUE(scene);
        EXPECT_EQ(outline(*scene->objects.getFirst()), "plan(Wall)");
        EXPECT_EQ(scene->objects.count(), 2u);
    }

    // Half of this one is sound, and the second of its lists counts.
    const auto half = import(fileOf({mesh("Half", {points(endless), faces({{0, 1, 3}}), faces(Halves)})}));
    expectNear(seenPoints(*half->objects.getFirst()), {Square[0], Square[1], Square[2]});

    // A chunk that is longer than its holder ends only that one.
    const Str liar = Str(value(0x4110, 0, 0)).replace(2, 1, "\x7F");
    Chunk3DS holder(0x4100);
    for (const char byte : liar)
        holder.put(byte);
    EXPECT_EQ(outline(*import(fileOf({named("Liar", {holder}), square("Wall")}))->objects.getFirst()),
              "plan(Wall)");
}

} // namespace
} // namespace qorin
