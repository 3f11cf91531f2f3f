// A planner who never tires: whatever he does, the products stand side by side on their shelves, none is
// lost, and what he takes back is as it was. He goes on for longer, or does other things, with
//     QORIN_PLANNING_STEPS=100000 QORIN_PLANNING_SEED=7 plano_tests --gtest_filter=RandomPlanning*
#include "files/qor_uni_memento.h"
#include "plano/alignment.h"
#include "plano/planogram.h"
#include "tests/dice.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/plano/shop.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "tools/tool_table.h"
#include "workspace/undo.h"

namespace qorin {
namespace {

class RandomPlanning : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        planner.emplace();
        planner->pane->size = {900, 400};
        for (const char* statement :
             {"Player SetPlanoEnabled 1", "Plano NewProject", "Plano AddBay", "Plano AddBay",
              "Plano SetShelvesWidth 60", "Plano SetLateralSides 1", "Plano AddBay"})
            planner->run(statement);
        for (const SO* const bay : baysOf(planogram()))
            for (const float place : {-90.0f, 0.0f, 90.0f})
                addTins(*shelvesOf(*bay)[1], place);
        planner->run("Player SetUndoEnabled 1");
        camera().setPosition({4000, 1300, 450});
        view().fitToScene(IQorinView::FitExactly);
        chooseTool(ToolId::PlanoSODragWorldYZ);
        tick();
    }

    // One on the other, so far from the middle of the shelf.
    void addTins(const SO& shelf, float place)
    {
        constexpr float Size = 80;
        QorUniverse& universe = planner->scene();
        const Box3 board = shelf.getBox();
        for (const float height : {0.0f, Size}) {
            QorObject& tin = makeProductObject(universe, {.texts = {}, .size = {Size, Size, Size}});
            tin.setUserData(tin.getUserData() + ",stackable=1");
            SO& item = *planogram().createSO(&makeProductColumn(tin, universe, {}));
            item.setPosition({board.max.x, board.center().y + place, board.max.z + height});
            ASSERT_TRUE(hookToNearest(item));
        }
    }

    IQorinView& view() { return planner->player->getView(); }
    VisuParamsX& camera() { return planner->camera(); }
    QorObject& planogram() { return *camera().getObject(); }
    void chooseTool(ToolId tool) { view().getInput().setActivity(tool); }

    void tick()
    {
        updatePlanogram(*planner->player, PlanogramUpdate::WhenChanged);
        view().getInput().tick();
    }

    PixelPoint anyPoint() { return {static_cast<int>(dice.below(900)), static_cast<int>(dice.below(400))}; }
    // Where he sees the front of something.
    PixelPoint pointOn(const SO& instance)
    {
        const Box3 box = instance.getBox();
        const Vect3 seen = Vect3{box.max.x, box.center().y, box.center().z} * camera().viewTransform();
        const PictureSize size = planner->pane->size;
        const float scale = camera().scaledFocalLength(static_cast<float>(size.width)) / seen.z;
        return {size.width / 2 + static_cast<int>(seen.x * scale),
                size.height / 2 - static_cast<int>(seen.y * scale)};
    }
    Str anyLength(float low, float high) { return floatToText(std::round(dice.between(low, high))); }
    SO* anyOf(const WorkSOs& instances)
    {
        return instances.empty() ? nullptr
                                 : instances[dice.below(static_cast<std::uint32_t>(instances.size()))];
    }

    void moveTo(PixelPoint point)
    {
        planner->move(point);
        tick();
    }

    void drag()
    {
        drag([] {});
    }
    void undoWhileDragging()
    {
        drag([this] { planner->player->undo(); });
    }

    template <class Interrupt>
    void drag(Interrupt interrupt)
    {
        const SO* const item = anyOf(productColumnsOf(planogram()));
        const PixelPoint press = item ? pointOn(*item) : anyPoint();
        planner->press(press);
        for (std::uint32_t steps = dice.below(4); steps-- > 0;)
            moveTo(anyPoint());
        if (dice.below(10) == 0)
            planner->pane->listener->keyPressed(key::Escape);
        interrupt();
        planner->release(anyPoint());
    }

    void selectSeveral()
    {
        select(nullptr);
        for (SO* const item : productColumnsOf(planogram()))
            item->setSelected(dice.below(6) == 0);
    }

    // Often with the one that is pressed among them.
    void dragSeveral()
    {
        selectSeveral();
        drag();
    }

    void dragCopies()
    {
        selectSeveral();
        planner->devices.keys.insert(key::Control);
        drag();
        planner->devices.keys.clear();
    }

    void arrange()
    {
        selectSeveral();
        changeWithUndo(*planner->player, [&] {
            if (dice.below(2) == 0)
                alignSelected(planogram(), static_cast<Edge>(dice.below(4)));
            else
                spaceSelected(planogram(), static_cast<Along>(dice.below(2)));
        });
    }

