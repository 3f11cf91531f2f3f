#include "core/angles.h"
#include "render/filters.h"
#include "render/kernels/kernels.h"
#include "render/render_options.h"
#include "render/sample_grids.h"
#include "scene/lighting.h"
#include "scene/mesh/revolved_shape.h"
#include "tests/dice.h"
#include "tests/render/is_color.h"
#include "wall.h"

#include <set>

namespace qorin {
namespace {

// A white wall before black nothing. It is 32 pixels wide, so a pixel is a sixteenth long.
class SmoothWall : public Wall {
public:
    SmoothWall()
    {
        request.background = {0, 0, 0};
        request.isRefined = true;
        use();
    }

    void use() { request.setQuality(options); }

    void moveBy(float pixels) { instance->setPosition({0, pixels / 16, 0}); }

    RenderOptions options;
};

TEST(AntialiasingTest, GivesAPixelTheShareOfItThatTheWallCovers)
{
    const struct {
        const char* name;
        int method;
        float sensitivity;
        float edge; // how far inside its pixel
        int grey;
    } cases[] = {
        {"four samples", RenderOptions::FourSamples, 0.4f, 0.1875f, 191},
        {"sixteen samples", RenderOptions::Adaptive, 0.4f, 0.1875f, 207},
        {"a whole pixel", RenderOptions::Adaptive, 0.4f, 0, 255},
        {"a sixteenth", RenderOptions::Adaptive, 0.4f, 0.9375f, 15},
        {"only black and white are sharp enough", RenderOptions::Adaptive, 0, 0.1875f, 207},
    };
    for (const auto& c : cases) {
        for (const bool vectors : {false, true}) {
            allowVectorExtensions(vectors);
            SmoothWall wall;
            wall.options.setAntialiasingMethod(c.method);
            wall.options.setAntialiasingSensitivity(c.sensitivity);
            wall.use();
            wall.moveBy(10 + c.edge);
            EXPECT_THAT(wall.look({10, 7}), IsColor(c.grey, c.grey, c.grey)) << c.name;
            EXPECT_THAT(wall.look({9, 7}), IsColor(0, 0, 0)) << c.name;
            EXPECT_THAT(wall.look({11, 7}), IsColor(255, 255, 255)) << c.name;
        }
    }
}

// Three times as bright as white, and each covers half of two pixels.
TEST(AntialiasingTest, CountsNoSampleAsMoreThanWhite)
{
    constexpr float Pixel = 1 / 16.0f;
    SmoothWall wall;
    wall.options.setAntialiasingMethod(RenderOptions::FourSamples);
    wall.use();
    wall.universe.workLighting.setAmbientIntensity(3);
    wall.material->setAmbient(1);
    wall.material->setEmissive(0);
    wall.instance->setPosition({0, 9, 0});
    for (int i = 0; i < 16 * 32; ++i) {
        SO& chip = *wall.scene->createSO(wall.object);
        chip.setMaterial(wall.material);
        chip.setSize(Pixel / 2);
        chip.setPosition({0, Pixel * static_cast<float>(i % 16 * 2 - 15),
                          Pixel * (static_cast<float>(i / 16 - 16) + 0.5f)});
    }
    wall.draw();
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 32; ++x)
            EXPECT_NEAR(wall.picture.getPixel({x, y}).red, 127, 1) << x << ' ' << y;
}

TEST(AntialiasingTest, FourSamplesAreEnoughWhereLittleChanges)
{
    SmoothWall wall;
    wall.request.background = {0.8f, 0.8f, 0.8f};
    wall.moveBy(10.1875f);
    EXPECT_THAT(wall.look({10, 7}), IsColor(242, 242, 242)); // a quarter of the background
    wall.options.setAntialiasingSensitivity(0.8f);
    wall.use();
    EXPECT_THAT(wall.look({10, 7}), IsColor(245, 245, 245)); // three sixteenths of it
}

TEST(AntialiasingTest, MakesASteadyRampOfAFlatEdge)
{
    SmoothWall wall;
    wall.instance->setOrientation({0, 0, std::atan(1 / 16.0f)});
    wall.instance->setPosition({0, 0, -1 - 1 / 32.0f / std::cos(std::atan(1 / 16.0f))});
    wall.draw();
    for (int x = 8; x < 24; ++x) {
        int light = 0;
        for (int y = 0; y < 32; ++y)
            light += wall.picture.getPixel({x, y}).red;
        const float height = 15.5f + (static_cast<float>(x) + 0.5f - 16) / 16;
        EXPECT_NEAR(static_cast<float>(light) / 255, height, 0.07f) << x;
    }
}

// However they lie before and beside each other.
TEST(AntialiasingTest, GivesEachOfManyThingsItsShareOfAPixel)
{
    constexpr int Size = 96;
    SmoothWall wall;
    wall.request.shading = Shading::Flat;
    wall.request.antialiasing.threshold = 0;
    wall.universe.workLighting.addLight().setSunDirection({1, 0.5f, 0.7f});
    QorObject& product =
        buildMeshObject(wall.universe, "Product", {Box3{{0, 0, 0}, {1, 1, 1}}.corners(), BoxFaces});
    wall.instance->setPosition({-6, 0, 0});
    Dice dice;
    for (int i = 0; i < 60; ++i) {
        SO& instance = *wall.scene->createSO(&product);
        const float across = dice.between(0.05f, 0.4f);
        instance.setPosition(
            {-0.5f * static_cast<float>(i / 6), dice.between(-1, 0.9f), dice.between(-1, 0.7f)});
        instance.setScales({0.3f, across, dice.between(0.05f, 0.5f)});
        instance.setOrientation({dice.between(-0.2f, 0.2f), 0, 0});
        QorColor& grey = wall.universe.colors.add("Grey");
        const float light = dice.between(0, 1);
        grey.setRGB({light, light, light});
        QorMaterial& material = wall.universe.materials.add("Paint");
        material.setColor(QorMaterial::Diffuse, &grey);
        instance.setMaterial(&material);
    }
    wall.picture = Picture24({Size, Size});
    const Picture24 refined = wall.draw();
    const std::vector<int> exact = wall.findExactGreens();
    double sum = 0;
    for (int y = 0; y < Size; ++y) {
        for (int x = 0; x < Size; ++x) {
            const int difference = std::abs(refined.getPixel({x, y}).green - exact[y * Size + x]);
            EXPECT_LE(difference, 50) << x << ' ' << y;
            sum += difference;
        }
    }
    EXPECT_LE(sum / (Size * Size), 1);
}

// Things in one colour, whose faces meet in many pixels. Where they leave nothing open, nothing shines
// through.
TEST(AntialiasingTest, ShowsNothingThatIsHidden)
{
    constexpr int Size = 96;
    SmoothWall wall;
    const auto put = [&](QorShape& shape, float size, int count) {
        QorObject& object = wall.universe.objects.add("Thing");
        object.setShape(&shape);
        Dice dice;
        for (int i = 0; i < count; ++i) {
            SO& instance = *wall.scene->createSO(&object);
            const auto turn = [&] { return dice.between(0, 6.28f); };
            instance.setPosition({-1, dice.between(-0.9f, 0.9f), dice.between(-0.9f, 0.9f)});
            instance.setOrientation({turn(), turn(), turn()});
            instance.setScales(Vect3{size, size, size} * dice.between(0.5f, 1));
            instance.setMaterial(wall.material);
        }
    };
    wall.instance->setPosition({0, 5, 0});
    put(buildMeshShape(wall.universe, "Box",
                       {Box3{{-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}}.corners(), BoxFaces}),
        0.5f, 20);
    put(*buildRevolvedShape(wall.universe, {{{0, 0}, {1, 0}, {1, 2}, {0, 2}}, 24}), 0.2f, 20);
    wall.picture = Picture24({Size, Size});
    const Picture24 refined = wall.draw();
    const std::vector<int> exact = wall.findExactGreens();
    // Where a gap ends, 64 places may miss it.
    const auto isOpen = [&](int x, int y) {
        return exact[y * Size + x] < 255 || exact[y * Size + x - 1] < 255 || exact[y * Size + x + 1] < 255 ||
               exact[(y - 1) * Size + x] < 255 || exact[(y + 1) * Size + x] < 255;
    };
    int covered = 0;
    for (int y = 1; y < Size - 1; ++y) {
        for (int x = 1; x < Size - 1; ++x) {
            if (isOpen(x, y))
                continue;
            ++covered;
            EXPECT_EQ(refined.getPixel({x, y}).green, 255) << x << ' ' << y;
        }
    }
    EXPECT_GT(covered, 1000);
}

// Their narrow faces at the outline lie between the first samples, and what is behind them must not get their
// place.
TEST(AntialiasingTest, SmallBallsKeepTheirOutlines)
{
    constexpr int Size = 96, Across = 5;
    SmoothWall wall;
    wall.object->setShape(buildSphereShape(wall.universe, 0.15f, 8));
    wall.instance->setPosition({0, 5, 0});
    Dice dice;
    for (int i = 0; i < Across * Across; ++i) {
        const auto place = [&](int number) {
            return 0.38f * static_cast<float>(number - Across / 2) + dice.between(-0.02f, 0.02f);
        };
        SO& instance = *wall.scene->createSO(wall.object);
        const float y = place(i % Across), z = place(i / Across);
        instance.setPosition({0, y, z});
        instance.setOrientation({dice.between(0, 6.28f), dice.between(-1, 1), 0});
        instance.setMaterial(wall.material);
    }
    wall.picture = Picture24({Size, Size});
    const Picture24 refined = wall.draw();
    const std::vector<int> exact = wall.findExactGreens();
    int wrong = 0;
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x)
            wrong += std::abs(refined.getPixel({x, y}).green - exact[y * Size + x]) > 64;
    EXPECT_LE(wrong, 8);
}

