#include "render/gamma_table.h"
#include "render/pick.h"
#include "render/render_frame.h"
#include "scene/background.h"
#include "scene/camera.h"
#include "scene/lighting.h"
#include "scene/preparation.h"
#include "scene/qor_color.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_script.h"
#include "tests/dice.h"
#include "tests/scene/scene_fixture.h"

namespace qorin {
namespace {

class PickTest : public SceneTest {
protected:
    std::optional<Pick> pick(PicturePoint pixel = {100, 75}, const PickFilter& filter = {}) const
    {
        return pickAt({.object = &scene,
                       .camera = &camera,
                       .size = Size,
                       .pixel = pixel,
                       .filter = filter,
                       .shading = Shading::Textured});
    }
    const SO* pickInstance(const PickFilter& filter = {}) const
    {
        const std::optional<Pick> found = pick({100, 75}, filter);
        return found ? found->instance : nullptr;
    }

    // Shows its number as its colour.
    QorMaterial& addNumberedMaterial(int number)
    {
        QorColor& color = universe.colors.add("Color");
        color.setRGB(Vect3{float(number % 16), float(number / 16 % 16), float(number / 256)} * (17 / 255.0f));
        return makeUnlitMaterial(universe, &color);
    }

    static constexpr PictureSize Size{200, 150};
    QorObject &box = addObject("Box", &addBox("Box")), &scene = addObject("Scene");
    VisuParamsAttributes camera;
};

// Boxes in groups, across each other, touching, around the eye, mirrored and flat: whatever is seen is
// picked, and what the back plane hides is not.
TEST_F(PickTest, FindsWhatTheFrameShows)
{
    Dice dice(1);
    const auto point = [&](float size) {
        return Vect3{dice.between(-size, size), dice.between(-size, size), dice.between(-size, size)};
    };
    std::vector<const SO*> instances{nullptr};
    for (int i = 0; i < 40; ++i) {
        QorObject& group = addObject("Group");
        for (int part = 0; part < 10; ++part) {
            SO& instance = *group.createSOAt(point(3), point(3), point(2), 1, &box);
            instance.setMaterial(&addNumberedMaterial(static_cast<int>(instances.size())));
            instance.setTooltip("Part");
            instances.push_back(&instance);
        }
        scene.createSOAt(point(20), point(3), {1, i % 3 ? 1.0f : -1.0f, 1}, 1, &group);
    }
    finishUniverseLoad(universe);

    Renderer renderer;
    GammaTable tones;
    Picture24 picture(Size);
    int hits = 0;
    for (int view = 0; view < 8; ++view) {
        camera.setPerspective(view % 4 != 3);
        camera.setScale(3);
        camera.setPosition(point(view < 4 ? 40 : 10));
        camera.setOrientation(point(3));
        universe.background.setBackPlane(view % 2);
        universe.background.setBackPlaneDepth(view == 5 ? 1e-6f : 15); // the first is nearer than one can see
        FrameRequest request;
        request.object = &scene;
        request.camera = &camera;
        request.tones = &tones;
        renderer.draw(request, picture);
        for (int i = 0; i < 500; ++i) {
            const PicturePoint pixel{static_cast<int>(dice.below(Size.width)),
                                     static_cast<int>(dice.below(Size.height))};
            const Pixel24 seen = picture.getPixel(pixel);
            const std::size_t shown = seen.red / 17u + seen.green / 17u * 16u + seen.blue / 17u * 256u;
            const std::optional<Pick> found = pick(pixel, {.tooltips = true});
            ASSERT_EQ(found ? found->instance : nullptr, instances[shown])
                << view << ": " << pixel.x << ' ' << pixel.y;
            hits += found.has_value();
        }
    }
    EXPECT_GT(hits, 1000);
}

TEST_F(PickTest, TellsWhereTheSurfaceIs)
{
    SO& instance = *scene.createSO(&box); // from -1 to 1, found without any preparation
    instance.setPosition({0, 0.5f, 0});
    for (const bool hasPerspective : {true, false}) {
        camera.setPerspective(hasPerspective);
        camera.setScale(40);
        camera.setPosition({11, 0, 0});
        const std::optional<Pick> found = pick();
        ASSERT_TRUE(found);
        EXPECT_EQ(found->instance, &instance);
        EXPECT_EQ(found->object, &box);
        const float pixel = hasPerspective ? 10 / camera.scaledFocalLength(Size.width) : 1 / 40.0f;
        expectNear(found->point, {pixel / 2, pixel / 2, 10}, 1e-4f);
        expectNear(found->normal, {0, 0, -1});
        // A point of the box, as the camera sees it.
        expectNear(Vect3{1, 0, 0} * found->toCamera, {0.5f, 0, 10}, 1e-4f);
    }
    EXPECT_FALSE(pick({0, 0}));
    EXPECT_FALSE(pick({200, 75}));
}

TEST_F(PickTest, MeansTheInnermostInstanceThatIsAskedFor)
{
    QorObject &shelf = addObject("Shelf"), &bay = addObject("Bay");
    SO &product = *shelf.createSO(&box), &inBay = *bay.createSO(&shelf), &inShop = *scene.createSO(&bay);
    QorScript& script = universe.scripts.add("Greet");
    product.setTooltip("Milk");
    inBay.setScript(SceneEvent::Click, &script);
    inBay.setCatchMaterial(true);

    EXPECT_EQ(pickInstance(), &inShop);
    EXPECT_EQ(pickInstance({.tooltips = true}), &product);
    EXPECT_EQ(pickInstance({.catchMaterial = true}), &inBay);
    EXPECT_EQ(pickInstance({.scripts = {SceneEvent::MouseOver, SceneEvent::Click}}), &inBay);
    EXPECT_EQ(pickInstance({.scripts = {SceneEvent::MouseOver}}), &inShop);
}

TEST_F(PickTest, PassesThroughWhatCannotBeMeant)
{
    QorObject& front = addObject("Front", box.getShape());
    SO &behind = *scene.createSO(&box), &before = *scene.createSO(&front);
    before.setPosition({5, 0, 0});
    for (const QorObject::Flag flag :
         {QorObject::Hidden, QorObject::AlwaysHidden, QorObject::LookedThrough}) {
        EXPECT_EQ(pickInstance(), &before);
        front.setFlag(flag, true);
        EXPECT_EQ(pickInstance(), &behind) << flag;

        // Whoever asks for what is pickable wants to find it whatever else is said of it.
        EXPECT_EQ(pickInstance({.pickableOnly = true}), nullptr);
        scene.setFlag(QorObject::Pickable, true);
        front.setFlag(QorObject::Pickable, true);
        EXPECT_EQ(pickInstance({.pickableOnly = true}), &before) << flag;
        for (QorObject* const object : {&scene, &front})
            object->setFlag(QorObject::Pickable, false);
        front.setFlag(flag, false);
    }
    front.setLightSource(&universe.lightSources.add("Lamp"));
    EXPECT_EQ(pickInstance(), &behind);
}

} // namespace
} // namespace qorin