    void addProduct()
    {
        planner->devices.buttons.insert(Button::Left);
        planner->run("Plano AddGenericProduct");
        moveTo(anyPoint());
        planner->devices.releaseElsewhere();
        tick();
    }

    void select(SO* instance) { camera().setCurrentSO(instance, VisuParamsX::ClearSelection); }

    // One that makes the selected product or shelf another one.
    void change(const WorkSOs& candidates, const std::vector<Str>& statements)
    {
        select(anyOf(candidates));
        said = statements[dice.below(static_cast<std::uint32_t>(statements.size()))];
        planner->run(said);
    }

    void changeProduct()
    {
        change(productColumnsOf(planogram()),
               {"Plano SetProdWidth " + anyLength(1, 30), "Plano SetProdHeight " + anyLength(1, 30),
                "Plano SetProdDepth " + anyLength(1, 30), "Plano SetProdCount " + anyLength(0, 5),
                "Plano RotateProductLeft", "Plano RotateProductRight", "Plano SetProdName Wine, red"});
    }

    WorkSOs shelves()
    {
        WorkSOs found;
        for (const SO* const bay : baysOf(planogram()))
            for (SO* const shelf : shelvesOf(*bay))
                found.push_back(shelf);
        return found;
    }

    void changeShelf()
    {
        change(shelves(),
               {"Plano SetShelfDist " + anyLength(0, 120), "Plano SetShelfWidth " + anyLength(40, 120),
                "Plano SetShelfDepth " + anyLength(20, 60), "Plano SetShelfThickness " + anyLength(1, 9),
                "Plano SetShelfFrontMargin " + anyLength(0, 9),
                "Plano SetShelfLateralOffset " + anyLength(-30, 30),
                "Plano SetShelfDistanceFromBack " + anyLength(0, 20),
                "Plano SetShelfInclination " + anyLength(-20, 20),
                "Plano SetShelfMaxFacings " + anyLength(0, 9), "Plano SetShelfMaxFacings -"});
    }

    void dragWith(ToolId tool)
    {
        chooseTool(tool);
        drag();
        chooseTool(ToolId::PlanoSODragWorldYZ);
    }
    void dragShelf() { dragWith(ToolId::PlanoMoveShelfWorldZ); }
    void dragBay() { dragWith(ToolId::PlanoMoveBay); }
    void freeBay() { dragWith(dice.below(2) == 0 ? ToolId::PlanoPlaneMoveBay : ToolId::PlanoRotateBay); }

    // From a shelf to the pegs, and back.
    void hangElsewhere()
    {
        select(anyOf(productColumnsOf(planogram())));
        planner->choose(dice.below(2) == 0 ? "Hanging on Pegs" : "Resting on Shelves");
    }

    void remove()
    {
        select(anyOf(productColumnsOf(planogram())));
        planner->player->runScript("SO Destroy; Plano EnforceConstraints");
    }

    // With all that stands on it.
    void removeShelf()
    {
        if (shelves().size() < 10)
            return;
        select(anyOf(shelves()));
        planner->player->runScript("SO Destroy; Plano EnforceConstraints");
    }

    void addBay()
    {
        if (shelves().size() < 12)
            planner->run("Plano AddBay");
    }

    // By statements, one thing like another.
    void addAnother(const SO& model, std::string_view placing)
    {
        UniList<QorObject>& objects = planner->scene().objects;
        const Str name = objects.makeUniqueName("another");
        objects.add(name, model.getObject());
        planner->run("Object SetCurrent '" + planogram().getName() + "'");
        said = "Instance New '" + name + "'";
        planner->run("Instance SetCurrent " + planner->run(said));
        const Vect3 place = model.getAbsolutePosition();
        planner->run("Instance Position " + floatToText(place.x) + ',' +
                     floatToText(place.y + std::round(dice.between(-300, 300))) + ',' +
                     floatToText(place.z + std::round(dice.between(-100, 100))));
        planner->run(placing);
    }
    void addFacing()
    {
        if (const SO* const item = anyOf(productColumnsOf(planogram())))
            addAnother(*item, "Plano SetProdCount " + anyLength(0, 5));
    }
    void addShelf()
    {
        if (shelves().size() < 16)
            addAnother(*anyOf(shelves()), "Plano SetShelfDist " + anyLength(0, 150));
    }

    void reopen()
    {
        const ScratchFolder folder;
        const Str file = folder / "planning.qmo";
        planner->run("Model Save '" + file + "'");
        const std::vector<Product> before = look();
        planner->run("Model Open '" + file + "'");
        EXPECT_TRUE(areSame(look(), before)) << "is not as it was saved";
        chooseTool(ToolId::PlanoSODragWorldYZ);
    }