// Most faces of a thin round post lie between the first samples of each pixel. It may not become a broken
// line, nor jump while it moves.
TEST(AntialiasingTest, ThinPostsAreWhole)
{
    constexpr float PixelsPerMetre = 16;
    for (const bool isRealistic : {false, true}) {
        for (const int sides : {4, 16, 32}) {
            for (const float width : {0.5f, 1.0f}) {
                for (const bool isSmooth : {false, true}) {
                    SmoothWall wall;
                    if (isRealistic) {
                        wall.request.shading = Shading::Realistic;
                        wall.universe.realLighting.addLight();
                    }
                    wall.object->setShape(
                        buildRevolvedShape(wall.universe, {{{0, -2}, {0.5f, -2}, {0.5f, 2}, {0, 2}},
                                                           sides,
                                                           TwoPi,
                                                           isSmooth ? std::optional(1.0f) : std::nullopt}));
                    wall.instance->setScales({width / PixelsPerMetre, width / PixelsPerMetre, 1});
                    for (const float angle : {0.0f, 0.47f}) {
                        wall.instance->setOrientation({0, 0, angle});
                        for (int i = 0; i < 10; ++i) {
                            wall.moveBy(0.1f * static_cast<float>(i));
                            wall.draw();
                            for (int y = 0; y < 32; ++y) {
                                float light = 0;
                                for (int x = 0; x < 32; ++x)
                                    light += static_cast<float>(wall.picture.getPixel({x, y}).green) / 255;
                                // Sixteen samples tell no more of half a pixel.
                                ASSERT_NEAR(light * std::cos(angle) / width, 1, width < 1 ? 0.45f : 0.25f)
                                    << sides << " sides, " << width << " wide, turned by " << angle
                                    << ", row " << y << (isRealistic ? ", realistic" : "")
                                    << (isSmooth ? ", smooth" : "");
                            }
                        }
                    }
                }
            }
        }
    }
}

