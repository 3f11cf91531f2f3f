#include "scene/lighting.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/mesh/smoothing.h"
#include "scene/multiverse.h"
#include "scene/preparation.h"
#include "scene/qor_light_source.h"
#include "tests/render/stored_pictures.h"
#include "wall.h"

#include <gmock/gmock.h>

#include <functional>
#include <random>

namespace qorin {
namespace {

// The wall in a dark room. A lamp hangs five away from its middle, a little to the side: what stands before
// the lamp is not seen there, and 0.8 of the light arrives.
class LitWall : public Wall {
public:
    LitWall()
    {
        request.shading = Shading::Realistic;
        universe.realLighting.setAmbientIntensity(0);
        material->setEmissive(0);
        material->setDiffuse(1);
    }

    QorLightSource& addLamp(const Mat4& place = {{}, {4, 0, 3}}, QorObject* holder = nullptr)
    {
        QorLightSource& lamp = universe.lightSources.add("Lamp");
        lamp.setSoftness(0);
        QorObject& fitting = universe.objects.add("Lamp");
        fitting.setLightSource(&lamp);
        (holder ? holder : scene)->createSOWithFrame(place, &fitting);
        return lamp;
    }

    QorColor* color(const Vect3& rgb)
    {
        QorColor& color = universe.colors.add("Colour");
        color.setRGB(rgb);
        return &color;
    }

    // A square of 0.8 half way to the lamp.
    QorMaterial& addScreen()
    {
        QorMaterial& surface = universe.materials.add("Screen");
        screen = scene->createSO(object);
        screen->setPosition({2, 0, 1.5f});
        screen->setSize(0.4f);
        screen->setMaterial(&surface);
        return surface;
    }