    void toggleView() { planner->run("Plano ToggleSchematicView"); }

    struct Product {
        Str name;
        Box3 box;
    };
    std::vector<Product> look()
    {
        std::vector<Product> products;
        for (const SO* const item : productColumnsOf(planogram()))
            products.push_back({item->getObject()->getName(), item->getBox()});
        std::sort(products.begin(), products.end(),
                  [](const Product& a, const Product& b) { return a.name < b.name; });
        return products;
    }
    // Bays may be half a kilometre away, where places are rounded to a thirtieth of a millimetre.
    static bool areSame(const std::vector<Product>& a, const std::vector<Product>& b)
    {
        return std::equal(
            a.begin(), a.end(), b.begin(), b.end(), [](const Product& one, const Product& other) {
                return one.name == other.name && vectorsNear(one.box.min, other.box.min, 0.1f) &&
                       vectorsNear(one.box.max, other.box.max, 0.1f);
            });
    }

    // Of all instances. A scene that has gone back must remember nothing that is older.
    static std::vector<Vect3> cornersIn(const QorUniverse& scene)
    {
        std::vector<Vect3> corners;
        for (const QorObject& object : scene.objects)
            for (const SO& instance : object.getSOs())
                for (const Vect3& corner : {instance.getBox().min, instance.getBox().max})
                    corners.push_back(corner);
        return corners;
    }

    struct Deed {
        const char* name;
        void (RandomPlanning::*act)();
        std::uint32_t share; // of a hundred
        std::size_t mostAdded = 0, mostLost = 0;
        bool isStep = true; // of undo
    };
    const Deed& anyDeed()
    {
        using R = RandomPlanning;
        static constexpr Deed Deeds[] = {{"drag", &R::drag, 23},
                                         {"dragSeveral", &R::dragSeveral, 10},
                                         {"dragCopies", &R::dragCopies, 2, 100},
                                         {"arrange", &R::arrange, 3},
                                         {"undoWhileDragging", &R::undoWhileDragging, 2, 100, 100, false},
                                         {"changeProduct", &R::changeProduct, 15},
                                         {"changeShelf", &R::changeShelf, 8},
                                         {"dragShelf", &R::dragShelf, 8},
                                         {"dragBay", &R::dragBay, 3},
                                         {"freeBay", &R::freeBay, 1},
                                         {"hangElsewhere", &R::hangElsewhere, 4},
                                         {"toggleView", &R::toggleView, 1},
                                         {"remove", &R::remove, 2, 0, 100},
                                         {"removeShelf", &R::removeShelf, 1, 0, 100},
                                         {"addBay", &R::addBay, 2},
                                         {"addFacing", &R::addFacing, 5, 1},
                                         {"addShelf", &R::addShelf, 2},
                                         {"reopen", &R::reopen, 1, 0, 0, false},
                                         {"addProduct", &R::addProduct, 7, 1}};
        const Deed* deed = Deeds;
        for (std::uint32_t lot = dice.below(100); lot >= deed->share; ++deed)
            lot -= deed->share;
        return *deed;
    }

    Str said; // the last statement that changed something
    const std::uint32_t seed = numberFromOutside("QORIN_PLANNING_SEED", 1);
    Dice dice{seed};
    std::optional<User> planner;
};

TEST_F(RandomPlanning, KeepsEveryProductInAPlaceOfItsOwn)
{
    const std::uint32_t steps = numberFromOutside("QORIN_PLANNING_STEPS", 400);
    std::uint32_t changes = 0;
    for (std::uint32_t step = 0; step < steps; ++step) {
        const std::vector<Product> before = look();
        const Deed& deed = anyDeed();
        (this->*deed.act)();
        tick();
        const std::vector<Product> after = look();
        changes += !areSame(before, after);
        SCOPED_TRACE(Str(deed.name) + " in step " + intToText(step) + " with seed " + intToText(seed) +
                     ", after " + said);
        ASSERT_EQ(findFault(planogram()), "");
        ASSERT_LE(after.size(), before.size() + deed.mostAdded);
        ASSERT_GE(after.size() + deed.mostLost, before.size());
        if (deed.isStep && !areSame(before, after) && dice.below(3) == 0) {
            const QorUniverse* const scene = &planner->scene();
            planner->player->undo();
            tick();
            if (Str(deed.name) == "drag") {
                ASSERT_EQ(&planner->scene(), scene) << "what had not changed was made anew";
            }
            ASSERT_TRUE(areSame(look(), before)) << "was not taken back";
            ASSERT_EQ(cornersIn(planner->scene()),
                      cornersIn(*QorUniMemento(planner->scene()).restore(planner->scene())));
        }
    }
    EXPECT_GT(changes, steps / 10);
}

} // namespace
} // namespace qorin
