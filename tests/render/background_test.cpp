#include "render/kernels/kernels.h"
#include "render/panorama.h"
#include "render/render_options.h"
#include "scene/background.h"
#include "scene/lighting.h"
#include "scene/qor_picture.h"
#include "scene/rotation.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/manual_devices.h"
#include "tests/render/is_color.h"
#include "tests/render/stored_pictures.h"
#include "tests/trace_recorder.h"
#include "wall.h"

#include <atomic>
#include <new>

namespace qorin {
namespace {

template <class Paint>
std::unique_ptr<TruePicture> paint(PictureSize size, Paint colorOf)
{
    auto picture = std::make_unique<TruePicture>(size);
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) {
            const Pixel24 color = colorOf(x, y);
            std::copy_n(&color.blue, 3, picture->pixels().row(y) + 3 * x);
        }
    picture->wrapBorder();
    return picture;
}

// The wall covers the right half of a view whose background is blue.
class BackgroundTest : public testing::Test, public Wall {
public:
    BackgroundTest()
    {
        instance->setPosition({0, 1, 0});
        request.shading = Shading::Textured;
    }

    void show(QorBackgroundSettings::Style style, std::unique_ptr<TruePicture> pixels)
    {
        QorPicture& behind = universe.pictures.add("Picture");
        behind.setPicture(std::move(pixels));
        background.setPicture(&behind);
        background.setStyle(style);
    }