    SO* screen = nullptr;
};

// Whether a straight line goes through the cube of this half size around the origin.
bool crossesBox(const Vect3& from, const Vect3& to, float halfSize)
{
    float first = 0, last = 1;
    for (int axis = 0; axis < 3; ++axis) {
        const float a = (-halfSize - from[axis]) / (to[axis] - from[axis]),
                    b = (halfSize - from[axis]) / (to[axis] - from[axis]);
        first = std::max(first, std::min(a, b));
        last = std::min(last, std::max(a, b));
    }
    return first < last;
}

struct Case {
    const char* name;
    void (*prepare)(LitWall&);
    int red, green, blue;
};

// Turned so that the lamp's third axis points from the usual place to the middle of the wall, and further by
// an angle.
Mat4 aimed(float angle = 0)
{
    const Vect3 ahead = normalised(Vect3{-4, 0, -3}), up{0, 1, 0}, across = cross(up, ahead);
    return {{across, ahead * -std::sin(angle) + up * std::cos(angle),
             ahead * std::cos(angle) + up * std::sin(angle)},
            {4, 0, 3}};
}

const Case cases[] = {
    {"NoLight", [](LitWall&) {}, 0, 0, 0},
    {"Glow", [](LitWall& w) { w.material->setEmissive(0.5f); }, 127, 127, 127},
    {"Ambient",
     [](LitWall& w) {
         w.universe.realLighting.setAmbientIntensity(0.5f);
         w.universe.realLighting.setAmbientColor(w.color({1, 0.5f, 0}));
         w.material->setAmbient(1);
     },
     127, 63, 0},
    {"AmbientInItsOwnColour",
     [](LitWall& w) {
         w.universe.realLighting.setAmbientIntensity(1);
         w.material->setAmbient(1);
         w.material->setColor(QorMaterial::Diffuse, w.color({0, 0, 1}));
         w.material->setColor(QorMaterial::Ambient, w.color({1, 0, 0}));
     },
     255, 0, 0},
    {"Lamp",
     [](LitWall& w) {
         w.addLamp().setColor(w.color({1, 0.5f, 0}));
     },
     204, 102, 0},
    {"LampSwitchedOff", [](LitWall& w) { w.addLamp().setEnabled(false); }, 0, 0, 0},
    {"LampOutOfRange",
     [](LitWall& w) {
         w.addLamp().setAttenuation({0, 4.9f, 1, 0, 0});
     },
     0, 0, 0},
    {"LampWithoutRange",
     [](LitWall& w) {
         w.addLamp().setAttenuation({0, 0, 1, 0, 0});
     },
     0, 0, 0},
    {"LampThatFades",
     [](LitWall& w) {
         w.addLamp().setAttenuation({2, 8, 0, 1, 0});
     },
     102, 102, 102},
    {"LampThatFadesQuickly",
     [](LitWall& w) {
         w.addLamp().setAttenuation({2, 8, 0, 0, 3});
     },
     51, 51, 51},
    {"LampInALargeThing",
     [](LitWall& w) {
         QorObject& holder = w.universe.objects.add("Holder");
         w.addLamp({{}, {2, 0, 1.5f}}, &holder).setAttenuation({0, 2.6f, 1, 0, 0});
         w.scene->createSO(&holder)->setSize(2);
     },
     204, 204, 204},
    {"LampBehindTheWall",
     [](LitWall& w) {
         w.addLamp({{}, {-4, 0, 3}});
     },
     0, 0, 0},
    {"LampInThePlaneOfTheWall",
     [](LitWall& w) {
         w.addLamp({{}, {0, 0, 3}}).setCastShadows(true);
     },
     0, 0, 0},
    {"LampOnTheWall",
     [](LitWall& w) {
         w.addLamp({{}, {0, 0.03125f, 0.03125f}}).setCastShadows(true);
     },
     0, 0, 0},
    {"BrighterSaturation",
     [](LitWall& w) {
         w.addLamp();
         w.universe.realLighting.setSaturation(2);
     },
     102, 102, 102},
    {"Spot",
     [](LitWall& w) {
         QorLightSource& spot = w.addLamp(aimed(Pi / 4));
         spot.setDirectional(true);
         spot.setFalloff(true);
         spot.setAperture(Pi);
     },
     102, 102, 102},
    {"BesideASpot",
     [](LitWall& w) {
         QorLightSource& spot = w.addLamp(aimed(Pi / 4));
         spot.setDirectional(true);
         spot.setFalloff(true);
         spot.setAperture(Pi / 2 - 0.1f);
     },
     0, 0, 0},
    {"BehindASpot", [](LitWall& w) { w.addLamp(aimed(Pi)).setDirectional(true); }, 0, 0, 0},
    {"Sun",
     [](LitWall& w) {
         w.universe.realLighting.addLight().setSunDirection({4, 0, 3});
     },
     203, 203, 203},
    {"HalfBehindAScreen", // one of three rows of lamps is hidden
     [](LitWall& w) {
         QorLightSource& spot = w.addLamp(aimed());
         spot.setDirectional(true);
         spot.setCastShadows(true);
         spot.setExtent({true, {0, std::sqrt(2.0f)}});
         w.addScreen();
     },
     133, 133, 133},
    {"ManyLamps",
     [](LitWall& w) {
         for (int i = 0; i < 200; ++i) {
             QorLightSource& lamp = w.addLamp({{}, {4, 0, i % 2 ? 3.0f : 300.0f}});
             lamp.setIntensity(0.01f);
             lamp.setCastShadows(i % 3 == 0);
         }
     },
     204, 204, 204},
    {"Highlight",
     [](LitWall& w) {
         w.addLamp({{}, {9, 0.03125f, 0.03125f}}).setColor(w.color({1, 1, 0}));
         w.material->setDiffuse(0);
         w.material->setSpecular(0.5f);
     },
     127, 127, 0},
    {"HighlightOfTheSurface",
     [](LitWall& w) {
         w.addLamp({{}, {9, 0.03125f, 0.03125f}});
         w.material->setDiffuse(0);
         w.material->setSpecular(1);
         w.material->setFaceColorBias(0.5f);
         w.material->setColor(QorMaterial::Diffuse, w.color({1, 0, 0}));
     },
     255, 127, 127},
    {"HighlightsOff",
     [](LitWall& w) {
         w.addLamp({{}, {9, 0, 0}});
         w.material->setDiffuse(0);
         w.material->setSpecular(1);
         w.request.options.specularLighting = false;
     },
     0, 0, 0},
    {"Fog",
     [](LitWall& w) {
         w.material->setEmissive(1);
         w.universe.realLighting.setFog(true);
         w.universe.realLighting.setFogColor(w.color({0, 1, 0}));
         w.universe.realLighting.setFogDistance(40);
     },
     191, 255, 191},
    {"RedGlassInFog",
     [](LitWall& w) {
         w.request.background = {1, 1, 1};
         w.material->setColor(QorMaterial::Diffuse, w.color({1, 0, 0}));
         w.material->setTransparency(1);
         w.universe.realLighting.setFog(true);
         w.universe.realLighting.setFogDistance(40);
     },
     255, 63, 63},
    {"ThickFog",
     [](LitWall& w) {
         w.universe.realLighting.setFog(true);
         w.universe.realLighting.setFogDistance(5);
     },
     255, 255, 255},
    {"Selected",
     [](LitWall& w) {
         w.material->setEmissive(0.5f);
         w.request.placing.highlighted = w.instance;
         w.request.selection = {{1, 0.5f, 0}, 0.2f};
     },
     153, 76, 0},
    {"BehindAScreen",
     [](LitWall& w) {
         w.addLamp().setCastShadows(true);
         w.addScreen();
     },
     0, 0, 0},
    {"BehindAScreenInSoftLight",
     [](LitWall& w) {
         QorLightSource& lamp = w.addLamp();
         lamp.setCastShadows(true);
         lamp.setSoftness(0.25f);
         w.addScreen();
     },
     51, 51, 51},
    {"BehindAScreenWithoutShadows",
     [](LitWall& w) {
         w.addLamp();
         w.addScreen();
     },
     204, 204, 204},
    {"ShadowsOff",
     [](LitWall& w) {
         w.addLamp().setCastShadows(true);
         w.addScreen();
         w.universe.realLighting.setShadowCasting(false);
     },
     204, 204, 204},
    {"HighlightRoundTheEdgeOfABox", // the lamp stands just behind the plane of the front
     [](LitWall& w) {
         w.instance->setObject(&buildBoxObject(w.universe, {2, 2, 2}, "Box"));
         w.material->setSpecular(0.8f);
         w.material->setRoughness(0.7f);
         QorLightSource& lamp = w.addLamp({{}, {0.5f, 5, 0}});
         lamp.setCastShadows(true);
         lamp.setSoftness(0.5f);
     },
     0, 0, 0},
    {"BehindRedGlass",
     [](LitWall& w) {
         w.addLamp().setCastShadows(true);
         QorMaterial& glass = w.addScreen();
         glass.setColor(QorMaterial::Diffuse, w.color({1, 0.5f, 0}));
         glass.setTransparency(0.5f);
         glass.setEdgesTransparency(1);
     },
     102, 51, 0},
};

// Of the quick looks, which have suns of their own.
void shineFrom(LitWall& wall, const Vect3& direction, float intensity)
{
    QorDirLight& light = wall.universe.workLighting.addLight();
    light.setSunDirection(direction);
    light.setIntensity(intensity);
}

const Case quickCases[] = {
    {"TexturedAmbient",
     [](LitWall& w) {
         w.universe.workLighting.setAmbientIntensity(0.5f);
         w.material->setAmbient(0.5f);
         w.material->setEmissive(0.25f);
     },
     127, 127, 127},
    {"TexturedSuns",
     [](LitWall& w) {
         w.universe.workLighting.setSaturation(2);
         shineFrom(w, {4, 0, 3}, 1);
         shineFrom(w, {100, 0, 0}, 0.4f);
         shineFrom(w, {-1, 0, 0}, 1);
     },
     153, 153, 153},
    {"TexturedHighlight",
     [](LitWall& w) {
         shineFrom(w, {1, 0, 0}, 1);
         w.material->setDiffuse(0);
         w.material->setSpecular(0.5f);
         w.material->setFaceColorBias(1);
         w.material->setColor(QorMaterial::Specular, w.color({1, 0, 0}));
     },
     127, 0, 0},
    {"Flat",
     [](LitWall& w) {
         w.request.shading = Shading::Flat;
         w.universe.workLighting.setAmbientIntensity(0.1f);
         shineFrom(w, {4, 0, 3}, 0.5f);
         w.material->setEmissive(1);
         w.material->setColor(QorMaterial::Diffuse, w.color({1, 0.5f, 0}));
     },
     127, 63, 42}, // black could not be told from what is not there
    {"FlatGlass",
     [](LitWall& w) {
         w.request.shading = Shading::Flat;
         w.universe.workLighting.setAmbientIntensity(1);
         w.material->setTransparency(0.9f);
     },
     102, 102, 255},
    {"ChosenFlatGlass",
     [](LitWall& w) {
         w.request.shading = Shading::Flat;
         w.universe.workLighting.setAmbientIntensity(0.5f);
         w.material->setTransparency(0.9f);
         w.request.placing.highlighted = w.instance;
     },
     76, 76, 229}, // no less is seen through it than before
};

MATCHER_P(ShowsColorOf, expected, "")
{
    return std::abs(arg.red - expected.red) <= 1 && std::abs(arg.green - expected.green) <= 1 &&
           std::abs(arg.blue - expected.blue) <= 1;
}

class RealLightTest : public testing::TestWithParam<Case> {};

TEST_P(RealLightTest, GivesTheWallItsColor)
{
    LitWall wall;
    GetParam().prepare(wall);
    EXPECT_THAT(wall.look(), ShowsColorOf(GetParam()));
    wall.request.isRefined = true;
    EXPECT_THAT(wall.look(), ShowsColorOf(GetParam()));
}

class QuickLightTest : public testing::TestWithParam<Case> {};

TEST_P(QuickLightTest, GivesTheWallItsColor)
{
    LitWall wall;
    wall.request.shading = Shading::Textured;
    wall.universe.workLighting.setAmbientIntensity(0);
    GetParam().prepare(wall);
    EXPECT_THAT(wall.look(), ShowsColorOf(GetParam()));
}

INSTANTIATE_TEST_SUITE_P(Cases, QuickLightTest, testing::ValuesIn(quickCases),
                         [](const auto& test) { return std::string(test.param.name); });

INSTANTIATE_TEST_SUITE_P(Cases, RealLightTest, testing::ValuesIn(cases),
                         [](const auto& test) { return std::string(test.param.name); });

TEST(ShadowTest, EndsWhereTheRaysPassTheEdge)
{
    LitWall wall;
    wall.addLamp().setCastShadows(true);
    wall.addScreen();
    // Twice as large as the screen, so it leaves a tenth of the wall free on each side: 3.2 pixels.
    for (const PicturePoint lit : {PicturePoint{2, 16}, {29, 16}, {16, 2}, {16, 29}})
        EXPECT_GT(wall.look(lit).red, 100) << lit.x << ' ' << lit.y;
    for (const PicturePoint dark : {PicturePoint{3, 16}, {28, 16}, {16, 3}, {16, 28}})
        EXPECT_EQ(wall.look(dark).red, 0) << dark.x << ' ' << dark.y;
}

// A ceiling reaches from just below the lamp to far behind the wall, and beside it; or to far behind the
// lamp, and little towards the wall.
TEST(ShadowTest, FallsFromWhatIsLargeAndNearTheLamp)
{
    LitWall wall;
    wall.addLamp({{}, {4, 0, 1.6f}}).setCastShadows(true);
    EXPECT_GT(wall.look().red, 100);
    SO& ceiling = *wall.scene->createSOAt({}, {0, Pi / 2, 0}, {1, 1, 1}, 20, wall.object);
    for (const Vect3 middle : {Vect3{-15.5f, 15, 1.5f}, {23, 0, 1.5f}}) {
        ceiling.setPosition(middle);
        for (const PicturePoint dark : {PicturePoint{2, 2}, {29, 2}, {16, 16}, {2, 29}, {29, 29}})
            EXPECT_EQ(wall.look(dark).red, 0)
                << middle.x << ' ' << middle.y << ": " << dark.x << ' ' << dark.y;
    }
}

// The lamp looks straight at a long box and sees only its near end, which hides four times its size.
TEST(ShadowTest, FallsFromTheOnlySideThatTheLampSees)
{
    LitWall wall;
    wall.addLamp({{}, {4, 0, 0}}).setCastShadows(true);
    wall.scene->createSO(&buildBoxObject(wall.universe, {2, 0.2f, 0.2f}, "Box"))->setPosition({2, 0, 0});
    for (const int dark : {11, 20}) {
        EXPECT_EQ(wall.look({dark, 16}).red, 0) << dark;
        EXPECT_EQ(wall.look({16, dark}).red, 0) << dark;
    }
    EXPECT_GT(wall.look({8, 16}).red, 100);
}

TEST(ShadowTest, FallsOnTheMeshThatThrowsIt)
{
    LitWall wall;
    wall.addLamp().setCastShadows(true);
    constexpr Vect3 Points[] = {{0, -1, -1}, {0, 1, -1}, {0, 1, 1}, {0, -1, 1},
                                {2, -1, 1},  {2, 1, 1},  {2, 1, 2}, {2, -1, 2}};
    constexpr FaceRow Faces[] = {{0, 1, 2, 3}, {4, 5, 6, 7}};
    wall.instance->setObject(&buildMeshObject(wall.universe, "WallWithScreen", {Points, Faces, {}, {}}));
    EXPECT_EQ(wall.look().red, 0);
}

// A post goes through the middle of a board, and both are the same box.
TEST(ShadowTest, FallsOnWhatShowsTheSameMeshInTheSamePlace)
{
    LitWall wall;
    wall.addLamp({{}, {4, 4, 0}}).setCastShadows(true);
    QorObject& box = buildBoxObject(wall.universe, {1, 1, 1}, "Box");
    wall.instance->setObject(&box);
    wall.instance->setScales({0.1f, 2, 2});
    wall.scene->createSO(&box)->setScales({2, 0.2f, 0.2f});
    EXPECT_EQ(wall.look({10, 16}).red, 0);
    EXPECT_GT(wall.look({10, 22}).red, 100);
}

// From outside one looks into a room, and so does the light.
TEST(ShadowTest, DoesNotFallFromSidesThatLookAway)
{
    LitWall wall;
    wall.addLamp().setCastShadows(true);
    const std::array<Vect3, 8> points = Box3{{-1, -2, -2}, {2, 2, 2}}.corners();
    std::array<FaceRow, 6> faces = BoxFaces;
    for (FaceRow& face : faces)
        std::ranges::reverse(face);
    wall.scene->createSO(&buildMeshObject(wall.universe, "Room", {points, faces, {}, {}}));
    EXPECT_GT(wall.look().red, 100);
}

// From just above a floor, its far end is so narrow that the plane through it may end before the pixel does.
TEST(ShadowTest, LeavesAFloorLitUpToTheHorizon)
{
    LitWall wall;
    wall.instance->setObject(&buildBoxObject(wall.universe, {200, 200, 1}, "Floor"));
    QorRealDirLight& sun = wall.universe.realLighting.addLight();
    sun.setSunDirection({0.3f, 0.2f, 1});
    sun.setCastShadows(true);
    wall.camera.setFocalLength(500);
    wall.request.isRefined = true;
    for (int i = 0; i < 1000; ++i) {
        const float around = 0.1f * static_cast<float>(i);
        const Mat4 turn{rotationZ(around), {}};
        wall.camera.setPosition(Vect3{5, 0, 0.501f} * turn);
        wall.camera.setOrientation({around, 0.0001f * static_cast<float>(i), 0});
        EXPECT_GT(wall.look({16, 14}).red, 100) << i;
    }
}

// One mesh of some rails, which are longer than a shop and thinner than a finger. The eye is just above the
// upper side of one.
TEST(ShadowTest, DoesNotFallOnTheLongFaceThatThrowsIt)
{
    constexpr float Half = 0.005f, Height = 0.08f;
    LitWall wall;
    std::vector<Vect3> points;
    std::vector<FaceRow> faces;
    for (const float side : {0.0f, 0.1f, 0.2f, 0.3f, 0.4f}) {
        const auto first = static_cast<std::uint32_t>(points.size());
        const std::array<Vect3, 8> corners =
            Box3{{-12.5f, side - Half, Height - Half}, {12.5f, side + Half, Height + Half}}.corners();
        points.insert(points.end(), corners.begin(), corners.end());
        for (const FaceRow& row : BoxFaces)
            faces.push_back({first + row[0], first + row[1], first + row[2], first + row[3]});
    }
    wall.instance->setObject(&buildMeshObject(wall.universe, "Rails", {points, faces, {}, {}}));
    QorRealDirLight& sun = wall.universe.realLighting.addLight();
    sun.setSunDirection({0.4f, 0.01f, 1});
    sun.setDistance(1);
    wall.camera.setFocalLength(500);
    wall.picture = Picture24({200, 150});
    for (int i = 0; i < 20; ++i) {
        wall.camera.setPosition({5, 0.25f + 0.01f * static_cast<float>(i), Height + Half + 2e-5f});
        wall.camera.setOrientation({0.01f * static_cast<float>(i), 0, 0});
        sun.setCastShadows(false);
        const Picture24 bright = wall.draw();
        sun.setCastShadows(true);
        wall.draw();
        int darker = 0;
        for (int y = 0; y < 150; ++y)
            for (int x = 0; x < 200; ++x)
                darker += wall.picture.getPixel({x, y}).red + 5 < bright.getPixel({x, y}).red;
        EXPECT_EQ(darker, 0) << i;
    }
}

// A lamp shines along the joint of two boxes, and a column of pixels lies right in line with it. The whole is
// turned a little further each time, so that all numbers are rounded.
TEST(ShadowTest, HasNoGapWhereThingsTouch)
{
    constexpr float Joint = 0.03125f, Width = 0.7f;
    for (int i = 0; i < 100; ++i) {
        const float angle = 0.06f * static_cast<float>(i);
        const Mat4 turn{rotationZ(angle), {}};
        LitWall wall;
        wall.instance->setFrame(turn);
        wall.camera.setPosition(wall.camera.getPosition() * turn);
        wall.camera.setOrientation({angle, 0, 0});
        wall.addLamp(Mat4{{}, {4, Joint, 3}} * turn).setCastShadows(true);
        QorObject& box = buildBoxObject(wall.universe, {0.3f, Width, 0.3f}, "Box");
        for (const float side : {-0.5f, 0.5f})
            wall.scene->createSOWithFrame(Mat4{{}, {2, Joint + side * Width, 1.5f}} * turn, &box);
        wall.draw();
        for (int row = 14; row < 18; ++row)
            EXPECT_EQ(wall.picture.getPixel({16, row}).red, 0) << angle << ' ' << row;
    }
}

// Some faces of a thin peg are seen from the side by the sun, which throws no more than its shadow. It stands
// a kilometre from the origin, where rounding counts for more.
TEST(ShadowTest, EndsWithThinThings)
{
    constexpr int Size = 512;
    constexpr float Length = 0.5f, Radius = 0.002f;
    constexpr Vect3 Place{1000, 0, 0};
    for (int i = 0; i < 20; ++i) {
        LitWall wall;
        wall.picture = Picture24({Size, Size});
        QorObject& peg = wall.universe.objects.add("Peg");
        peg.setShape(buildRevolvedShape(wall.universe, {{{0, 0}, {Radius, 0}, {0, Length}}, 10}));
        wall.scene->createSOWithFrame({{{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}, Place}, &peg);
        wall.instance->setPosition(Place);
        wall.camera.setPosition(wall.camera.getPosition() + Place);
        const float angle = 0.08f * static_cast<float>(i);
        const Vect3 sun{1, std::cos(angle), std::sin(angle)}; // so the shadow is as long as the peg
        QorRealDirLight& light = wall.universe.realLighting.addLight();
        light.setSunDirection(sun);
        light.setDistance(1);
        light.setCastShadows(true);
        wall.draw();
        int dark = 0;
        for (int row = 0; row < Size; ++row) {
            for (int column = 0; column < Size; ++column) {
                const float y = (2 * static_cast<float>(column) + 1) / Size - 1,
                            z = (2 * static_cast<float>(row) + 1) / Size - 1;
                if (y * sun.y + z * sun.z < -Length - 0.02f)
                    dark += wall.picture.getPixel({column, row}).red < 16;
            }
        }
        EXPECT_EQ(dark, 0) << i;
    }
}

// Where two things are equally near but for the rounding, the first in the scene is seen. The other one lies
// a little before it all the same.
TEST(ShadowTest, DoesNotFallFromWhatIsAsNear)
{
    LitWall wall;
    SO* const box = wall.scene->createSO(&buildBoxObject(wall.universe, {1, 1, 1}, "Box"));
    box->setPosition({3.5e-5f - 0.5f, 0, 0});
    QorMaterial& paint = wall.universe.materials.add("Other");
    paint.setColor(QorMaterial::Diffuse, wall.color({1, 0, 0}));
    box->setMaterial(&paint);
    QorRealDirLight& sun = wall.universe.realLighting.addLight();
    sun.setSunDirection({1, 0.2f, 0.3f});
    sun.setCastShadows(true);
    EXPECT_GT(wall.look().green, 100);
}

// A post and the end of a bar lie in the same plane. Half of the post is dark, and all that one sees of the
// bar is lit.
TEST(ShadowTest, StaysOnWhatComesFirstInAPlane)
{
    LitWall wall;
    constexpr Vect3 Points[] = {
        {0, -0.3f, -1},    {0, -0.05f, -1},    {0, -0.05f, 1},     {0, -0.3f, 1}, // the post
        {0, -0.9f, -0.4f}, {0, -0.05f, -0.4f}, {0, -0.05f, -0.1f}, {0, -0.9f, -0.1f}};
    constexpr FaceRow Faces[] = {{0, 1, 2, 3}, {4, 5, 6, 7}};
    wall.instance->setObject(&buildMeshObject(wall.universe, "Frame", {Points, Faces, {}, {}}));
    wall.addScreen();
    wall.screen->setPosition({2, 0.23f, 0.6f});
    QorRealDirLight& sun = wall.universe.realLighting.addLight();
    sun.setSunDirection({1, 0, 0.3f});
    sun.setDistance(1);
    sun.setCastShadows(true);
    wall.request.isRefined = true;
    wall.request.antialiasing.isAdaptive = true;
    for (const int lit : {8, 10, 12})
        EXPECT_GT(wall.look({lit, 12}).red, 100) << lit;
    EXPECT_EQ(wall.look({14, 12}).red, 0);
}

// A thing of one mesh in the light of a sun.
class SunnyThing {
public:
    explicit SunnyThing(QorShape* (*build)(QorUniverse&))
        : sun_(wall_.universe.realLighting.addLight()),
          shape_(*build(wall_.universe))
    {
        wall_.picture = Picture24({64, 64});
        wall_.object->setShape(&shape_);
    }

    void showFromAbove() { wall_.instance->setFrame({{{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}, {}}); }

    Picture24 draw(const Vect3& sun, bool hasShadows)
    {
        sun_.setSunDirection(sun);
        sun_.setCastShadows(hasShadows);
        return wall_.draw();
    }

    QorShape& shape() { return shape_; }

private:
    LitWall wall_;
    QorRealDirLight& sun_;
    QorShape& shape_;
};

// Light does not get into a tin, or between boards, only because some edges of the mesh are smoothed.
TEST(ShadowTest, FallsIntoSmoothedThings)
{
    const struct {
        const char* name;
        QorShape* (*build)(QorUniverse&);
        int reach; // of what is flat, from the middle of the picture
    } things[] = {
        {"tin",
         [](QorUniverse& universe) {
             const PointList wall{{0, -1}, {0.95f, -1}, {0.95f, 0}, {0.9f, 0}, {0.9f, -0.9f}, {0, -0.9f}};
             return buildRevolvedShape(universe, {wall, 12});
         },
         17},
        {"shelves",
         [](QorUniverse& universe) {
             std::vector<Vect3> points;
             std::vector<FaceRow> faces;
             const auto add = [&](const Box3& box) {
                 const auto first = static_cast<std::uint32_t>(points.size());
                 for (const auto& [a, b, c, d] : BoxFaces)
                     faces.push_back({first + a, first + b, first + c, first + d});
                 for (const Vect3& corner : box.corners())
                     points.push_back(corner);
             };
             for (const float y : {-0.8f, -0.2f, 0.4f, 0.9f})
                 add({{-0.9f, y, -0.5f}, {0.9f, y + 0.05f, 0}});
             // The back is what makes the mesh a smoothed one: two faces with no edge between them.
             const auto first = static_cast<std::uint32_t>(points.size());
             points.insert(points.end(), {{-1, -1, -0.5f},
                                          {0, -1, -0.5f},
                                          {0, 1, -0.5f},
                                          {-1, 1, -0.5f},
                                          {1, -1, -0.5f},
                                          {1, 1, -0.5f}});
             faces.push_back({first, first + 1, first + 2, first + 3});
             faces.push_back({first + 1, first + 4, first + 5, first + 2});
             return &buildMeshShape(universe, "Shelves", {points, faces});
         },
         32}};
    for (const auto& thing : things) {
        SunnyThing smoothed(thing.build), flat(thing.build);
        smoothed.showFromAbove();
        flat.showFromAbove();
        autoSmooth(smoothed.shape(), toRadians(60));
        ASSERT_TRUE(smoothed.shape().hasSmoothing());
        for (const Vect3& sun : {Vect3{1, 0.3f, 1}, {2, 3, 1}, {-0.5f, 1, 2}}) {
            const Picture24 seen = smoothed.draw(sun, true), expected = flat.draw(sun, true);
            int different = 0;
            for (int y = 32 - thing.reach; y < 32 + thing.reach; ++y)
                for (int x = 32 - thing.reach; x < 32 + thing.reach; ++x)
                    different +=
                        std::abs(seen.getPixel({x, y}).red - expected.getPixel({x, y}).red) > 1; // rounded
            EXPECT_EQ(different, 0) << thing.name << ' ' << sun.x;
        }
    }
}

// A funnel without any thickness, in whose wall each face looks a little to the light that comes from
// outside.
TEST(ShadowTest, HidesWhatLiesBehindThinWalls)
{
    SunnyThing funnel([](QorUniverse& universe) {
        QorShape* const shape =
            buildRevolvedShape(universe, {{{0, -1}, {0.9f, 0}, {0, -1}}, 16, TwoPi, 1.0f});
        shape->setTwoSided(true);
        return shape;
    });
    funnel.showFromAbove();
    for (int i = 0; i < 12; ++i) {
        const float angle = 0.1f * static_cast<float>(i);
        const Picture24 seen = funnel.draw({-0.2f, std::cos(angle), std::sin(angle)}, true);
        int bright = 0;
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x)
                bright += seen.getPixel({x, y}).red > 16;
        EXPECT_EQ(bright, 0) << i;
    }
}

// What is drawn as if it were round has flat faces all the same, and where light just passes over it they
// must not throw shadows like steps on each other.
TEST(ShadowTest, HasNoStepsOnCurves)
{
    SunnyThing dome([](QorUniverse& universe) {
        const PointList outline{{0, -0.9f},   {0.7f, -0.9f}, {0.7f, 0.3f},
                                {0.5f, 0.7f}, {0.2f, 0.9f},  {0, 0.92f}};
        QorShape* const shape = buildRevolvedShape(universe, {outline, 12, TwoPi, toRadians(60)});
        // Far below, so that this is not known as a body without hollows, on which no shadow is looked for.
        const std::uint32_t speck[]{shape->addVertex({0, 0, -9}), shape->addVertex({0.01f, 0, -9}),
                                    shape->addVertex({0, 0.01f, -9})};
        shape->addFace(speck);
        return shape;
    });
    for (int i = 0; i < 24; ++i) {
        const float angle = 0.27f * static_cast<float>(i);
        const Vect3 sun{std::cos(angle), std::sin(angle), 0.3f * static_cast<float>(i % 6)};
        const Picture24 shaded = dome.draw(sun, true), bright = dome.draw(sun, false);
        int darker = 0;
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x) // without shadows, light is worked out in rougher steps
                darker += shaded.getPixel({x, y}).red + 1 < bright.getPixel({x, y}).red;
        EXPECT_EQ(darker, 0) << i;
    }
}

// Boxes of all kinds stand between a lamp and the wall, outside the picture, and plain mathematics tells what
// is dark.
TEST(ShadowTest, FallsFromWhateverStandsInTheWay)
{
    std::mt19937 random(5);
    const auto between = [&](float low, float high) {
        return low + (high - low) * static_cast<float>(random() % 10000) / 10000;
    };
    for (int round = 0; round < 50; ++round) {
        LitWall wall;
        const Vect3 lamp{between(1, 6), between(5, 9), between(-3, 3)};
        QorLightSource& source = wall.addLamp({{}, lamp});
        source.setCastShadows(true);
        source.setAttenuation({0, 100, 1, 0, 0});
        QorObject& box = buildBoxObject(wall.universe, {2, 2, 2}, "Box");
        std::vector<Mat4> toBoxes;
        const bool areMany = round % 5 == 0; // small ones, of which neighbours in the scene are far apart
        for (int i = 0; i < (areMany ? 600 : 12); ++i) {
            SO* const instance = wall.scene->createSOAt(
                {between(0, 4), between(2, 4.5f), between(-2, 2)},
                {between(0, 6), between(0, 6), between(0, 6)},
                {between(0.1f, 0.4f), between(0.1f, 0.4f), i % 2 ? 0.2f : -0.2f}, areMany ? 0.15f : 1, &box);
            toBoxes.push_back(inverse(instance->getMatrix()));
        }
        wall.look();
        for (int row = 0; row < 32; ++row) {
            for (int column = 0; column < 32; ++column) {
                const Vect3 place{0, static_cast<float>(column) / 16 - 0.96875f,
                                  static_cast<float>(row) / 16 - 0.96875f};
                const auto isDark = [&](float size) {
                    return std::any_of(toBoxes.begin(), toBoxes.end(), [&](const Mat4& toBox) {
                        return crossesBox(place * toBox, lamp * toBox, size);
                    });
                };
                const bool looksDark = wall.picture.getPixel({column, row}).red == 0;
                // But for those rays that only just pass an edge, or just touch it.
                if (isDark(0.999f) == isDark(1.001f)) {
                    EXPECT_EQ(looksDark, isDark(1)) << round << ": " << column << ' ' << row;
                }
            }
        }
    }
}

// Whatever changes, and wherever: what has been kept for the shadows of the next frame must not be older.
TEST(ShadowTest, ChangesWithAllThatThrowsIt)
{
    LitWall wall;
    wall.addLamp().setCastShadows(true);
    QorMaterial& glass = wall.addScreen();
    QorPicture& picture = addPicture(wall.universe, {8, 8}, [](int, int) { return Pixel24{0, 255, 0}; });
    glass.setPicture(QorMaterial::Texture, &picture);
    glass.setTransparency(0.5f);

    // A model inside, which shows a square of its own before a corner of the wall, in a paint of its own.
    const auto model = std::make_shared<QorUniverse>("Model");
    constexpr Vect3 Points[] = {{0, -1, -1}, {0, 1, -1}, {0, 1, 1}, {0, -1, 1}};
    constexpr FaceRow Faces[] = {{0, 1, 2, 3}};
    QorObject& square = buildMeshObject(*model, "Square", {Points, Faces, {}, {}});
    QorObject& holder = model->objects.add("Holder");
    SO* const inside = holder.createSO(&square);
    QorMaterial& paint = model->materials.add("Paint");
    inside->setMaterial(&paint);
    wall.universe.multiverse.add(model, "Model", 1);
    wall.scene->createSOAt({2, 0.4f, 1.9f}, {}, {1, 1, 1}, 0.15f, &holder);

    QorObject& otherScene = wall.universe.objects.add("Other");
    otherScene.duplicateSOsOf(*wall.scene);
    otherScene.removeSO(*otherScene.getSOs().getLast());

    const struct {
        const char* name;
        std::function<void()> change;
    } steps[] = {
        {"place",
         [&] {
             wall.screen->setPosition({2, 0.2f, 1.5f});
         }},
        {"material", [&] { glass.setTransparency(0.9f); }},
        {"picture",
         [&] {
             auto pixels = std::make_unique<TruePicture>(PictureSize{4, 4});
             picture.setPicture(std::move(pixels));
         }},
        {"mesh", [&] { wall.object->getShape()->scale(0.9f); }},
        {"flag", [&] { square.setFlag(QorObject::NoShadows, true); }},
        {"flag back", [&] { square.setFlag(QorObject::NoShadows, false); }},
        {"material inside", [&] { paint.setTransparency(0.8f); }},
        {"mesh inside", [&] { square.getShape()->scale(1.5f); }},
        {"another root", [&] { wall.scene = &otherScene; }},
        {"no time",
         [&] {
             wall.screen = otherScene.getSOs().getLast();
             wall.screen->setPosition({2, -0.3f, 1.5f});
             wall.request.stepTime = 0;
             wall.draw();
             wall.request.stepTime = WorkLimit::AnyTime;
         }},
        {"less", [&] { otherScene.removeSO(*wall.screen); }},
    };
    Picture24 last = wall.draw();
    for (const auto& step : steps) {
        step.change();
        const Picture24 seen = wall.draw();
        EXPECT_GT(countDifferences(seen, last), 0) << step.name;
        Renderer().draw(wall.request, last);
        EXPECT_EQ(countDifferences(seen, last), 0) << step.name;
        last = seen;
    }
}

// A ball and a box on the wall, and a window of four colours in the light of a lamp.
TEST(LightTest, ShinesOnThingsAndThroughWindows)
{
    LitWall wall;
    wall.picture = Picture24({96, 96});
    wall.request.isRefined = true;
    wall.universe.realLighting.setAmbientIntensity(0.15f);
    wall.universe.realLighting.setReflections(0);

    const auto add = [&](QorObject& thing, const Vect3& position, const Vect3& color) {
        SO* const instance = wall.scene->createSO(&thing);
        instance->setPosition(position);
        QorMaterial& paint = wall.universe.materials.add("Thing");
        paint.setColor(QorMaterial::Diffuse, wall.color(color));
        paint.setSpecular(0.5f);
        instance->setMaterial(&paint);
    };
    QorObject& ball = wall.universe.objects.add("Ball");
    ball.setShape(buildSphereShape(wall.universe, 0.3f, 12, 1.0f));
    add(ball, {0.3f, -0.5f, -0.4f}, {1, 0.7f, 0.2f});
    add(buildBoxObject(wall.universe, {0.5f, 0.3f, 0.4f}, "Box"), {0.25f, 0.47f, -0.58f}, {0.4f, 0.6f, 1});

    QorMaterial& window = wall.addScreen();
    constexpr Pixel24 Panes[2][2] = {{{40, 40, 255}, {40, 255, 40}}, {{255, 90, 40}, {40, 230, 255}}};
    window.setPicture(QorMaterial::Texture, &addPicture(wall.universe, {64, 64},
                                                        [&](int x, int y) { return Panes[y / 32][x / 32]; }));
    window.setInterpolation(QorMaterial::Texture, false);
    window.setProjected(QorMaterial::Texture, false);
    window.setTransparency(0.9f);
    window.setEdgesTransparency(1);
    QorLightSource& lamp = wall.addLamp();
    lamp.setIntensity(0.7f);
    lamp.setCastShadows(true);
    QorRealDirLight& sun = wall.universe.realLighting.addLight();
    sun.setSunDirection({2, 3, 1});
    sun.setIntensity(0.5f);
    sun.setCastShadows(true);
    EXPECT_TRUE(looksAsStored("things in the light", [&]() -> const Picture24& { return wall.draw(); }));
}

TEST(LightTest, IsWeakerBesideTheMiddleOfASun)
{
    LitWall wall;
    wall.universe.realLighting.addLight().setSunDirection({4, 0, 3});
    EXPECT_NEAR(wall.look({0, 16}).red, 161, 1);
}

TEST(LightTest, ReachesAsFarInPicturesOfAnySize)
{
    LitWall wall;
    wall.addLamp().setAttenuation({0, 10, 0, 1, 0});
    wall.universe.realLighting.setFog(true);
    wall.universe.realLighting.setFogColor(wall.color({0, 0, 0}));
    wall.universe.realLighting.setFogDistance(20);
    const Case half{"", nullptr, 51, 51, 51};
    EXPECT_THAT(wall.look(), ShowsColorOf(half));
    wall.camera.setPerspective(false);
    for (const float scale : {5.0f, 50.0f}) {
        wall.camera.setScale(scale);
        EXPECT_THAT(wall.look(), ShowsColorOf(half));
    }
    wall.camera.setViewWidth(5);
    EXPECT_THAT(wall.look(), ShowsColorOf(half));
}

} // namespace
} // namespace qorin
