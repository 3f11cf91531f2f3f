// Most faces are coloured on a way of their own, and all scenes have to look as if it were not there.
#include "render/gamma_table.h"
#include "render/kernels/kernels.h"
#include "render/render_frame.h"
#include "scene/background.h"
#include "scene/camera.h"
#include "scene/lighting.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/preparation.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"
#include "tests/dice.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// A heap of boxes, balls and cans in all that a plain face may have, and a little that it may not.
class Heap {
public:
    // Refined frames read a picture only once for a pixel, so theirs has to be soft.
    explicit Heap(float contrast) : contrast_(contrast)
    {
        std::vector<QorMaterial*> materials;
        for (int i = 0; i < 8; ++i)
            materials.push_back(&addMaterial(i));
        // Smooth all around, with edges, and of faces that are larger than a cell.
        const PointList can{{}, {0.4f, 0}, {0.5f, 0.1f}, {0.5f, 0.8f}, {0.2f, 1}, {0, 1}};
        QorShape* const shapes[]{&addBox(),      buildSphereShape(universe, 0.5f, 12),
                                 &addBox(),      buildSphereShape(universe, 0.5f, 16, 1.0f),
                                 &addBox(),      buildRevolvedShape(universe, {can, 24, TwoPi, 0.8f, true}),
                                 &addBox(false), buildSphereShape(universe, 0.5f, 4, 2.0f)};
        std::vector<QorObject*> objects;
        for (QorShape* const shape : shapes) {
            objects.push_back(&universe.objects.add("Thing"));
            objects.back()->setShape(shape);
        }
        for (int i = 0; i < 72; ++i) {
            SO& instance = *scene->createSO(objects[static_cast<std::size_t>(i / 3) % objects.size()]);
            instance.setMaterial(materials[static_cast<std::size_t>(i) % materials.size()]);
            instance.setPosition({dice_.between(-3, 3), dice_.between(-3, 3), dice_.between(-2, 2)});
            instance.setOrientation({dice_.between(0, TwoPi), dice_.between(0, 1), dice_.between(0, 1)});
            instance.setScales({dice_.between(0.3f, 1.5f), dice_.between(0.3f, 1.5f),
                                i % 7 ? dice_.between(0.3f, 1.5f) : -1});
            instance.setSelected(i % 9 == 0);
        }
        universe.workLighting.addLight().setSunDirection({0.6f, 0.4f, 0.7f});
        universe.workLighting.addLight().setSunDirection({-0.8f, 0.5f, 0.1f});
        camera.setPosition({8, 1, 2});
        camera.setOrientation(directionToEuler(normalised(Vect3{-8, -1, -2})));
        request.object = scene;
        request.camera = &camera;
        request.tones = &tones;
        request.background = {0.2f, 0.3f, 0.4f};
        request.selection.color[0] = 0.3f;
    }

    // Most of the light that comes to the eye is more than white then.
    void brighten() { universe.workLighting.setMultiplier(3); }

    // The realistic look, without shadows.
    QorRealDirLight& addSun(const Vect3& direction, const Vect3& color = {1, 1, 1})
    {
        request.shading = Shading::Realistic;
        universe.realLighting.setShadowCasting(false);
        QorRealDirLight& sun = universe.realLighting.addLight();
        QorColor& light = universe.colors.add("Light");
        light.setRGB(color);
        sun.setSunDirection(direction);
        sun.setColor(&light);
        return sun;
    }
    void addTwoSuns()
    {
        addSun({0.6f, 0.4f, 0.7f}, {1, 0.6f, 0.3f});
        addSun({0.8f, -0.5f, 0.1f}, {0.3f, 0.7f, 1}).setIntensity(1.6f);
    }

    // Up to the horizon, at which the camera looks.
    void addFloor()
    {
        camera.setOrientation(directionToEuler(normalised(Vect3{-8, -1, -0.28f})));
        SO& floor = *scene->createSO(scene->getSOs().begin()->getObject());
        floor.setMaterial(&universe.materials.add("Floor"));
        floor.setPosition({0, 0, -2});
        floor.setScales({200, 200, 0.1f});
    }