// Most rows of a wire have none of the first samples. It has no gaps all the same, whoever colours it, and
// wherever a pane of glass ends.
TEST(AntialiasingTest, WiresHaveNoGaps)
{
    constexpr float Pixel = 1.0f / 16, Width = 0.2f * Pixel, NoSample = 0.1f * Pixel;
    constexpr float Panes[] = {9, 0, 1 + 0.9f * (8 * Pixel - NoSample)}; // away, before the wire, beside it
    for (const bool isRealistic : {false, true}) {
        for (const float pane : Panes) {
            for (int i = 0; i < 10; ++i) {
                SmoothWall wall;
                if (isRealistic) {
                    wall.request.shading = Shading::Realistic;
                    wall.universe.realLighting.addLight();
                }
                QorObject& wire = wall.universe.objects.add("Wire");
                wire.setShape(buildRevolvedShape(wall.universe,
                                                 {{{0, -2}, {Width / 2, -2}, {Width / 2, 2}, {0, 2}}, 4}));
                SO& placed = *wall.scene->createSO(&wire);
                placed.setMaterial(wall.material);
                placed.setPosition({0, (4 + 0.1f * static_cast<float>(i)) * Pixel, 0});
                placed.setOrientation({0, 0, 0.02f * static_cast<float>(i % 2)});
                QorMaterial& glass = wall.universe.materials.add("Glass");
                glass.setTransparency(0.8f);
                wall.instance->setMaterial(&glass);
                wall.instance->setPosition({1, pane, 0});
                wall.instance->setOrientation({0, 0, 0.01f});
                wall.draw();
                for (int y = 0; y < 32; ++y) {
                    int light = 0;
                    for (int x = 16; x < 24; ++x)
                        light = std::max<int>(light, wall.picture.getPixel({x, y}).green);
                    ASSERT_GT(light, 8) << "row " << y << ", step " << i << ", pane at " << pane
                                        << (isRealistic ? ", realistic" : "");
                }
            }
        }
    }
}

