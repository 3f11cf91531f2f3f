#include "render/kernels/kernels.h"
#include "render/pick.h"
#include "tests/dice.h"
#include "tests/platform/manual_devices.h"
#include "tests/render/is_color.h"
#include "wall.h"

namespace qorin {
namespace {

TEST(RenderFrameTest, ShowsAWallFromItsFrontOnly)
{
    Wall wall;
    EXPECT_THAT(wall.look(), IsColor(255, 255, 255));
    wall.camera.setPosition({-10, 0, 0});
    wall.camera.setOrientation({Pi, 0, 0});
    EXPECT_THAT(wall.look(), IsColor(0, 0, 255));
    wall.material->setTwoSided(true);
    EXPECT_THAT(wall.look(), IsColor(255, 255, 255));
}

TEST(RenderFrameTest, LeavesNothingOfTheFrameBefore)
{
    Wall wall;
    wall.picture = Picture24({101, 67});
    for (const bool isRefined : {false, true}) {
        wall.request.isRefined = isRefined;
        wall.instance->setPosition({0, 0, 0});
        wall.draw();
        wall.instance->setPosition({0, 99, 0});
        wall.draw();
        wall.picture.fillRect({40, 20, 10, 10}, {1, 2, 3}); // by somebody else
        wall.draw();
        for (int pixel = 0; pixel < 101 * 67; ++pixel)
            ASSERT_THAT(wall.picture.getPixel({pixel % 101, pixel / 101}), IsColor(0, 0, 255)) << pixel;
    }
}

TEST(RenderFrameTest, EndsWithEscape)
{
    ManualDevices devices;
    Wall wall;
    wall.draw();
    EXPECT_FALSE(wall.renderer.wasLate());
    devices.timePerLook = 100;
    devices.keys = {key::Escape};
    wall.draw();
    EXPECT_TRUE(wall.renderer.wasLate());
}

// Forty objects, each of which holds the one before it twice: there is no time limit, and no memory for that.
TEST(RenderFrameTest, GivesUpAPictureOfASceneWithoutEnd)
{
    Wall wall;
    for (int i = 0; i < 40; ++i) {
        QorObject& holder = wall.universe.objects.add("Holder");
        holder.createSO(wall.scene);
        holder.createSO(wall.scene);
        wall.scene = &holder;
    }
    for (const Shading shading : {Shading::Textured, Shading::Realistic}) {
        wall.request.shading = shading;
        wall.draw();
        EXPECT_TRUE(wall.renderer.wasLate());
    }
}

// The same panes cover the whole picture, which is coloured in several steps then, or only its middle.
TEST(RenderFrameTest, ShowsAllPanesOfManyBehindEachOther)
{
    Wall wall;
    wall.material->setEmissive(0.5f);
    std::vector<SO*> panes;
    for (int i = 0; i < 100; ++i) {
        QorMaterial& glass = wall.universe.materials.add("Glass", wall.material);
        glass.setTransparency(0.9f);
        QorColor& color = wall.universe.colors.add("Color");
        color.setRGB({i % 3 == 0 ? 1.0f : 0.2f, i % 7 == 0 ? 1.0f : 0.2f, static_cast<float>(i) / 100});
        glass.setColor(QorMaterial::Diffuse, &color);
        panes.push_back(wall.scene->createSO(wall.object));
        panes.back()->setMaterial(&glass);
        panes.back()->setPosition({0.01f * static_cast<float>(i + 1), 0, 0});
    }
    wall.picture = Picture24({64, 64});
    for (const bool isRefined : {false, true}) {
        wall.request.isRefined = isRefined;
        const auto look = [&](float size) {
            for (SO* const pane : panes)
                pane->setSize(size);
            return wall.draw().getPixel({32, 32});
        };
        const Pixel24 whole = look(1), middle = look(0.1f);
        EXPECT_THAT(whole, IsColor(middle.red, middle.green, middle.blue)) << isRefined;
    }
}

// Only one of the four tiles is full of panes, and takes longer than a step, but not as long as three.
TEST(RenderFrameTest, EndsWithASlowTile)
{
    ManualDevices devices;
    Wall wall;
    wall.material->setTransparency(0.9f);
    wall.material->setEmissive(0.02f);
    for (int i = 0; i < 100; ++i) {
        SO* const pane = wall.scene->createSO(wall.object);
        pane->setMaterial(wall.material);
        pane->setPosition({0.001f * static_cast<float>(i), 0.5f, 0.5f});
        pane->setSize(0.3f);
    }
    wall.picture = Picture24({128, 128});
    wall.request.isRefined = true;
    devices.timePerLook = 1;
    wall.draw();
    const double start = devices.milliseconds();
    const Picture24 whole = wall.draw();
    const double time = devices.milliseconds() - start;

    wall.picture = Picture24({128, 128});
    wall.request.stepTime = time / 2;
    int frames = 0;
    for (bool areTilesMissing = true; areTilesMissing && frames < 10; ++frames) {
        areTilesMissing = wall.renderer.draw(wall.request, wall.picture);
        wall.request.goesOn = true;
    }
    EXPECT_GT(frames, 1);
    EXPECT_LT(frames, 10);
    for (int pixel = 0; pixel < 128 * 128; ++pixel)
        ASSERT_EQ(wall.picture.getPixel({pixel % 128, pixel / 128}),
                  whole.getPixel({pixel % 128, pixel / 128}))
            << pixel;
}

// A frame without any time leaves all tiles to the next one, which draws each by itself and not many in a
// strip. Between tins one sees narrow parts of those behind them.
TEST(RenderFrameTest, IsTheSameInPieces)
{
    constexpr int Width = 640;
    Wall wall;
    std::vector<Vect3> points;
    std::vector<FaceRow> faces;
    constexpr std::uint32_t Sides = 14;
    for (std::uint32_t i = 0; i < Sides; ++i) {
        const float angle = TwoPi * static_cast<float>(i) / Sides;
        for (const float height : {0.0f, 1.0f})
            points.push_back({std::cos(angle), std::sin(angle), height});
        const std::uint32_t next = (i + 1) % Sides;
        faces.push_back({2 * i, 2 * next, 2 * next + 1, 2 * i + 1});
    }
    QorObject& tin = buildMeshObject(wall.universe, "Tin", {points, faces, {}, {}});
    std::vector<QorMaterial*> paints;
    for (int i = 1; i < 8; ++i) {
        paints.push_back(&wall.universe.materials.add("Paint", wall.material));
        paints.back()->setEmissive(static_cast<float>(i) / 8);
    }
    for (int i = 0; i < 40'000; ++i) {
        SO* const instance = wall.scene->createSO(&tin);
        instance->setMaterial(paints[static_cast<std::size_t>(i) * 5 / 3 % paints.size()]);
        instance->setPosition({-0.25f * static_cast<float>(i % 20),
                               0.15f * static_cast<float>(i / 20 % 100) - 7,
                               0.3f * static_cast<float>(i / 2000) - 3});
        instance->setScales({0.06f, 0.06f, 0.25f});
    }
    wall.request.isRefined = wall.request.antialiasing.isAdaptive = true;
    wall.request.antialiasing.threshold = 0;
    Dice dice;
    int different = 0;
    for (int view = 0; view < 10; ++view) {
        wall.camera.setPosition({dice.between(15, 50), dice.between(-7, 7), dice.between(-3, 5)});
        wall.camera.setFocalLength(dice.between(1000, 2500));
        wall.picture = Picture24({Width, Width});
        wall.request.stepTime = WorkLimit::AnyTime;
        wall.request.goesOn = false;
        const Picture24 whole = wall.draw();
        wall.picture = Picture24({Width, Width});
        wall.request.stepTime = 0;
        EXPECT_TRUE(wall.renderer.draw(wall.request, wall.picture));
        wall.request.stepTime = WorkLimit::AnyTime;
        wall.request.goesOn = true;
        EXPECT_FALSE(wall.renderer.draw(wall.request, wall.picture));
        different += countDifferences(wall.picture, whole);
    }
    EXPECT_EQ(different, 0);
}

// As packets on a shelf, seen from the front. Some joints lie exactly on the middles of pixels, but for the
// rounding, which is different for each neighbour.
TEST(TouchingThingsTest, HideWhatIsBehindThem)
{
    constexpr float Width = 0.1f;
    Wall wall;
    wall.picture = Picture24({33, 33});
    wall.instance->setPosition({0, -9, 0});
    for (int i = 0; i < 400; ++i) {
        SO& tile = *wall.scene->createSO(wall.object);
        tile.setMaterial(wall.material);
        tile.setScales({1, Width / 2, Width / 2});
        tile.setPosition({0, static_cast<float>(i % 20) * Width, static_cast<float>(i / 20) * Width});
    }
    wall.camera.setPerspective(false);
    wall.camera.setScale(100);
    for (int i = 2; i < 18; ++i) {
        const float joint = (static_cast<float>(i) + 0.5f) * Width;
        wall.camera.setPosition({10, joint, joint});
        wall.draw();
        for (int pixel = 0; pixel < 33 * 33; ++pixel)
            ASSERT_EQ(wall.picture.getPixel({pixel % 33, pixel / 33}).red, 255) << i << ' ' << pixel;
    }
}

// A red plate on the upper half of a white wall.
void expectPlateInFront(Wall& wall, const SO& plate)
{
    for (const bool hasPerspective : {true, false}) {
        wall.camera.setPerspective(hasPerspective);
        for (const bool isRefined : {true, false}) {
            wall.request.isRefined = wall.request.antialiasing.isAdaptive = isRefined;
            EXPECT_THAT(wall.look({16, 24}), IsColor(255, 0, 0));
            EXPECT_THAT(wall.look({16, 8}), IsColor(255, 255, 255));
        }
        const std::optional<Pick> picked =
            pickAt({.object = wall.scene, .camera = &wall.camera, .size = {32, 32}, .pixel = {16, 24}});
        EXPECT_TRUE(picked && picked->instance == &plate);
    }
}

// The wall is as large as one sees it from there: a product, or a street.
TEST(TouchingThingsTest, LabelsAreSeenFromAnyDistance)
{
    Wall wall;
    QorObject& label = wall.universe.objects.add("Label");
    SO &instance = *wall.scene->createSO(&label), &plate = *label.createSO(nullptr);
    QorColor& color = wall.universe.colors.add("Red");
    color.setRGB({1, 0, 0});
    QorMaterial& red = wall.universe.materials.add("Red", wall.material);
    red.setColor(QorMaterial::Diffuse, &color);
    instance.setMaterial(&red);
    for (const float distance : {1e3f, 1e4f, 1e5f, 1e6f}) {
        const float size = distance / 10;
        wall.instance->setSize(size);
        plate.setObject(&buildBoxObject(wall.universe, {0.01f, 2 * size, size}, "Plate"));
        plate.setPosition({0.01f, 0, size / 2});
        wall.camera.setScale(16 / size);
        for (const float angle : {0.0f, 1.0f}) {
            wall.camera.setPosition(Vect3{distance, 0, 0} * Mat4{rotationZ(angle), {}});
            wall.camera.setOrientation({angle, 0, 0});
            for (const char* const kind : {"type=label", "type=tool,propType=STICKER"}) {
                SCOPED_TRACE(testing::Message() << kind << ' ' << distance << ' ' << angle);
                label.setUserData(kind);
                expectPlateInFront(wall, instance);
            }
        }
    }
}

// The edges between them lie on the middles of pixels.
TEST(TouchingThingsTest, FacesOfAPaneAreSeenOnce)
{
    constexpr int Count = 16;
    std::vector<Vect3> points;
    std::vector<FaceRow> faces;
    for (std::uint32_t i = 0; i < (Count + 1) * (Count + 1); ++i) {
        const std::uint32_t column = i % (Count + 1), row = i / (Count + 1);
        points.push_back(
            {0, static_cast<float>(column) * 0.1f - 0.8f, static_cast<float>(row) * 0.1f - 0.8f});
        if (column < Count && row < Count)
            faces.push_back({i, i + 1, i + Count + 2, i + Count + 1});
    }
    Wall wall;
    wall.picture = Picture24({33, 33});
    QorMaterial& glass = wall.universe.materials.add("Glass");
    glass.setAmbient(0);
    glass.setDiffuse(0);
    glass.setTransparency(0.5f);
    SO& pane = *wall.scene->createSO(&buildMeshObject(wall.universe, "Pane", {points, faces}));
    pane.setMaterial(&glass);
    pane.setPosition({1, 0, 0});
    wall.camera.setPerspective(false);
    wall.camera.setScale(100);
    for (int i = -5; i < 6; ++i) {
        const float edge = static_cast<float>(i) * 0.1f, betweenPixels = edge + 0.005f;
        wall.camera.setPosition(i % 2 ? Vect3{10, edge, betweenPixels} : Vect3{10, betweenPixels, edge});
        wall.draw();
        for (int pixel = 0; pixel < 33 * 33; ++pixel)
            ASSERT_NEAR(wall.picture.getPixel({pixel % 33, pixel / 33}).red, 127, 1) << i << ' ' << pixel;
    }
}

} // namespace
} // namespace qorin
