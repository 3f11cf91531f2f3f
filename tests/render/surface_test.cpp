#include "scene/lighting.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/qor_color_map.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_solid_texture.h"
#include "scene/rotation.h"
#include "tests/render/is_color.h"
#include "tests/render/stored_pictures.h"
#include "tests/render/wall.h"

#include <limits>

namespace qorin {
namespace {

constexpr QorMaterial::SlotUse Texture = QorMaterial::Texture;

void forgetTexCoords(Wall& wall)
{
    for (ShapeVertex& vertex : wall.object->getShape()->editVertices())
        vertex.texCoord.reset();
}

// Red and green below, blue and white above, on black paint.
class TexturedWall : public Wall {
public:
    TexturedWall()
    {
        constexpr Pixel24 Texels[2][2] = {{{0, 0, 255}, {0, 255, 0}}, {{255, 0, 0}, {255, 255, 255}}};
        material->setPicture(Texture,
                             &addPicture(universe, {2, 2}, [&](int x, int y) { return Texels[y][x]; }));
        material->setInterpolation(Texture, false);
        material->setProjected(Texture, false);
        QorColor& black = universe.colors.add("Black");
        black.setRGB({0, 0, 0});
        material->setColor(QorMaterial::Diffuse, &black);
    }

    // A single picture around the middle of the texture space.
    void project(std::string_view projection, Vect2 scales)
    {
        material->setProjected(Texture, true);
        material->setTiling(Texture, false);
        material->setProjection(Texture, findKind(textureProjections(), projection));
        material->setScales(Texture, scales);
    }

    // Three in front of the wall, and turned out of the picture's plane.
    SO* addGlass(float angle)
    {
        QorMaterial& glass = universe.materials.add("Glass");
        glass.setAmbient(0);
        glass.setDiffuse(0);
        glass.setTransparency(0.8f);
        glass.setTwoSided(true);
        QorColor& red = universe.colors.add("Red");
        red.setRGB({1, 0, 0});
        glass.setColor(QorMaterial::Diffuse, &red);
        SO* const pane = scene->createSO(object);
        pane->setMaterial(&glass);
        pane->setPosition({3, 0, 0});
        pane->setOrientation({angle, 0, 0});
        return pane;
    }