// One mesh, so that its far side is known first.
TEST(AntialiasingTest, ShowsNothingBeforeTheFrontClip)
{
    SmoothWall wall;
    constexpr Vect3 Points[] = {{0, -0.3f, -0.3f}, {0, 0.3f, -0.3f}, {0, 0.3f, 0.3f}, {0, -0.3f, 0.3f},
                                {5, -0.3f, -0.3f}, {5, 0.3f, -0.3f}, {5, 0.3f, 0.3f}, {5, -0.3f, 0.3f}};
    constexpr FaceRow Faces[] = {{0, 1, 2, 3}, {4, 5, 6, 7}};
    wall.object->setShape(buildMeshObject(wall.universe, "Sides", {Points, Faces}).getShape());
    wall.camera.setClipDistance(8);
    wall.camera.setFrontClip(true);
    EXPECT_THAT(wall.look({9, 16}), IsColor(0, 0, 0)); // where only the near side is
    EXPECT_THAT(wall.look(), IsColor(255, 255, 255));
}

// Many of its faces lie between all samples, and neither a hole nor a rim may show there.
TEST(AntialiasingTest, ABallOfTinyFacesKeepsItsSize)
{
    constexpr float Radius = 0.7f, PixelsPerMetre = 16;
    for (const int steps : {30, 100, 250}) {
        SmoothWall wall;
        wall.object->setShape(buildSphereShape(wall.universe, Radius, steps));
        wall.draw();
        float light = 0;
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 32; ++x)
                light += static_cast<float>(wall.picture.getPixel({x, y}).red) / 255;
        const float radius = Radius * PixelsPerMetre;
        EXPECT_NEAR(light / (Pi * radius * radius), 1, 0.03f) << steps;
    }
}

TEST(AntialiasingTest, SamplesStayInTheirPixelsAndApartFromEachOther)
{
    for (const float jitter : {0.0f, 1.0f}) {
        const RefinedSamples samples = refinedSamples(true, jitter);
        for (int pixel = 0; pixel < 64; ++pixel) {
            std::set<int> columns, rows;
            for (const SampleGrid* grid :
                 {&samples.first, &samples.others[0], &samples.others[1], &samples.others[2]}) {
                for (int i = 0; i < 4; ++i) {
                    const int lane = pixel % 2 * 4 + i;
                    const float x = grid->x[pixel / 2][lane] - static_cast<float>(pixel % 8),
                                y = grid->y[pixel / 2][lane] - static_cast<float>(pixel / 8);
                    ASSERT_TRUE(x >= 0 && x <= 1 && y >= 0 && y <= 1) << pixel << ' ' << x << ' ' << y;
                    columns.insert(static_cast<int>(x * 16));
                    rows.insert(static_cast<int>(y * 16));
                }
            }
            EXPECT_GE(columns.size(), jitter > 0 ? 5u : 16u) << pixel;
            EXPECT_GE(rows.size(), jitter > 0 ? 5u : 16u) << pixel;
        }
    }
}

