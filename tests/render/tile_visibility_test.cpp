// What is seen at each sample, on scenes in which a small mistake shows.
#include "os/job_queue.h"
#include "render/kernels/kernels.h"
#include "scene/rotation.h"
#include "tests/dice.h"
#include "tests/render/is_color.h"
#include "wall.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

void lookAt(VisuParamsAttributes& camera, const Vect3& eye, const Vect3& target)
{
    camera.setPosition(eye);
    camera.setOrientation(directionToEuler(normalised(target - eye)));
}

std::vector<std::uint8_t> bytesOf(const Picture24& picture)
{
    const ConstPixelView pixels = picture.pixels();
    std::vector<std::uint8_t> bytes;
    for (int y = 0; y < pixels.height; ++y)
        bytes.insert(bytes.end(), pixels.row(y), pixels.row(y) + std::ptrdiff_t{4} * pixels.width);
    return bytes;
}

TEST(TileVisibilityTest, FacesThatShareAnEdgeLeaveNoHole)
{
    constexpr std::uint32_t Faces = 200;
    Dice dice;
    std::vector<Vect3> points;
    std::vector<FaceRow> faces;
    for (std::uint32_t i = 0; i <= Faces; ++i)
        for (std::uint32_t j = 0; j <= Faces; ++j)
            points.push_back({static_cast<float>(i) - 100 + dice.between(-0.4f, 0.4f),
                              static_cast<float>(j) - 100 + dice.between(-0.4f, 0.4f), 0});
    for (std::uint32_t i = 0; i < Faces; ++i)
        for (std::uint32_t j = 0; j < Faces; ++j) {
            const std::uint32_t corner = i * (Faces + 1) + j;
            faces.push_back({corner, corner + Faces + 1, corner + Faces + 2, corner + 1});
        }
    Wall wall;
    wall.instance->setObject(&buildMeshObject(wall.universe, "Plane", {points, faces}));
    wall.picture = Picture24({300, 200});
    for (int i = 0; i < 40; ++i) {
        // Thousands of faces from above, or a few from far and low; never the end of the plane.
        const bool isLow = i % 2;
        const float slope = isLow ? dice.between(0.12f, 0.8f) : dice.between(0.8f, 1.5f),
                    distance = isLow ? dice.between(3, 30) : dice.between(20, 80),
                    turn = dice.between(0, TwoPi);
        const Vect3 target{dice.between(-15, 15), dice.between(-15, 15), 0};
        lookAt(wall.camera,
               target + Vect3{std::cos(turn) * std::cos(slope), std::sin(turn) * std::cos(slope),
                              std::sin(slope)} *
                            distance,
               target);
        wall.camera.setFocalLength(isLow ? 3000 : 500);
        wall.request.isRefined = i % 4 == 0;
        const std::vector<std::uint8_t> bytes = bytesOf(wall.draw());
        ASSERT_EQ(std::count(bytes.begin(), bytes.end(), 255), std::ssize(bytes)) << "view " << i;
    }
}

// Also when the other one is the first to be drawn, since it reaches nearer to the eye.
TEST(TileVisibilityTest, AtEqualDepthTheFirstInTheSceneIsSeen)
{
    for (const float size : {0.7f, 1.0f, 1.6f}) {
        Wall wall;
        QorColor& red = wall.universe.colors.add("Red");
        red.setRGB({1, 0, 0});
        SO& other = *wall.scene->createSO(wall.object);
        other.setMaterial(&makeUnlitMaterial(wall.universe, &red));
        other.setScales({1, size, size});
        for (const Vect3 eye : {Vect3{10, 0, 0}, {7, 5, 1}, {3, -9, 4}, {2, 1, 11}}) {
            lookAt(wall.camera, eye, {});
            wall.camera.setFocalLength(4000);
            EXPECT_THAT(wall.look(), IsColor(255, 255, 255)) << size;
        }
    }
}