    // What is seen on the left and right below, then above: the first letter of a texel, or a dot for the
    // paint.
    std::string lookAround()
    {
        draw();
        std::string letters;
        for (const PicturePoint point : {PicturePoint{11, 11}, {21, 11}, {11, 21}, {21, 21}}) {
            const Pixel24 color = picture.getPixel(point);
            letters += ".rgybpcw"[(color.red > 127) + 2 * (color.green > 127) + 4 * (color.blue > 127)];
        }
        return letters;
    }
};

TEST(SurfaceTest, LaysPicturesOnAWall)
{
    constexpr float Quarter = Pi / 4, Nan = std::numeric_limits<float>::quiet_NaN();
    const struct {
        const char* what;
        void (*change)(TexturedWall&);
        const char* seen;
    } cases[] = {
        {"as the mesh says", [](TexturedWall&) {}, "rgbw"},
        {"from behind",
         [](TexturedWall& wall) {
             wall.material->setTwoSided(true);
             wall.camera.setPosition({-10, 0, 0});
             wall.camera.setOrientation({Pi, 0, 0});
         },
         "grwb"},
        {"on a mirrored wall",
         [](TexturedWall& wall) {
             wall.instance->setScales({1, -1, 1});
         },
         "grwb"},
        {"moved",
         [](TexturedWall& wall) {
             wall.material->setOffsets(Texture, {0.5f, 0});
         },
         "grwb"},
        {"moved and not repeated",
         [](TexturedWall& wall) {
             wall.material->setOffsets(Texture, {0.5f, 0});
             wall.material->setTiling(Texture, false);
         },
         ".r.b"},
        {"mirrored by its scale",
         [](TexturedWall& wall) {
             wall.material->setScales(Texture, {-1, 1});
         },
         "grwb"},
        {"where the mesh does not know",
         [](TexturedWall& wall) {
             for (ShapeVertex& vertex : wall.object->getShape()->editVertices())
                 vertex.texCoord = Vect2{Nan, Nan};
         },
         "rrrr"},
        {"on a mesh that says nothing", [](TexturedWall& wall) { forgetTexCoords(wall); }, "rrrr"},
        {"on a mesh that says nothing, moved",
         [](TexturedWall& wall) {
             forgetTexCoords(wall);
             wall.material->setOffsets(Texture, {0.5f, 0});
         },
         "gggg"},
        {"on a mesh that says nothing, moved away",
         [](TexturedWall& wall) {
             forgetTexCoords(wall);
             wall.material->setOffsets(Texture, {0.5f, 0});
             wall.material->setTiling(Texture, false);
         },
         "...."},
        {"from the front",
         [](TexturedWall& wall) {
             wall.project("ParaX", {2, 2});
         },
         "rgbw"},
        {"from the front, in tiles that begin at the middle",
         [](TexturedWall& wall) {
             wall.project("ParaX", {2, 2});
             wall.material->setTiling(Texture, true);
         },
         "wbgr"},
        {"from the front, too small",
         [](TexturedWall& wall) {
             wall.project("ParaX", {0.5f, 0.5f});
         },
         "...."},
        {"from the front, with its edge going on",
         [](TexturedWall& wall) {
             wall.project("ParaX", {0.5f, 0.5f});
             wall.material->setInterpolation(Texture, true);
             wall.material->setClampToEdge(Texture, true);
         },
         "rgbw"},
        {"from the side, on a wall that turns in the world",
         [](TexturedWall& wall) {
             wall.project("ParaY", {2, 2});
             wall.instance->setMaterialGlobalReference(true);
             wall.instance->setOrientation({Quarter, 0, 0});
         },
         "rgbw"},
        {"from above, on a wall that leans back",
         [](TexturedWall& wall) {
             wall.project("ParaZ", {2, 2});
             wall.instance->setMaterialGlobalReference(true);
             wall.instance->setOrientation({0, Quarter, 0});
         },
         "rgbw"},
        {"on a group of two, as one picture",
         [](TexturedWall& wall) {
             wall.project("ParaX", {2, 2});
             QorObject& group = wall.universe.objects.add("Group");
             for (const float side : {-0.5f, 0.5f}) {
                 SO* const half = group.createSO(wall.object);
                 half->setScales({1, 0.5f, 1});
                 half->setPosition({0, side, 0});
             }
             wall.instance->setObject(&group);
         },
         "rgbw"},
        {"around the line of sight",
         [](TexturedWall& wall) {
             wall.project("PerpX", {1, 1});
             wall.instance->setMaterialPosition({-0.25f, 0, 0});
         },
         "bbww"},
        {"around a level axis behind the wall",
         [](TexturedWall& wall) {
             wall.project("PerpY", {0.25f, 2});
             wall.instance->setMaterialPosition({-1, 0, 0});
         },
         "gwrb"},
        {"around an upright axis behind the wall",
         [](TexturedWall& wall) {
             wall.project("PerpZ", {0.25f, 2});
             wall.instance->setMaterialPosition({-1, 0, 0});
         },
         "rgbw"},
        {"around a point behind the wall",
         [](TexturedWall& wall) {
             wall.project("Spherical", {0.25f, 0.25f});
             wall.instance->setMaterialPosition({-1, 0, 0});
         },
         "rgbw"},
    };
    for (const auto& c : cases) {
        TexturedWall wall;
        c.change(wall);
        EXPECT_EQ(wall.lookAround(), c.seen) << c.what;
    }
}

TEST(SurfaceTest, BlendsWhatAPictureAndGlassShow)
{
    const struct {
        const char* what;
        void (*change)(TexturedWall&);
        int red, green, blue;
    } cases[] = {
        {"between four texels", [](TexturedWall& wall) { wall.material->setInterpolation(Texture, true); },
         128, 131, 131},
        {"half paint",
         [](TexturedWall& wall) {
             wall.material->setTextureAmount(0.5f);
             wall.material->getColor(QorMaterial::Diffuse)->setRGB({0, 0.5f, 1});
         },
         128, 191, 255},
        {"a picture that is not there, on paint",
         [](TexturedWall& wall) {
             wall.material->setPicture(Texture, &wall.universe.pictures.add("None"));
             wall.material->setSolidTexture(&wall.universe.solidTextures.add("None"));
             wall.material->getColor(QorMaterial::Diffuse)->setRGB({0, 0.5f, 1});
         },
         0, 128, 255},
        {"through red glass", [](TexturedWall& wall) { wall.addGlass(0); }, 204, 0, 0},
        // 0.8 * (0.5 + 0.5 * (1 - 0.5^2)), since the eye sees it at an angle of 60 degrees
        {"through red glass from the side", [](TexturedWall& wall) { wall.addGlass(Pi / 3); }, 179, 0, 0},
        {"through two red glasses",
         [](TexturedWall& wall) {
             wall.addGlass(0);
             wall.addGlass(0)->setPosition({4, 0, 0});
         },
         163, 0, 0},
    };
    for (const auto& c : cases) {
        TexturedWall wall;
        c.change(wall);
        EXPECT_THAT(wall.look(), IsColor(c.red, c.green, c.blue)) << c.what;
    }
}

// As the top of a packet whose label ends there. Seen at a slant, rounding differs from pixel to pixel.
TEST(SurfaceTest, FacesWhereTwoTilesMeetShowOneOfThem)
{
    const struct {
        const char* what;
        void (*change)(TexturedWall&);
    } cases[] = {
        {"on the mesh",
         [](TexturedWall& wall) {
             for (ShapeVertex& vertex : wall.object->getShape()->editVertices())
                 vertex.texCoord = Vect2{1, 1};
         }},
        {"projected from the side",
         [](TexturedWall& wall) {
             wall.project("ParaY", {8, 8});
             wall.material->setTiling(Texture, true);
             wall.instance->setMaterialPosition({0, 0, -2});
         }},
        {"in layers of stone",
         [](TexturedWall& wall) {
             wall.material->setPicture(Texture, nullptr);
             QorSolidTexture& layers = wall.universe.solidTextures.add("Layers");
             layers.addComponent().setWaveform(findKind(waveforms(), "IncrRamp"));
             wall.material->setSolidTexture(&layers);
         }},
    };
    for (const Shading shading : {Shading::Textured, Shading::Realistic}) {
        for (const auto& c : cases) {
            TexturedWall wall;
            c.change(wall);
            wall.request.shading = shading;
            wall.instance->setOrientation({0.4f, 0.3f, 0});
            const Pixel24 first = wall.look({8, 8});
            for (int i = 0; i < 256; ++i)
                ASSERT_EQ(wall.picture.getPixel({8 + i % 16, 8 + i / 16}), first) << c.what << ' ' << i;
        }
    }
}

// The stripes of a bar code are much finer than pixels, but only across.
TEST(SurfaceTest, StripesTurnGreyBeforeTheyFlicker)
{
    TexturedWall wall;
    wall.material->setPicture(Texture, &addPicture(wall.universe, {256, 256}, [](int x, int) {
                                  return x % 2 ? Pixel24{255, 255, 255} : Pixel24{};
                              }));
    for (const bool isProjected : {false, true}) {
        if (isProjected)
            wall.project("ParaX", {2, 2});
        wall.draw();
        for (int x = 0; x < 32; ++x)
            ASSERT_NEAR(wall.picture.getPixel({x, 16}).red, 128, 16) << x;
    }
}

// Each row of pixels shows one row of the label, and smaller forms of it come in little by little.
TEST(SurfaceTest, LabelsAreEquallyCrispOnAllSidesOfACan)
{
    TexturedWall wall;
    wall.object->setShape(buildRevolvedShape(
        wall.universe, {PointList{{0, -1}, {0.8f, -1}, {0.8f, 1}, {0, 1}}, 24, TwoPi, 0.8f, true}));
    wall.instance->setOrientation({Pi / 2, 0, 0}); // the seam looks away
    wall.material->setInterpolation(Texture, true);
    wall.material->setPicture(Texture, &addPicture(wall.universe, {256, 256}, [](int, int y) {
                                  return y & 8 ? Pixel24{255, 255, 255} : Pixel24{};
                              }));
    wall.camera.setPerspective(false);
    wall.camera.setScale(64);
    wall.picture = Picture24({128, 128});
    for (const bool hasPlainFaces : {true, false}) {
        wall.request.hasPlainFaces = hasPlainFaces;
        std::vector<int> last;
        for (float sharpness = 0.2f; sharpness < 2; sharpness *= 1.01f) {
            wall.request.options.mipmapsScaling = sharpness;
            wall.draw();
            std::vector<int> rows;
            for (int y = 16; y < 112; ++y) {
                rows.push_back(wall.picture.getPixel({64, y}).green);
                for (int x = 18; x < 110; ++x)
                    ASSERT_NEAR(wall.picture.getPixel({x, y}).green, rows.back(), 2)
                        << x << ',' << y << " at " << sharpness;
            }
            for (std::size_t i = 0; i < last.size(); ++i)
                ASSERT_NEAR(rows[i], last[i], 24) << "row " << i << " at " << sharpness;
            last = rows;
        }
    }
}

// A face shows its picture without a bend, and smaller forms of it where it is farther away.
TEST(SurfaceTest, PicturesFollowTheFaceIntoTheDistance)
{
    const struct {
        const char* name;
        Vect3 corners[4];
        Vect2 tiles;
        float focalLength;
    } cases[] = {
        {"picture on a crooked face",
         {{0, -1, -1}, {0, 0.6f, -0.7f}, {0, 1, 1}, {0, -0.8f, 0.3f}},
         {1, 1},
         2500},
        {"floor under the eye",
         {{30, -30, -2}, {30, 30, -2}, {-170, 30, -2}, {-170, -30, -2}},
         {30, 100},
         400},
    };
    for (const auto& c : cases) {
        Wall wall;
        wall.picture = Picture24({64, 64});
        wall.camera.setFocalLength(c.focalLength);
        constexpr FaceRow Faces[] = {{0, 1, 2, 3}};
        const Vect2 texCoords[] = {{0, 0}, {c.tiles.x, 0}, c.tiles, {0, c.tiles.y}};
        wall.object->setShape(&buildMeshShape(wall.universe, "Face", {c.corners, Faces, {}, texCoords}));
        wall.material->setPicture(Texture, &addPicture(wall.universe, {64, 64}, [](int x, int y) {
                                      return (x ^ y) & 16
                                                 ? Pixel24::rgb(255, 255, 255)
                                                 : Pixel24::rgb(static_cast<std::uint8_t>(4 * x), 0, 0);
                                  }));
        wall.material->setProjected(Texture, false);
        EXPECT_TRUE(looksAsStored(c.name, [&]() -> const Picture24& { return wall.draw(); })) << c.name;
    }
}

// Round things under a lamp from the upper left.
class SculptureTest : public testing::Test {
protected:
    SculptureTest()
    {
        wall.picture = Picture24({64, 64});
        wall.material->setEmissive(0);
        wall.material->setDiffuse(1);
        lamp.setSunDirection({2, -1, 1});
        lamp.setIntensity(1);
    }

