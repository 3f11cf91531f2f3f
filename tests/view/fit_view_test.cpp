#include "core/chrono.h"
#include "platform/work_limit.h"
#include "render/frame_view.h"
#include "scene/camera.h"
#include "scene/qor_light_source.h"
#include "tests/platform/manual_devices.h"
#include "tests/scene/scene_fixture.h"
#include "view/fit_view.h"
#include "view/screen_extent.h"

namespace qorin {
namespace {

class FitViewTest : public SceneTest {
protected:
    ScreenExtent look(bool withLights = false, double time = WorkLimit::AnyTime) const
    {
        const FrameView view = makeFrameView(camera, Size, scene.getBox());
        return ScreenMeasure(scene, withLights, WorkLimit(time))
            .measure(getPictureTransform(camera, view), view.isParallel);
    }

    static constexpr PictureSize Size{640, 480};
    QorObject &box = addObject("Box", &addBox("Box")), &scene = addObject("Scene");
    VisuParamsAttributes camera;
};

TEST_F(FitViewTest, FillsThePictureFromEveryDirection)
{
    // Far from the origin, and of several parts, one of which is all that the others are not.
    for (int i = 0; i < 300; ++i)
        scene.createSO(&box)->setPosition({500, float(i % 20) * 3, float(i / 20) * 3});
    scene.createSO(&box)->setPosition({530, 90, -4});
    for (const bool hasPerspective : {true, false}) {
        for (const Vect3 angles : {Vect3{}, Vect3{1, 0.3f, 0}, Vect3{4, -1.2f, 0.5f}}) {
            for (const bool isExact : {true, false}) {
                camera.setPerspective(hasPerspective);
                camera.setOrientation(angles);
                camera.setViewWidth(isExact ? 500 : 80);
                fitView(camera, scene, Size, {.isExact = isExact});
                const ScreenExtent extent = look();
                const float part = std::max(extent.size().x / Size.width, extent.size().y / Size.height);
                // What is brought to the middle last is seen from another side, and a little smaller.
                EXPECT_NEAR(part, isExact ? 1 : 0.99f, hasPerspective ? 0.12f : 0.001f) << angles.x;
                EXPECT_LT(length(extent.center()), 1) << angles.x;
            }
        }
    }
}

// Nothing grows beyond all bounds where there is no width, height or both to fill the picture with.
TEST_F(FitViewTest, ShowsWhatIsFlat)
{
    SO& thing = *scene.createSO(&box);
    const auto fill = [&](const Vect3& scales) {
        thing.setScales(scales);
        fitView(camera, scene, Size, {.isExact = true});
        return look().size();
    };
    for (const bool hasPerspective : {true, false}) {
        camera.setPerspective(hasPerspective);
        for (const float unit : {0.001f, 1.0f, 1000.0f}) {
            thing.setSize(unit);
            EXPECT_NEAR(fill({0, 1, 0}).x, Size.width, 1) << unit;
            EXPECT_NEAR(fill({0, 0, 1}).y, Size.height, 1) << unit;
            for (const Vect3& point : {Vect3{1, 0, 0}, Vect3()}) {
                const Vect2 seen = fill(point);
                EXPECT_LT(std::max(seen.x, seen.y), 1);
                const float far = length(camera.getPosition());
                EXPECT_GT(far, point.x * unit);
                EXPECT_LT(far, 10 * std::max(unit, 1.0f));
            }
        }
    }
}

TEST_F(FitViewTest, LeavesOutWhatIsNotSeen)
{
    camera.setPosition({10, 0, 0});
    camera.setFocalLength(500);
    scene.createSO(&box);
    const float width = look().size().x;
    EXPECT_FLOAT_EQ(width, 640 * 2 / 9.0f);

    QorObject &hidden = addObject("Hidden", box.getShape()), &helper = addObject("Helper", box.getShape()),
              &lamp = addObject("Lamp", box.getShape());
    hidden.setFlag(QorObject::Hidden, true);
    helper.setFlag(QorObject::AlwaysHidden, true);
    lamp.setLightSource(&universe.lightSources.add("Light"));
    for (QorObject* const object : {&hidden, &helper, &lamp})
        scene.createSO(object)->setPosition({0, 5, 0});
    EXPECT_FLOAT_EQ(look().size().x, width);
    EXPECT_GT(look(true).size().x, 2 * width);

    // Behind the eye it would be anywhere.
    scene.createSO(&box)->setPosition({20, 0, 0});
    EXPECT_EQ(look().min.x, -ScreenExtent::Far);
}

// Each object holds the one before it twice, the second one turned, so that no box tells where all of it
// ends.
TEST_F(FitViewTest, EndsWhereTheSceneHasNoEnd)
{
    ManualDevices devices;
    devices.timePerLook = 1;
    QorObject* held = &box;
    for (int i = 0; i < 40; ++i) {
        QorObject& holder = addObject("Holder");
        holder.createSO(held);
        holder.createSO(held)->setOrientation({1, 0, 0});
        held = &holder;
    }
    scene.createSO(held);
    fitView(camera, scene, Size, {});
    const float width = look(false, 100).size().x;
    EXPECT_GT(width, Size.width / 4);
    EXPECT_LT(width, Size.width);
}

// It still tells how large it is.
TEST_F(FitViewTest, EndsWhereAllIsHidden)
{
    scene.createSO(&box);
    box.setFlag(QorObject::Hidden, true);
    const StopWatch watch;
    fitView(camera, scene, Size, {});
    EXPECT_LT(watch.elapsed(), 100);
}

TEST_F(FitViewTest, StaysWhereItIsWithNothingToSee)
{
    const VisuParamsAttributes before = camera;
    fitView(camera, scene, Size, {});
    EXPECT_EQ(camera, before);
}

} // namespace
} // namespace qorin
