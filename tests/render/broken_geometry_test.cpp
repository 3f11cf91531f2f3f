// What a damaged file may hold. This is for the sanitizers: whatever they do not mind is right.
#include "render/gamma_table.h"
#include "render/pick.h"
#include "render/render_frame.h"
#include "scene/camera.h"
#include "scene/lighting.h"
#include "scene/mesh/smoothing.h"
#include "scene/preparation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/qor_solid_texture.h"
#include "tests/scene/scene_fixture.h"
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
        for (int i = 0; i < 3; ++i)
            addLight();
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
    float oddNumber()
    {
        constexpr float Sizes[] = {1, 1, 1, 0, 1e-30f, 1e13f, std::numeric_limits<float>::infinity()};
        return number(Sizes[choose(7)]);
    }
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
        if (choose(2))
            for (ShapeVertex& vertex : shape.editVertices())
                vertex.texCoord = Vect2{oddNumber(), oddNumber()};
        shape.setTwoSided(choose(2));
        shape.touch();
        if (choose(2))
            autoSmooth(shape, Pi);
        return shape;
    }

    QorMaterial& makeMaterial()
    {
        QorMaterial& material = universe.materials.add("Material");
        material.setTransparency(choose(3) ? 0 : 0.5f);
        material.setSpecular(1);
        material.setAnisotropy(choose(2) ? 0 : 0.5f);
        material.setScale(oddNumber());
        for (const auto use :
             {QorMaterial::Texture, QorMaterial::BumpMap, QorMaterial::AnisotropyOrientationMap})
            if (choose(2))
                addPicture(material, use);
        if (choose(3) == 0) {
            material.setSolidTexture(&universe.solidTextures.add("Solid"));
            material.getSolidTexture()->addComponent();
        }
        return material;
    }

    void addLight()
    {
        QorLightSource& light = universe.lightSources.add("Light");
        light.setCastShadows(choose(3));
        light.setDirectional(choose(2));
        light.setFalloff(choose(2));
        light.setIntensity(oddNumber());
        light.setAttenuation({oddNumber(), oddNumber(), oddNumber(), oddNumber(), oddNumber()});
        light.setExtent({choose(3) == 0, {oddNumber(), oddNumber()}});
        QorObject& lamp = universe.objects.add("Lamp");
        lamp.setLightSource(&light);
        scene.createSO(&lamp)->setPosition(point(5));
        QorRealDirLight& sun = universe.realLighting.addLight();
        sun.setSunDirection({oddNumber(), oddNumber(), oddNumber()});
        sun.setCastShadows(choose(2));
        universe.realLighting.setFog(choose(3) == 0);
        universe.realLighting.setFogDistance(oddNumber());
    }

    void addPicture(QorMaterial& material, QorMaterial::SlotUse use)
    {
        QorPicture& picture = universe.pictures.add("Picture");
        picture.setPicture(std::make_unique<TruePicture>(
            PictureSize{static_cast<int>(1 + choose(40)), static_cast<int>(1 + choose(40))}));
        material.setReflectionMap(&picture);
        material.setPicture(use, &picture);
        material.setScales(use, {oddNumber(), oddNumber()});
        material.setOffsets(use, {oddNumber(), oddNumber()});
        material.setProjection(use, textureProjections()[choose(7)]);
        material.setProjected(use, choose(2));
        material.setInterpolation(use, choose(2));
        material.setTiling(use, choose(2));
        material.setClampToEdge(use, choose(2));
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
        for (const ShadingEntry& look : allShadings()) {
            request.shading = look.shading;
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