    void showSphere() { wall.object->setShape(buildSphereShape(wall.universe, 1, 8, 1.0f)); }

    // Four by four balls, half sunk into the surface.
    void addBumps(std::string_view projection)
    {
        constexpr QorMaterial::SlotUse BumpMap = QorMaterial::BumpMap;
        wall.material->setPicture(BumpMap, &addPicture(wall.universe, {64, 64}, [](int x, int y) {
                                      const Vect2 place{float(x % 16) / 8 - 1, float(y % 16) / 8 - 1};
                                      const std::uint8_t height =
                                          unitToByte(std::sqrt(std::max(0.0f, 1 - dot(place, place))));
                                      return Pixel24{height, height, height};
                                  }));
        wall.material->setProjected(BumpMap, !projection.empty());
        wall.material->setProjection(BumpMap, findKind(textureProjections(), projection));
    }

    void expectStored(const char* name)
    {
        EXPECT_TRUE(looksAsStored(name, [this]() -> const Picture24& { return wall.draw(); })) << name;
    }

    Wall wall;
    QorDirLight& lamp = wall.universe.workLighting.addLight();
};

TEST_F(SculptureTest, SmoothsFacesUnlessToldNotTo)
{
    showSphere();
    expectStored("smooth sphere");
    wall.request.options.smoothShading = false;
    expectStored("sphere with edges");
}

TEST_F(SculptureTest, LooksTheSameMeasuredInMillimetres)
{
    showSphere();
    wall.instance->setSize(1000);
    wall.camera.setPosition({10000, 0, 0});
    expectStored("smooth sphere");
}

// Seen from either side, and mirrored, the balls stand out to the eye and are lit from above.
TEST_F(SculptureTest, BumpsStandOut)
{
    addBumps("");
    expectStored("bumps on a mesh");
    wall.instance->setScales({1, -1, 1});
    expectStored("bumps on a mirrored mesh");
    wall.instance->setScales({1, 1, 1});
    addBumps("ParaX");
    expectStored("projected bumps");
    showSphere();
    addBumps("PerpZ");
    wall.material->setScales(QorMaterial::BumpMap, {0.5f, 2});
    expectStored("bumps around a sphere");
}

// A highlight lies across the grain of brushed metal. The map turns it on the right half.
TEST_F(SculptureTest, BrushedMetalShinesAcrossItsGrain)
{
    showSphere();
    wall.material->setDiffuse(0.3f);
    wall.material->setSpecular(1);
    wall.material->setRoughness(Pi / 12);
    wall.material->setAnisotropy(0.8f);
    expectStored("brushed upwards");
    wall.material->setAnisotropyOrientation(Pi / 2);
    expectStored("brushed around");

    constexpr Vect3 Points[] = {{0, -1, -1}, {0, 1, -1}, {0, 1, 1}, {0, -1, 1}};
    constexpr FaceRow Faces[] = {{0, 1, 2, 3}};
    constexpr Vect2 TexCoords[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    wall.object->setShape(&buildMeshShape(wall.universe, "Plate", {Points, Faces, {}, TexCoords}));
    wall.material->setPicture(
        QorMaterial::AnisotropyOrientationMap,
        &addPicture(wall.universe, {64, 4}, [](int x, int) { return Pixel24::rgb(x < 32 ? 0 : 127, 0, 0); }));
    wall.material->setAnisotropyOrientation(0);
    wall.material->setAnisotropy(1);
    lamp.setSunDirection({1, 0, 0});
    expectStored("brushed two ways");
}

// What was drawn before it leaves nothing on it.
TEST_F(SculptureTest, BrushedMetalMayBeEmbossedByAProjection)
{
    addBumps("ParaX");
    wall.material->setSpecular(1);
    wall.material->setRoughness(Pi / 12);
    wall.material->setAnisotropy(0.8f);
    const Picture24 first = wall.draw();
    QorShape* const plate = wall.object->getShape();
    showSphere();
    addBumps("");
    wall.draw();
    wall.object->setShape(plate);
    addBumps("ParaX");
    const Picture24& again = wall.draw();
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            ASSERT_EQ(again.getPixel({x, y}), first.getPixel({x, y})) << x << ',' << y;
}

// The lower left corner of the map holds everywhere.
TEST_F(SculptureTest, BrushedMetalNeedsNoTexCoords)
{
    forgetTexCoords(wall);
    wall.material->setDiffuse(0);
    wall.material->setSpecular(0.9f);
    wall.material->setRoughness(Pi / 12);
    wall.material->setAnisotropy(1);
    lamp.setSunDirection({1, 0.3f, 0});
    const auto showsHighlight = [this] { return wall.look({32, 32}).green > 100; };
    EXPECT_TRUE(showsHighlight());
    wall.material->setPicture(
        QorMaterial::AnisotropyOrientationMap,
        &addPicture(wall.universe, {64, 4}, [](int x, int) { return Pixel24::rgb(x < 32 ? 127 : 0, 0, 0); }));
    EXPECT_FALSE(showsHighlight());
}

// On a lid or a table top, what goes around an upright axis has no direction but for rounding.
TEST_F(SculptureTest, LidsHoldStillWhileTheCameraMovesByAHair)
{
    struct Case {
        std::string name;
        std::function<void()> choose;
    };
    std::vector<Case> cases{{"brushed", [this] {
                                 wall.material->setSpecular(1);
                                 wall.material->setRoughness(Pi / 12);
                                 wall.material->setAnisotropy(1);
                             }}};
    for (const ProjectionParmizer& projection : textureProjections()) {
        cases.push_back({"embossed " + std::string(projection.name), [&] { addBumps(projection.name); }});
        cases.push_back({"printed " + std::string(projection.name), [&] {
                             wall.material->setPicture(
                                 Texture, &addPicture(wall.universe, {256, 256}, [](int x, int y) {
                                     return (x ^ y) & 32 ? Pixel24{255, 255, 255} : Pixel24{};
                                 }));
                             wall.material->setProjection(Texture, projection);
                         }});
    }
    wall.object->setShape(
        buildRevolvedShape(wall.universe, {PointList{{0, -0.8f}, {0.7f, -0.8f}, {0.7f, 0.8f}, {0, 0.8f}}, 24,
                                           TwoPi, 0.8f, true}));
    lamp.setSunDirection({-0.8f, -0.2f, 0.8f});
    wall.camera.setOrientation(directionToEuler(normalised(Vect3{-8, -3, -5})));
    for (const Case& c : cases) {
        wall.instance->setMaterial(wall.material = &wall.universe.materials.add("Paint"));
        c.choose();
        Picture24 first{{1, 1}};
        for (int step = 0; step < 8; ++step) {
            wall.camera.setPosition({8, 3 + 1e-6f * static_cast<float>(step), 5});
            const Picture24& now = wall.draw();
            if (step == 0)
                first = now;
            int most = 0;
            for (int i = 0; i < 64 * 64; ++i)
                most = std::max(most, std::abs(now.getPixel({i % 64, i / 64}).green -
                                               first.getPixel({i % 64, i / 64}).green));
            EXPECT_LE(most, 2) << c.name << ", step " << step;
        }
    }
}

// The sky is above, and the sun on the same side as outside.
TEST_F(SculptureTest, MirrorsItsSurroundings)
{
    wall.material->setDiffuse(0);
    wall.material->setReflection(1);
    wall.material->setReflectionMap(&addPicture(wall.universe, {64, 32}, [](int x, int y) {
        const auto way = static_cast<std::uint8_t>(4 * x);
        return y < 16 ? Pixel24::rgb(way, 100, 0) : Pixel24::rgb(way, 200, 255);
    }));
    showSphere();
    expectStored("mirror");
}

TEST_F(SculptureTest, CarvesThingsOutOfMarble)
{
    QorSolidTexture& marble = wall.universe.solidTextures.add("Marble");
    WaveSTC& veins = marble.addComponent();
    QorNoiseGenerator& noise = wall.universe.noiseGenerators.add("Noise");
    noise.setHarmonicCount(3);
    veins.setTurbulence(&noise);
    veins.setTurbulenceFrequencies({2, 2, 2});
    wall.material->setSolidTexture(&marble);
    showSphere();
    expectStored("grey marble");

    QorColorMap& colors = wall.universe.colorMaps.add("Colours");
    ColorStrip& strip = colors.splitLastStrip();
    const auto addColor = [&](const Vect3& rgb) {
        QorColor& color = wall.universe.colors.add("Colour");
        color.setRGB(rgb);
        return &color;
    };
    strip.setStartColor(addColor({0.2f, 0.5f, 0.1f}));
    strip.setEndColor(addColor({1, 0.9f, 0.8f}));
    wall.material->setColorMap(&colors);
    wall.material->setScale(0.5f);
    expectStored("coloured marble");
}

} // namespace
} // namespace qorin