    // Dark glass before all of it.
    void addPane()
    {
        QorMaterial& glass = universe.materials.add("Glass");
        glass.setTransparency(0.4f);
        glass.setAmbient(0);
        glass.setDiffuse(0);
        SO& pane = *scene->createSO(scene->getSOs().begin()->getObject());
        pane.setMaterial(&glass);
        pane.setPosition({5, 0, 0});
        pane.setScales({0.1f, 20, 20});
    }

    Picture24 draw(bool hasPlainFaces)
    {
        finishUniverseLoad(universe);
        Picture24 picture({203, 151}); // so that tiles and cells end beyond it
        request.hasPlainFaces = hasPlainFaces;
        renderer.draw(request, picture);
        return picture;
    }

    QorUniverse universe;
    QorObject* scene = &universe.objects.add("Scene");
    VisuParamsAttributes camera;
    GammaTable tones;
    FrameRequest request;
    Renderer renderer;

private:
    QorColor& addColor()
    {
        QorColor& color = universe.colors.add("Colour");
        color.setRGB({dice_.between(0, 1), dice_.between(0, 1), dice_.between(0, 1)});
        return color;
    }

    QorMaterial& addMaterial(int number)
    {
        QorMaterial& material = universe.materials.add("Material");
        material.setColor(QorMaterial::Diffuse, &addColor());
        material.setRoughness(toRadians(number % 2 ? 4.0f : 15.0f));
        material.setSpecular(number % 3 ? 0.6f : 0);
        material.setFaceColorBias(0.3f);
        if (number & 1)
            material.setColor(QorMaterial::Specular, &addColor());
        if (number & 2)
            material.setColor(QorMaterial::Ambient, &addColor());
        if (number & 4) {
            auto waves = std::make_unique<TruePicture>(PictureSize{64, 64});
            for (int y = 0; y < 64; ++y)
                for (int x = 0; x < 192; ++x)
                    waves->pixels().row(y)[x] = static_cast<std::uint8_t>(
                        128 + contrast_ * std::sin(TwoPi * static_cast<float>(x % 3 ? x / 3 : y) / 64));
            waves->wrapBorder();
            QorPicture& picture = universe.pictures.add("Waves");
            picture.setPicture(std::move(waves));
            material.setPicture(QorMaterial::Texture, &picture);
            material.setProjected(QorMaterial::Texture, false);
            material.setTextureAmount(0.7f);
        }
        material.setTransparency(number == 7 ? 0.5f : 0);
        return material;
    }

    QorShape& addBox(bool hasTexCoords = true)
    {
        const std::array<Vect3, 8> corners = Box3{{-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}}.corners();
        std::vector<Vect3> points;
        std::vector<Vect2> texCoords;
        std::vector<FaceRow> faces;
        for (const FaceRow& row : BoxFaces) {
            const auto first = static_cast<std::uint32_t>(points.size());
            faces.push_back({first, first + 1, first + 2, first + 3});
            for (const std::uint32_t corner : row)
                points.push_back(corners[corner]);
            if (hasTexCoords)
                texCoords.insert(texCoords.end(), {{0, 0}, {1, 0}, {1, 2}, {0, 2}});
        }
        return buildMeshShape(universe, "Box", {points, faces, {}, texCoords});
    }

    const float contrast_;
    Dice dice_;
};

struct Look {
    const char* name;
    std::function<void(Heap&)> choose;
    float contrast = 100;
    int most = 2; // levels between the two ways
};

void PrintTo(const Look& look, std::ostream* stream) { *stream << look.name; }

class PlainFacesTest : public testing::TestWithParam<Look> {};

