#include "render/render_frame.h"
#include "scene/camera.h"
#include "scene/lighting.h"
#include "scene/preparation.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "tests/render/is_color.h"
#include "tests/scene/scene_fixture.h"

#include <gmock/gmock.h>

#include <random>

namespace qorin {
namespace {

class WireframeTest : public SceneTest {
protected:
    Picture24 draw(PictureSize size)
    {
        finishUniverseLoad(universe);
        Picture24 picture(size);
        request.object = &scene;
        request.camera = &camera;
        request.shading = Shading::Wireframe;
        Renderer().draw(request, picture);
        return picture;
    }

    // What so many white lines on black look like.
    static int brightnessOf(int lines)
    {
        const auto count = static_cast<float>(lines);
        return std::min(255, static_cast<int>(255.99f * count / (1 + 0.6f * count)));
    }
    static int countLines(const Picture24& picture, PicturePoint point)
    {
        int lines = 0;
        while (lines < 9 && brightnessOf(lines) + 1 < picture.getPixel(point).green)
            ++lines;
        return lines;
    }

    QorObject& scene = addObject("Scene");
    VisuParamsAttributes camera;
    FrameRequest request;
};

TEST_F(WireframeTest, ShowsTheEdgesOfABox)
{
    scene.createSO(&addObject("Box", &addBox("Box")));
    camera.setPosition({3, 0, 0});
    camera.setFocalLength(8 * 500 / 13.0f); // the front is 8 pixels wide, the back 4
    const Picture24 picture = draw({13, 13});
    std::vector<std::string> rows;
    for (int y = 12; y >= 0; --y) {
        std::string& row = rows.emplace_back();
        for (int x = 0; x < 13; ++x)
            row += " 123456789"[countLines(picture, {x, y})];
    }
    EXPECT_THAT(rows, testing::ElementsAre("             ", //
                                           "             ", //
                                           "  311111113  ", //
                                           "  11     11  ", //
                                           "  1 31113 1  ", //
                                           "  1 1   1 1  ", //
                                           "  1 1   1 1  ", //
                                           "  1 1   1 1  ", //
                                           "  1 31113 1  ", //
                                           "  11     11  ", //
                                           "  311111113  ", //
                                           "             ", //
                                           "             "));
}

// Through all strips of the picture, and in every direction: a pixel for each step along the longer side.
TEST_F(WireframeTest, DrawsLinesWithoutGaps)
{
    constexpr PictureSize Size{101, 75};
    camera.setPerspective(false);
    camera.setPosition({10, 0, 0});
    std::mt19937 random(1);
    QorShape& shape = universe.shapes.add("Line");
    scene.createSO(&addObject("Line", &shape));
    for (int i = 0; i < 200; ++i) {
        const auto pick = [&](int size) { return static_cast<int>(random() % static_cast<unsigned>(size)); };
        PicturePoint from{pick(Size.width), pick(Size.height)}, to{pick(Size.width), pick(Size.height)};
        const auto place = [&](PicturePoint point) {
            return Vect3{0, float(point.x) + 0.5f - Size.width / 2.0f,
                         float(point.y) + 0.5f - Size.height / 2.0f};
        };
        shape.editVertices().clear();
        shape.editFaces().clear();
        shape.addFace(std::array{shape.addVertex(place(from)), shape.addVertex(place(to))});
        shape.touch();
        const Picture24 picture = draw(Size);

        const int wayX = to.x - from.x, wayY = to.y - from.y,
                  steps = std::max(std::abs(wayX), std::abs(wayY));
        int seen = 0;
        for (int x = 0; x < Size.width; ++x)
            for (int y = 0; y < Size.height; ++y)
                seen += countLines(picture, {x, y});
        ASSERT_EQ(seen, steps > 0 ? steps + 1 : 0) << from.x << ' ' << from.y << ' ' << to.x << ' ' << to.y;
        for (int step = 0; step <= steps && steps > 0; ++step)
            ASSERT_EQ(countLines(picture, {(from.x * steps + wayX * step) / steps,
                                           (from.y * steps + wayY * step) / steps}),
                      1)
                << from.x << ' ' << from.y << ' ' << to.x << ' ' << to.y << ": " << step;
    }
}

TEST_F(WireframeTest, CutsOffWhatLeavesThePicture)
{
    // Around the eye, and far beyond each side.
    scene.createSO(&addObject("Box", &addBox("Box")))->setScales({100, 30, 30});
    camera.setPosition({3, 0, 0});
    const Picture24 picture = draw({40, 30});
    int lines = 0;
    for (int x = 0; x < 40; ++x)
        for (int y = 0; y < 30; ++y)
            lines += countLines(picture, {x, y});
    EXPECT_GT(lines, 4 * 10);
}

TEST_F(WireframeTest, ColorsLinesByMaterialAndEmphasis)
{
    QorShape& shape = universe.shapes.add("Line");
    shape.addFace(std::array{shape.addVertex({0, -1, 0}), shape.addVertex({0, 1, 0})});
    QorObject& line = addObject("Line", &shape);
    SO &left = *scene.createSO(&line), &right = *scene.createSO(&line);
    left.setPosition({0, -3, 0});
    right.setPosition({0, 3, 0});
    QorColor& red = universe.colors.add("Red");
    red.setRGB({1, 0, 0});
    QorMaterial& paint = universe.materials.add("Paint");
    paint.setColor(QorMaterial::Diffuse, &red);
    paint.setDiffuse(0.5f);
    left.setMaterial(&paint);
    camera.setPerspective(false);
    camera.setPosition({10, 0, 0});
    universe.workLighting.setWireframeLuminosity(1); // the background weighs 0.5
    request.background = {0, 0, 0.5f};

    const auto expectPixels = [&](Vect3 leftLight, Vect3 rightLight) {
        const Picture24 picture = draw({9, 1});
        const auto expectPixel = [&](int x, const Vect3& light) {
            const Vect3 mean = (light + request.background * 0.5f) * (255.99f / 1.1f);
            const Pixel24 pixel = picture.getPixel({x, 0});
            expectNear({float(pixel.red), float(pixel.green), float(pixel.blue)},
                       smallerOfEach(mean, {255, 255, 255}), 1.5f);
        };
        expectPixel(1, leftLight);
        expectPixel(7, rightLight);
    };
    expectPixels({0.5f, 0.333f, 0.333f}, {1, 1, 1}); // no colour is darker than a third
    request.placing.highlighted = &left;
    expectPixels(Vect3{0.5f, 0.333f, 0.333f} * 1.732f, Vect3{1, 1, 1} / 1.732f);
}

// On its own, while it is the highlighted one, and while another one is.
TEST_F(WireframeTest, ShowsEveryLineOnEveryBackground)
{
    QorShape& shape = universe.shapes.add("Line");
    shape.addFace(std::array{shape.addVertex({0, -1, 0}), shape.addVertex({0, 1, 0})});
    SO& line = *scene.createSO(&addObject("Line", &shape));
    SO& other = *scene.createSO(&addObject("Other", &shape));
    other.setPosition({0, 100, 0});
    QorColor& color = universe.colors.add("Colour");
    QorMaterial& paint = universe.materials.add("Paint");
    paint.setColor(QorMaterial::Diffuse, &color);
    line.setMaterial(&paint);
    camera.setPerspective(false);
    camera.setPosition({10, 0, 0});
    const auto greyOf = [](const Vect3& rgb) { return 255 * dot(rgb, {0.3f, 0.59f, 0.11f}); };
    const auto contrast = [&](const SO* highlighted) {
        request.placing.highlighted = highlighted;
        return std::abs(greyOf(draw({3, 1}).getPixel({1, 0}).toFloats()) - greyOf(request.background));
    };
    const std::pair<const char*, Vect3> colors[] = {
        {"white", {1, 1, 1}},     {"black", {0, 0, 0}},         {"grey", {0.5f, 0.5f, 0.5f}},
        {"red", {1, 0, 0}},       {"green", {0, 1, 0}},         {"blue", {0, 0, 1}},
        {"yellow", {1, 1, 0}},    {"wood", {0.8f, 0.6f, 0.4f}}, {"oak", {0.5f, 0.35f, 0.2f}},
        {"orange", {1, 0.5f, 0}}, {"cyan", {0, 1, 1}},          {"magenta", {1, 0, 1}}};
    for (const auto& [background, behind] : colors) {
        request.background = behind;
        for (const auto& [material, rgb] : colors) {
            color.setRGB(rgb);
            const float usual = contrast(nullptr), chosen = contrast(&line), beside = contrast(&other);
            EXPECT_GT(usual, 32) << material << " on " << background;
            EXPECT_GT(beside, 18) << material << " on " << background;
            EXPECT_GT(chosen, beside + 15) << material << " on " << background;
        }
    }
}

// On paper, light would not be seen.
TEST_F(WireframeTest, DrawsWithInkOnALightBackground)
{
    QorShape& shape = universe.shapes.add("Line");
    shape.addFace(std::array{shape.addVertex({0, -1, 0}), shape.addVertex({0, 1, 0})});
    QorObject& line = addObject("Line", &shape);
    std::vector<SO*> lines;
    const auto addLine = [&](const Vect3& rgb) {
        QorColor& color = universe.colors.add("Colour");
        color.setRGB(rgb);
        QorMaterial& paint = universe.materials.add("Paint");
        paint.setColor(QorMaterial::Diffuse, &color);
        lines.push_back(scene.createSO(&line));
        lines.back()->setMaterial(&paint);
    };
    camera.setPerspective(false);
    camera.setPosition({10, 0, 0});
    const auto look = [&](float background) {
        request.background = {background, background, background};
        return draw({3, 1}).getPixel({1, 0});
    };
    addLine({0.7f, 0.7f, 0.7f});
    EXPECT_THAT(look(1), IsColor(160, 160, 160));
    EXPECT_THAT(look(0.5f), IsColor(192, 192, 192));
    EXPECT_THAT(look(0), IsColor(112, 112, 112));
    request.placing.highlighted = lines.front();
    EXPECT_LT(look(1).green, 140);
    request.placing.highlighted = nullptr;
    addLine({1, 0, 0}); // which the other one crosses
    EXPECT_THAT(look(1), IsColor(146, 119, 119));
}

} // namespace
} // namespace qorin
