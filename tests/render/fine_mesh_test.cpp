// Refined frames of meshes whose faces measure a few pixels.
#include "render/kernels/kernels.h"
#include "scene/lighting.h"
#include "scene/mesh/revolved_shape.h"
#include "wall.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

class FineMesh : public Wall {
public:
    FineMesh()
    {
        request.background = {0, 0, 0};
        request.isRefined = request.antialiasing.isAdaptive = true;
        request.antialiasing.threshold = 0.25f;
    }
};

// Of two balls, one hides a part of the other.
TEST(FineMeshTest, ShowsThePartOfEachPixelThatItsFacesCover)
{
    constexpr int Size = 300;
    FineMesh mesh;
    mesh.object->setShape(buildSphereShape(mesh.universe, 0.6f, 100));
    mesh.instance->setPosition({0, 0.3f, 0.1f});
    SO& other = *mesh.scene->createSO(mesh.object);
    other.setPosition({-1, -0.3f, -0.1f});
    other.setMaterial(mesh.material);
    mesh.material->setEmissive(0);
    mesh.material->setDiffuse(1);
    mesh.universe.workLighting.addLight().setSunDirection({0.5f, 0.7f, 0.6f});
    mesh.picture = Picture24({Size, Size});

    const Picture24 fast = mesh.draw();
    allowVectorExtensions(false);
    const Picture24 baseline = mesh.draw();
    allowVectorExtensions(true);

    const std::vector<int> exact = mesh.findExactGreens();
    int sum = 0, different = 0;
    for (int y = 0; y < Size; ++y) {
        for (int x = 0; x < Size; ++x) {
            ASSERT_EQ(fast.getPixel({x, y}).green, baseline.getPixel({x, y}).green) << x << ' ' << y;
            const int error = std::abs(fast.getPixel({x, y}).green - exact[y * Size + x]);
            sum += error;
            different += error > 24;
        }
    }
    EXPECT_LT(sum, Size * Size / 4);
    EXPECT_LT(different, 20);
}

// A wire is seen in the middle of few pixels, but has to be seen in each row.
TEST(FineMeshTest, ThinPartsAreNotBroken)
{
    constexpr std::uint32_t WireFaces = 64, OtherFaces = 4000; // the latter lie beside the picture
    constexpr float PixelsPerMetre = 16, Width = 0.4f;
    std::vector<Vect3> points;
    std::vector<FaceRow> faces;
    const auto addFace = [&](const Vect3& low, const Vect3& high) {
        constexpr Vect3 Across{0, Width / PixelsPerMetre, 0};
        const auto first = static_cast<std::uint32_t>(points.size());
        points.insert(points.end(), {low, low + Across, high + Across, high});
        faces.push_back({first, first + 1, first + 2, first + 3});
    };
    const auto place = [](std::uint32_t i) {
        const float z = 2 * static_cast<float>(i) / WireFaces - 1;
        return Vect3{0, 0.2f * z, z};
    };
    for (std::uint32_t i = 0; i < WireFaces; ++i)
        addFace(place(i), place(i + 1));
    for (std::uint32_t i = 0; i < OtherFaces; ++i)
        addFace({0, 5, static_cast<float>(i)}, {0, 5, static_cast<float>(i + 1)});
    FineMesh mesh;
    mesh.instance->setObject(&buildMeshObject(mesh.universe, "Wire", {points, faces}));
    mesh.instance->setMaterial(mesh.material);
    mesh.draw();
    for (int y = 0; y < 32; ++y) {
        int light = 0;
        for (int x = 0; x < 32; ++x)
            light += mesh.picture.getPixel({x, y}).green;
        EXPECT_NEAR(static_cast<float>(light) / 255, Width, 0.1f) << y;
    }
}

} // namespace
} // namespace qorin