    QorBackgroundSettings& background = universe.background;
};

TEST_F(BackgroundTest, APictureFillsTheViewPixelByPixel)
{
    const auto colorOf = [](int x, int y) {
        return Pixel24{static_cast<std::uint8_t>(8 * x), static_cast<std::uint8_t>(8 * y),
                       static_cast<std::uint8_t>((x + y) % 2 * 255)};
    };
    show(QorBackgroundSettings::Picture, paint({32, 32}, colorOf));
    for (const bool isInterpolated : {true, false}) {
        background.setPictureInterpolation(isInterpolated);
        for (const PicturePoint point : {PicturePoint{0, 0}, {15, 31}, {7, 20}, {1, 1}}) {
            const Pixel24 color = colorOf(point.x, point.y);
            EXPECT_THAT(look(point), IsColor(color.red, color.green, color.blue))
                << point.x << ' ' << point.y;
        }
    }
    EXPECT_THAT(look({20, 16}), IsColor(255, 255, 255)); // the wall
}

TEST_F(BackgroundTest, APictureIsNotSeenWhereOnlyColorsAre)
{
    show(QorBackgroundSettings::Picture, paint({2, 2}, [](int, int) { return Pixel24{0, 0, 255}; }));
    EXPECT_THAT(look({3, 3}), IsColor(255, 0, 0));
    request.showsPictures = false;
    EXPECT_THAT(look({3, 3}), IsColor(0, 0, 255));
    request.showsPictures = true;
    request.shading = Shading::Flat;
    EXPECT_THAT(look({3, 3}), IsColor(0, 0, 255));
    request.shading = Shading::Realistic;
    EXPECT_THAT(look({3, 3}), IsColor(255, 0, 0));
    universe.realLighting.setFog(true);
    EXPECT_THAT(look({3, 3}), IsColor(255, 255, 255)); // the colour of fog without one
}

TEST_F(BackgroundTest, MayBeFarBrighterThanWhite)
{
    request.background = {255, 255, 255};
    for (const int eyes : {VisuParamsAttributes::CenterEye, VisuParamsAttributes::BothEyes}) {
        camera.setStereoMode(eyes);
        EXPECT_THAT(look({3, 3}), IsColor(255, 255, 255)) << eyes;
    }
}

TEST_F(BackgroundTest, ABackPlaneStandsInTheScene)
{
    background.setBackPlane(true);
    background.setBackPlaneDepth(11); // one behind the wall
    EXPECT_THAT(look({20, 16}), IsColor(255, 255, 255));
    EXPECT_THAT(look({3, 16}), IsColor(0, 0, 255));
    background.setBackPlaneDepth(9);
    for (const PicturePoint corner : {PicturePoint{0, 0}, {31, 0}, {0, 31}, {31, 31}})
        EXPECT_THAT(look(corner), IsColor(0, 0, 255));

    // What it does not shine by itself is left to the lights, and there are none.
    request.shading = Shading::Realistic;
    universe.realLighting.setAmbientIntensity(0);
    background.setBackPlaneLuminosity(0.5f);
    EXPECT_THAT(look(), IsColor(0, 0, 127));

    show(QorBackgroundSettings::Picture, paint({2, 2}, [](int x, int y) {
             return Pixel24{0, y ? std::uint8_t{255} : std::uint8_t{0},
                            x ? std::uint8_t{255} : std::uint8_t{0}};
         }));
    background.setPictureInterpolation(false);
    background.setBackPlaneLuminosity(1);
    EXPECT_THAT(look({3, 3}), IsColor(0, 0, 0));
    EXPECT_THAT(look({28, 3}), IsColor(255, 0, 0));
    EXPECT_THAT(look({3, 28}), IsColor(0, 255, 0));

    // It also fills what an eye beside the camera sees.
    camera.setViewWidth(2);
    camera.setEyesSeparation(0.2f);
    background.setBackPlaneDepth(2000);
    for (const int eye : {VisuParamsAttributes::LeftEye, VisuParamsAttributes::RightEye}) {
        camera.setStereoMode(eye);
        EXPECT_THAT(look({0, 3}), IsColor(0, 0, 0)) << eye;
        EXPECT_THAT(look({31, 3}), IsColor(255, 0, 0)) << eye;
    }
}

TEST_F(BackgroundTest, ACubeOfPicturesSurroundsTheCamera)
{
    // One picture after the other, each a little brighter, and its right and its upper half marked.
    show(QorBackgroundSettings::CubeMap, paint({60, 10}, [](int x, int y) {
             return Pixel24{static_cast<std::uint8_t>(40 * (x / 10)),
                            y >= 5 ? std::uint8_t{200} : std::uint8_t{0},
                            x % 10 >= 5 ? std::uint8_t{200} : std::uint8_t{0}};
         }));
    instance->setPosition({0, 100, 0});
    camera.setFocalLength(300);
    const struct {
        Vect3 direction, up;
        int picture;
    } cases[] = {{{0, -1, 0}, {0, 0, 1}, 0}, {{-1, 0, 0}, {0, 1, 0}, 1}, {{0, 0, -1}, {0, 1, 0}, 2},
                 {{1, 0, 0}, {0, 1, 0}, 3},  {{0, 1, 0}, {0, 0, -1}, 4}, {{0, 0, 1}, {0, 1, 0}, 5}};
    for (const auto& c : cases) {
        const Vect3 right = cross(c.direction, c.up);
        camera.setOrientation(cameraMatrixToEuler(transposed({right, c.up, c.direction})));
        EXPECT_THAT(look({30, 30}), IsColor(200, 200, 40 * c.picture)) << c.picture;
        EXPECT_THAT(look({1, 30}), IsColor(0, 200, 40 * c.picture)) << c.picture;
        EXPECT_THAT(look({30, 1}), IsColor(200, 0, 40 * c.picture)) << c.picture;
    }
    request.showsPanoramas = false;
    EXPECT_THAT(look(), IsColor(0, 0, 255));
}

// A row of boxes around the camera, each in a colour of its own.
TEST_F(BackgroundTest, APanoramaGoesIntoAFileAndBehindAnotherScene)
{
    instance->setPosition({0, 100, 0});
    for (int i = 0; i < 12; ++i) {
        const float angle = TwoPi * static_cast<float>(i) / 12;
        SO* const box =
            scene->createSO(&buildBoxObject(universe, {2, 2, 1 + static_cast<float>(i % 4)}, "Box"));
        box->setPosition({5 * std::cos(angle), 5 * std::sin(angle), i % 2 ? 1.0f : -1.0f});
        QorColor& color = universe.colors.add("Colour");
        color.setRGB(
            {static_cast<float>(i % 3) / 2, static_cast<float>(i % 4) / 3, static_cast<float>(i) / 11});
        QorMaterial& paint = universe.materials.add("Paint");
        paint.setColor(QorMaterial::Diffuse, &color);
        box->setMaterial(&paint);
    }
    universe.workLighting.addLight().setSunDirection({1, 2, 3});
    camera.setPosition({});
    camera.setFocalLength(150);
    camera.setOrientation({0.3f, 0.2f, 0});
    draw();
    request.isRefined = true;
    const std::unique_ptr<TruePicture> panorama = renderPanorama(renderer, request, 200);
    picture = Picture24({120, 80});
    request.panorama = panorama.get();
    EXPECT_TRUE(looksAsStored("panorama", [&]() -> const Picture24& { return draw(); }));

    const ScratchFolder folder;
    const Str path = folder / "panorama.jpg";
    ASSERT_TRUE(savePanorama(*panorama, path));
    Wall other;
    QorPicture& saved = other.universe.pictures.add("Panorama");
    saved.setFileName(path);
    other.universe.background.setPicture(&saved);
    other.universe.background.setStyle(QorBackgroundSettings::CubeMap);
    other.camera = camera;
    other.instance->setPosition({0, 100, 0});
    other.picture = Picture24({120, 80});
    other.request.isRefined = true;
    other.request.shading = Shading::Textured;
    other.draw();
    int different = 0; // by more than a file loses
    for (int y = 0; y < 80; ++y)
        for (int x = 0; x < 120; ++x)
            different += std::abs(other.picture.getPixel({x, y}).green - picture.getPixel({x, y}).green) > 10;
    EXPECT_LT(different, 20);
    EXPECT_THAT(other.picture.getPixel({10, 5}), IsColor(0, 0, 254));
}

TEST_F(BackgroundTest, APanoramaShowsWhatTheSceneShows)
{
    camera.setFocalLength(500);
    tones.setGamma(2);
    material->setEmissive(0.25f);
    finishUniverseLoad(universe);
    request.object = scene;
    request.camera = &camera;
    request.tones = &tones;
    const std::unique_ptr<TruePicture> panorama = renderPanorama(renderer, request, 200);
    for (const Vect3& angles : {Vect3{0, 0, 0}, {0.2f, 0.1f, 0.3f}, {-0.3f, -0.2f, 0}}) {
        camera.setOrientation(angles);
        request.panorama = nullptr;
        const Picture24 expected = draw();
        request.panorama = panorama.get();
        draw();
        int different = 0;
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 32; ++x)
                different += std::abs(picture.getPixel({x, y}).red - expected.getPixel({x, y}).red) > 2;
        EXPECT_LE(different, 32) << angles.x; // along the edges of the wall
    }
}