TEST_P(PlainFacesTest, LookAsOnTheGeneralWay)
{
    Heap heap(GetParam().contrast);
    GetParam().choose(heap);
    const Picture24 fast = heap.draw(true), general = heap.draw(false);
    allowVectorExtensions(false);
    const Picture24 baseline = heap.draw(true);
    allowVectorExtensions(true);
    int different = 0, rounded = 0, ofProcessor = 0;
    const int most = GetParam().most;
    for (int y = 0; y < fast.getSize().height; ++y) {
        for (int x = 0; x < fast.getSize().width; ++x) {
            const Pixel24 a = fast.getPixel({x, y}), b = general.getPixel({x, y});
            different += std::abs(a.red - b.red) > most || std::abs(a.green - b.green) > most ||
                         std::abs(a.blue - b.blue) > most;
            rounded += a != b;
            ofProcessor += a != baseline.getPixel({x, y});
        }
    }
    EXPECT_EQ(different, 0);
    EXPECT_EQ(ofProcessor, 0);
    // Each has its own rounding, so they can only be the same to the byte where one stands in for the other.
    EXPECT_GT(rounded, 0);
}

INSTANTIATE_TEST_SUITE_P(
    Cases, PlainFacesTest,
    testing::Values(Look{"plain", [](Heap&) {}},
                    Look{"flat", [](Heap& heap) { heap.request.shading = Shading::Flat; }},
                    Look{"parallel",
                         [](Heap& heap) {
                             heap.camera.setPerspective(false);
                             heap.camera.setScale(24);
                         }},
                    Look{"bright tones", [](Heap& heap) { heap.tones.setGamma(2.2f); }},
                    Look{"bright behind glass",
                         [](Heap& heap) {
                             heap.brighten();
                             heap.addPane();
                         }},
                    Look{"bright for both eyes",
                         [](Heap& heap) {
                             heap.brighten();
                             heap.camera.setStereoMode(VisuParamsAttributes::BothEyes);
                         }},
                    Look{"bright and refined behind glass",
                         [](Heap& heap) {
                             heap.brighten();
                             heap.addPane();
                             heap.request.isRefined = true;
                         },
                         1},
                    Look{"refined", [](Heap& heap) { heap.request.isRefined = true; }, 3},
                    Look{"refined at edges",
                         [](Heap& heap) {
                             heap.request.isRefined = true;
                             heap.request.antialiasing.isAdaptive = true;
                             // At any other one, the last bit may decide whether a pixel is refined.
                             heap.request.antialiasing.threshold = 0;
                         },
                         // What lies between the samples has its colour from a place beside it.
                         3, 5},
                    Look{"a sun",
                         [](Heap& heap) {
                             heap.addSun({0.6f, 0.4f, 0.7f});
                         }},
                    Look{"two suns", [](Heap& heap) { heap.addTwoSuns(); }},
                    Look{"a sun on a large floor",
                         [](Heap& heap) {
                             heap.addSun({0.65f, 0.72f, 0.26f});
                             heap.addFloor();
                         }},
                    Look{"a sun's spot far behind",
                         [](Heap& heap) {
                             QorRealDirLight& sun = heap.addSun({1, 0.1f, 0.2f});
                             sun.setDistance(1);
                             sun.setAperture(0);
                             heap.universe.background.setBackPlane(true);
                             heap.universe.background.setBackPlaneLuminosity(0);
                             heap.universe.background.setBackPlaneDepth(60);
                         }},
                    Look{"two suns, parallel",
                         [](Heap& heap) {
                             heap.addTwoSuns();
                             heap.camera.setPerspective(false);
                             heap.camera.setScale(24);
                         }},
                    Look{"two suns, bright tones",
                         [](Heap& heap) {
                             heap.addTwoSuns();
                             heap.tones.setGamma(2.2f);
                         }},
                    Look{"two bright suns for both eyes",
                         [](Heap& heap) {
                             heap.addTwoSuns();
                             heap.universe.realLighting.setMultiplier(3);
                             heap.addPane();
                             heap.camera.setStereoMode(VisuParamsAttributes::BothEyes);
                         }},
                    Look{"two suns, refined",
                         [](Heap& heap) {
                             heap.addTwoSuns();
                             heap.request.isRefined = true;
                         },
                         3},
                    Look{"two suns, refined at edges",
                         [](Heap& heap) {
                             heap.addTwoSuns();
                             heap.request.isRefined = true;
                             heap.request.antialiasing.isAdaptive = true;
                             heap.request.antialiasing.threshold = 0;
                         },
                         3, 5}));

} // namespace
} // namespace qorin
