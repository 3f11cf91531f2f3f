// What the user sees of a scene depends neither on its unit nor on whether it comes from a file.
#include "scene/qor_light_source.h"
#include "scene/qor_universe.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "tools/picture_of.h"

namespace qorin {
namespace {

class ViewsTest : public DesktopTest {
protected:
    void SetUp() override
    {
        DesktopTest::SetUp();
        user.emplace(folder.path());
    }

    // Where the corners of the first box are in the picture.
    std::vector<Vect2> look()
    {
        std::vector<Vect2> places;
        const SO& box = *user->camera().getObject()->getSOs().getFirst();
        for (const Vect3& corner : UnitBox.corners())
            places.push_back(PictureOf(user->player->getView(), corner * box.getMatrix()).place());
        return places;
    }

    const ScratchFolder folder;
    std::optional<User> user;
};

TEST_F(ViewsTest, FitInEveryUnit)
{
    user->showBoxes();
    IQorinView& view = user->player->getView();
    for (const char* const perspective : {"1", "0"})
        for (const char* const command :
             {"FitViewCmd", "FitViewCmdExact", "InitViewPt", "Pi1ViewPt", "Pi2ViewPt", "Pi3ViewPt", "Open"}) {
            std::vector<Vect2> usual;
            for (const float unit : {1.0f, 1e-3f, 0.1f, 1e3f, 1e6f}) {
                SCOPED_TRACE(Str(command) + perspective + " in " + std::to_string(unit));
                user->showBoxes();
                user->run("Camera Perspective " + Str(perspective));
                user->camera().setOrientation({0.5f, 0.3f, 0});
                user->scene().firstTopObject()->move({.factor = unit});
                if (command == Str("Open")) {
                    EXPECT_EQ(user->run("Model Save 'boxes.qmo'"), "1");
                    EXPECT_EQ(user->run("Model Open 'boxes.qmo'"), "OK");
                } else {
                    EXPECT_TRUE(view.runCommandByName(command, IQorinView::Run));
                }
                const std::vector<Vect2> seen = look();
                if (usual.empty())
                    usual = seen;
                for (std::size_t i = 0; i < seen.size(); ++i)
                    EXPECT_LT(length(seen[i] - usual[i]), 0.5f) << i;
            }
            EXPECT_GT(length(usual[0] - usual[6]), 100);
        }
}

// Lamps have a ball only once their scene has been opened.
TEST_F(ViewsTest, AreTheSameWithLampsFromAFile)
{
    user->showBoxes();
    user->camera().setPosition({20, 5, 2});
    QorUniverse& scene = user->scene();
    QorObject &lamp = scene.objects.add("Lamp"), &ceiling = scene.objects.add("Ceiling");
    lamp.setLightSource(&scene.lightSources.add("Lamp"));
    ceiling.createSO(&lamp)->setPosition({0, 0, 90});
    user->camera().getObject()->createSO(&ceiling);
    user->camera().getObject()->createSO(&lamp)->setPosition({-30, 200, 0});

    const auto use = [&] {
        const Str shown = "Object['" + user->camera().getObject()->getName() + "'] ";
        Str seen = user->run(shown + "GetDimensions") + " around " + user->run(shown + "GetCenter");
        for (const char* const tool : {"CameraOrbitCenter", "CameraPan", "CameraNaturalMove", "CameraMove",
                                       "CameraSmartPerspective", "CameraClip"}) {
            user->run("Camera DefaultView");
            user->run("Tool SetCurrent '" + Str(tool) + "'");
            user->press({5, 5});
            user->move({25, 35});
            user->release({25, 35});
            seen += Str("\n") + tool + ' ' + user->run("Camera Position") + ' ' +
                    user->run("Camera FrontClipDistance");
        }
        return seen;
    };
    const Str before = use();
    EXPECT_EQ(user->run("Model Save 'lamps.qmo'"), "1");
    EXPECT_EQ(user->run("Model Open 'lamps.qmo'"), "OK");
    ASSERT_TRUE(user->scene().objects.findName("Lamp")->getBox().valid());
    EXPECT_EQ(use(), before);
}

// Each has a door right where the other one has it, or is one as a whole.
TEST_F(ViewsTest, LeadToEachOtherOnceForEachTimeThatThePointerComes)
{
    for (const char* const door : {"Instance[0]", "Model"}) {
        SCOPED_TRACE(door);
        for (const auto& [name, other] : {std::pair("a", "b"), std::pair("b", "a")}) {
            user->showBoxes();
            user->run("Instance[1] Delete");
            user->run("Script New");
            user->run("Script[0] Code 'Model Open ''" + Str(other) + ".qmo'''");
            user->run(Str(door) + " OnMouseOverScript 0");
            EXPECT_EQ(user->run("Model Save '" + Str(name) + ".qmo'"), "1");
        }
        const PixelPoint onDoor = *door == 'I' ? User::Middle : PixelPoint{3, 3};
        const auto countOpenings = [&](PixelPoint pointer) {
            int openings = 0;
            user->move(pointer);
            for (int i = 0; i < 5; ++i) {
                const std::weak_ptr before = user->scene().weak_from_this();
                user->player->getView().getInput().tick();
                openings += before.expired();
            }
            return openings;
        };
        const auto leave = [&] {
            user->pane->listener->pointerLeft();
            user->player->getView().getInput().tick();
        };
        leave();
        EXPECT_EQ(user->run("Model Open 'a.qmo'"), "OK");
        EXPECT_EQ(countOpenings(onDoor), 1);
        EXPECT_EQ(countOpenings({onDoor.x + 2, onDoor.y}), 0);
        leave();
        EXPECT_EQ(countOpenings(onDoor), 1);
    }
}

} // namespace
} // namespace qorin