TEST(AntialiasingTest, AWideFilterKeepsEvenColorsAndKnowsNoTiles)
{
    SmoothWall wall;
    wall.options.setAntialiasingFilter(RenderOptions::Gaussian);
    wall.use();
    wall.material->setEmissive(0.5f);
    wall.picture = Picture24({150, 70});
    wall.draw();
    for (int y = 0; y < 70; ++y)
        for (int x = 0; x < 150; ++x)
            ASSERT_THAT(wall.picture.getPixel({x, y}), IsColor(127, 127, 127)) << x << ' ' << y;

    // The samples next to an edge count on its other side as well, wherever it lies.
    const auto weights = FilterKernel(GaussianFilter(2.5f)).weights();
    const float outside = weights[3] + weights[7] + weights[11] + weights[15];
    wall.material->setEmissive(1);
    for (const int edge : {40, 62, 64, 124, 128}) {
        wall.instance->setPosition({0, static_cast<float>(edge) / 75, 0});
        const int faint = static_cast<int>(outside * 255);
        EXPECT_THAT(wall.look({edge - 1, 33}), IsColor(faint, faint, faint)) << edge;
        EXPECT_THAT(wall.look({edge, 33}), IsColor(255 - faint, 255 - faint, 255 - faint)) << edge;
    }
}

TEST(StereoTest, EachEyeSeesThingsFromItsOwnSide)
{
    // Both see the same at the distance of 10, and the wall is half as far as that. Its edge moves by 2
    // pixels.
    SmoothWall wall;
    wall.camera.setViewWidth(4);
    wall.camera.setEyesSeparation(0.125f);
    wall.moveBy(16);
    const auto edgeFor = [&](int mode) {
        wall.camera.setStereoMode(mode);
        wall.draw();
        int x = 0;
        while (x < 32 && wall.picture.getPixel({x, 16}).green < 128)
            ++x;
        return x;
    };
    EXPECT_EQ(edgeFor(VisuParamsAttributes::CenterEye), 16);
    EXPECT_EQ(edgeFor(VisuParamsAttributes::LeftEye), 18);
    EXPECT_EQ(edgeFor(VisuParamsAttributes::RightEye), 14);

    wall.camera.setStereoMode(VisuParamsAttributes::BothEyes);
    EXPECT_THAT(wall.look({13, 16}), IsColor(0, 0, 0));
    EXPECT_THAT(wall.look({16, 16}), IsColor(0, 216, 255)); // only the right eye
    EXPECT_THAT(wall.look({20, 16}), IsColor(255, 216, 255));
    QorColor& red = wall.universe.colors.add("Red");
    red.setRGB({1, 0, 0});
    wall.material->setColor(QorMaterial::Diffuse, &red);
    EXPECT_THAT(wall.look({20, 16}), IsColor(76, 65, 76)); // as bright as red is

    wall.camera.setPerspective(false);
    EXPECT_EQ(edgeFor(VisuParamsAttributes::LeftEye), edgeFor(VisuParamsAttributes::RightEye));
}

// What shines more than white counts in full for the brightness that both eyes get, also in those cells that
// are drawn again for an edge in them.
TEST(StereoTest, BrightThingsLookAlikeBesideEdgesOfGlass)
{
    SmoothWall wall;
    wall.request.antialiasing.isAdaptive = true;
    wall.universe.workLighting.setAmbientIntensity(3);
    QorColor& red = wall.universe.colors.add("Red");
    red.setRGB({0.8f, 0, 0});
    wall.material->setColor(QorMaterial::Diffuse, &red);
    wall.material->setAmbient(1);
    wall.material->setEmissive(0);
    QorMaterial& glass = wall.universe.materials.add("Glass");
    glass.setTransparency(0.2f);
    glass.setAmbient(0);
    SO& pane = *wall.scene->createSO(wall.object);
    pane.setMaterial(&glass);
    pane.setPosition({1, 1.2f, 0}); // all but its left edge lies beyond the picture
    wall.camera.setStereoMode(VisuParamsAttributes::BothEyes);
    wall.camera.setEyesSeparation(0);

    const Picture24 refined = wall.draw();
    const std::vector<int> exact = wall.findExactGreens();
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 32; ++x)
            EXPECT_NEAR(refined.getPixel({x, y}).green, exact[static_cast<std::size_t>(y * 32 + x)], 8)
                << x << ' ' << y;
}

} // namespace
} // namespace qorin
