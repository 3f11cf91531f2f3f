// What a damaged file may hold. This is for the sanitizers: whatever they do not mind is right.
#include "objects/preparation.h"
#include "render/gamma_table.h"
#include "render/pick.h"
#include "render/render_frame.h"
#include "scene/camera.h"
#include "scene/qor_material.h"
#include "tests/objects/scene_fixture.h"
#include "view/fit_view.h"

#include <limits>
#include <random>

namespace qorin {
namespace {

class BrokenScene {
public:
    explicit BrokenScene(unsigned seed) : random_(seed)
    {
        for (int i = 0; i < 3; ++i) {
            QorObject& object = universe.objects.add("Broken");
            object.setShape(&makeMesh());
            for (int instance = 0; instance < 3; ++instance)
                scene.createSOAt(point(5), point(7), point(2), 1, &object)->setMaterial(&makeMaterial());
        }
        camera.setPosition(point(10));
        camera.setOrientation(point(7));
        camera.setPerspective(choose(4) > 0);
        finishUniverseLoad(universe);
    }

    unsigned choose(unsigned count) { return random_() % count; }

    QorUniverse universe;
    QorObject& scene = universe.objects.add("Scene");
    VisuParamsAttributes camera;

private:
    float number(float size) { return size * (static_cast<float>(random_()) / 2147483648.0f - 1); }
    Vect3 point(float size) { return {number(size), number(size), number(size)}; }

    // Corners that are equal or far beyond everything; crossed, bent and flat faces of two to four of them.
    QorShape& makeMesh()
    {
        constexpr float Sizes[] = {3, 3, 3, 3, 0, 1e-30f, 1e13f, std::numeric_limits<float>::infinity()};
        QorShape& shape = universe.shapes.add("Broken");
        const unsigned vertices = 2 + choose(20);
        for (unsigned i = 0; i < vertices; ++i)
            shape.addVertex(point(Sizes[choose(8)]));
        for (unsigned i = choose(60); i > 0; --i) {
            std::array<std::uint32_t, 4> corners;
            for (std::uint32_t& corner : corners)
                corner = choose(vertices);
            shape.addFace(std::span(corners).first(2 + choose(3)));
        }
        shape.setTwoSided(choose(2));
        shape.touch();
        return shape;
    }

    QorMaterial& makeMaterial()
    {
        QorMaterial& material = universe.materials.add("Material");
        material.setTransparency(choose(3) ? 0 : 0.5f);
        return material;
    }

    std::mt19937 random_;
};

TEST(BrokenGeometryTest, IsDrawnSomehow)
{
    Renderer renderer;
    GammaTable tones;
    Picture24 picture({90, 70});
    for (unsigned seed = 0; seed < 1000; ++seed) {
        BrokenScene broken(seed);
        FrameRequest request;
        request.object = &broken.scene;
        request.camera = &broken.camera;
        request.tones = &tones;
        for (const Shading shading : {Shading::Textured, Shading::Wireframe}) {
            request.options.shading = shading;
            request.isRefined = seed % 4 == 0;
            renderer.draw(request, picture);
        }
        for (int i = 0; i < 5; ++i)
            pickAt({&broken.scene,
                    &broken.camera,
                    picture.getSize(),
                    {static_cast<int>(broken.choose(90)), static_cast<int>(broken.choose(70))}});
        fitView(broken.camera, broken.scene, picture.getSize(), {});
    }
}

} // namespace
} // namespace qorin