// All are so near to each other that they come in the order of the scene, and the nearest is the last.
TEST(TileVisibilityTest, ManyHiddenThingsDoNotHideANearerOne)
{
    for (const bool isPerspective : {true, false}) {
        Wall wall;
        wall.picture = Picture24({TileSize, TileSize});
        wall.camera.setScale(100);
        const auto add = [&](float x, QorMaterial& material) {
            SO& instance = *wall.scene->createSO(wall.object);
            instance.setPosition({x, 0, 0});
            instance.setMaterial(&material);
        };
        for (int i = 0; i < 100; ++i)
            add(-0.008f, *wall.material);
        QorColor& red = wall.universe.colors.add("Red");
        red.setRGB({1, 0, 0});
        add(0.005f, makeUnlitMaterial(wall.universe, &red));
        wall.camera.setPerspective(isPerspective);
        wall.camera.setPosition({isPerspective ? 10 : 10.01f, 0, 0});
        EXPECT_THAT(wall.look(), IsColor(255, 0, 0)) << (isPerspective ? "perspective" : "parallel");
    }
}

// Faces that cross, that have equal corners or go through the eye, and coordinates beyond all measure.
void addBrokenThings(Wall& wall, Dice& dice)
{
    const auto coordinate = [&]() -> float {
        switch (dice.below(12)) {
        case 0:
            return dice.between(-1e13f, 1e13f);
        case 1:
            return 0;
        case 2:
            return dice.between(-1e-6f, 1e-6f);
        default:
            return dice.between(-2, 2);
        }
    };
    std::vector<Vect3> points(dice.below(30) + 4);
    for (Vect3& point : points)
        point = {coordinate(), coordinate(), coordinate()};
    std::vector<FaceRow> faces(dice.below(300) + 1);
    const auto count = static_cast<std::uint32_t>(points.size());
    for (FaceRow& face : faces) {
        face = {dice.below(count), dice.below(count), dice.below(count), 0};
        face[3] = dice.below(2) ? face[2] : dice.below(count);
    }
    std::vector<Vect2> texCoords(points.size());
    for (Vect2& place : texCoords)
        place = {coordinate(), coordinate()};
    QorObject& object = buildMeshObject(wall.universe, "Broken", {points, faces, {}, texCoords});
    for (int i = 0; i < 3; ++i) {
        SO& instance = *wall.scene->createSO(&object);
        instance.setPosition({dice.between(-3, 9), dice.between(-2, 2), dice.between(-2, 2)});
        instance.setScales({dice.below(5) ? 1.0f : 0.0f, dice.between(-2, 2), 1});
        QorMaterial& material = wall.universe.materials.add("Any");
        material.setTwoSided(dice.below(2));
        material.setTransparency(dice.below(3) ? 0 : 0.5f);
        instance.setMaterial(&material);
    }
}

TEST(TileVisibilityTest, BrokenScenesLookTheSameOnAllProcessors)
{
    Dice dice;
    for (int i = 0; i < 300; ++i) {
        Wall wall;
        addBrokenThings(wall, dice);
        wall.picture =
            Picture24({static_cast<int>(dice.below(150)) + 1, static_cast<int>(dice.below(100)) + 1});
        wall.camera.setFocalLength(dice.between(100, 3000));
        wall.camera.setPerspective(dice.below(4));
        wall.request.isRefined = dice.below(2);
        wall.request.antialiasing.isAdaptive = dice.below(2);
        const std::vector<std::uint8_t> best = bytesOf(wall.draw());
        allowVectorExtensions(false);
        const std::vector<std::uint8_t> baseline = bytesOf(wall.draw());
        allowVectorExtensions(true);
        ASSERT_EQ(best, baseline) << "scene " << i;
    }
}

// One frame drawn by all workers, and as many frames side by side as there are workers, each by few of them.
TEST(TileVisibilityTest, PicturesDoNotDependOnTheWorkers)
{
    Dice dice;
    Wall wall;
    for (int i = 0; i < 20; ++i)
        addBrokenThings(wall, dice);
    wall.picture = Picture24({700, 500});
    const std::vector<std::uint8_t> alone = bytesOf(wall.draw());
    std::vector<std::vector<std::uint8_t>> together(static_cast<std::size_t>(2 * JobQueue::workerCount()));
    JobQueue::forEach(static_cast<int>(together.size()), [&](int i, int) {
        Renderer renderer;
        Picture24 picture({700, 500});
        renderer.draw(wall.request, picture);
        together[static_cast<std::size_t>(i)] = bytesOf(picture);
    });
    EXPECT_THAT(together, testing::Each(alone));
}

} // namespace
} // namespace qorin