TEST_F(BackgroundTest, NobodyWaitsLongForAPanorama)
{
    finishUniverseLoad(universe);
    request.object = scene;
    request.camera = &camera;
    request.tones = &tones;
    ManualDevices devices;
    EXPECT_TRUE(renderPanorama(renderer, request, 200));
    devices.timePerLook = 1000;
    EXPECT_FALSE(renderPanorama(renderer, request, 200));
}

TEST(PanoramaTest, HasFacesAboutAsSharpAsTheView)
{
    EXPECT_EQ(choosePanoramaSize({800, 600}, 454), 400); // no less than half the view
    EXPECT_EQ(choosePanoramaSize({1000, 1920}, 125), 1663);
    EXPECT_EQ(choosePanoramaSize({50, 20}, 350), 100);
    EXPECT_EQ(choosePanoramaSize({20000, 100}, 350), 4000);
}

// Throws so many times as it is told to.
std::atomic<int> failures = 0;
PlaneLanes failToProject(const PointLanes&)
{
    if (failures-- > 0)
        throw std::bad_alloc();
    return {};
}

TEST_F(BackgroundTest, IsSeenWhereAPartOfThePictureFails)
{
    static constexpr ProjectionParmizer Failing{"Failing", 8, {0, 0, 1}, failToProject};
    QorPicture& white = universe.pictures.add("White");
    white.setPicture(paint({1, 1}, [](int, int) { return Pixel24{255, 255, 255}; }));
    material->setPicture(QorMaterial::Texture, &white);
    material->setProjection(QorMaterial::Texture, Failing);
    picture = Picture24({300, 100});
    picture.fillRect({0, 0, 300, 100}, {1, 2, 3}); // what must not be seen any more

    const TraceRecorder trace;
    failures = 1000000;
    for (const PicturePoint point : {PicturePoint{0, 0}, {160, 50}, {299, 99}})
        EXPECT_THAT(look(point), IsColor(0, 0, 255)) << point.x;
    EXPECT_EQ(trace.messages.size(), 3u); // once a frame
    failures = 1;
    EXPECT_THAT(look({160, 50}), IsColor(255, 255, 255)); // the second try succeeds
}

TEST_F(BackgroundTest, PicturesMayBeWiderThanAnyScreen)
{
    picture = Picture24({20000, 3});
    EXPECT_THAT(look({9999, 1}), IsColor(0, 0, 255));
    EXPECT_THAT(look({10001, 1}), IsColor(255, 255, 255));
    EXPECT_THAT(look({19999, 2}), IsColor(255, 255, 255));
}

} // namespace
} // namespace qorin
