// A planner who never tires: whatever he does, the products stand side by side on their shelves, none is
// lost, what he takes back is as it was, and what is refused changes nothing. He goes on for longer, or does
// other things, with
//     QORIN_PLANNING_STEPS=100000 QORIN_PLANNING_SEED=7 plano_tests --gtest_filter=RandomPlanning*
#include "core/angles.h"
#include "files/qor_uni_history.h"
#include "plano/planogram.h"
#include "plano/schematic_box.h"
#include "scene/qor_picture.h"
#include "tests/dice.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/plano/shop.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "tools/tool_table.h"

#include <map>
#include <numeric>

namespace qorin {
namespace {

class RandomPlanning : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        planner.emplace();
        planner->pane->size = {900, 400};
        project = makeProject();
        run({"Plano NewProject", "Plano AddBay", "Plano AddBay", "Plano SetShelvesWidth 60",
             "Plano SetLateralSides 1", "Plano AddBay", "Plano AddBay"});
        standAcrossCorner(*baysOf(planogram()).back());
        for (const SO* const bay : baysOf(planogram()))
            fill(*bay);
        planner->run("Player SetUndoEnabled 1");
        camera().setPosition({4000, 1300, 450});
        view().fitToScene(IQorinView::FitExactly);
        chooseTool(ToolId::PlanoSODragWorldYZ);
        tick();
    }

    void run(const std::vector<Str>& statements)
    {
        for (const Str& statement : statements)
            planner->run(statement);
    }

    // To be appended, though nobody may move its bay by hand.
    Str makeProject()
    {
        run({"Player SetPlanoEnabled 1", "Plano NewProject", "Plano AddBay"});
        SO& bay = *baysOf(planogram()).front();
        fill(bay);
        bay.setFrozen(true);
        return planner->run("Model SaveToString");
    }

    // At the end of the row of which it has been the last one.
    static void standAcrossCorner(SO& bay)
    {
        const float end = computeBayBox(bay).min.y;
        bay.getObject()->setUserDataValue("free", "1");
        bay.setOrientation({-Pi / 2, 0, 0});
        const Box3 box = computeBayBox(bay);
        bay.setPosition(bay.getPosition() + Vect3{-box.min.x, end - box.min.y, 0});
    }

    // Pairs of tins, one on the other, and boxes on the shelf below.
    void fill(const SO& bay)
    {
        const WorkSOs shelves = shelvesOf(bay);
        for (const float place : {-90.0f, 0.0f, 90.0f})
            put(put(*shelves[1], place, 80), 0, 80);
        for (const auto& [place, width] : {std::pair(-190.0f, 120.0f), {30.0f, 160.0f}, {230.0f, 80.0f}})
            put(*shelves[2], place, width);
        float place = -250;
        for (const char* const kind :
             {"METALSHELF", "PRESENTER", "DIVIDER", "DIVIDER2", "SHELF STRIP", "SHELF TALKER"})
            putTool(*shelves.back(), kind, place += 70);
    }

    void putTool(SO& board, std::string_view kind, float place)
    {
        QorUniverse& universe = planner->scene();
        QorObject& model = makeProductObject(universe, {.texts = {}, .size = {50, 50, 50}});
        model.setUserData("type=tool,propType=" + Str(kind));
        SO& tool = *planogram().createSO(&makeProductColumn(model, universe, {}));
        const Box3 box = board.getObject()->getBox();
        tool.setPosition(Vect3{box.max.x, box.center().y + place, box.max.z} * board.getMatrix());
        EXPECT_TRUE(hookTo(tool, board)) << kind;
    }

    // So far from the middle of a shelf, or of another product.
    SO& put(SO& below, float place, float width)
    {
        QorUniverse& universe = planner->scene();
        QorObject& product = makeProductObject(universe, {.texts = {}, .size = {80, width, 80}});
        product.setUserData(product.getUserData() + ",stackable=1");
        SO& item = *planogram().createSO(&makeProductColumn(product, universe, {}));
        const Box3 box = below.getObject()->getBox();
        item.setPosition(Vect3{box.max.x, box.center().y + place, box.max.z} * below.getMatrix());
        EXPECT_TRUE(hookTo(item, below));
        return item;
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

    const Str& anyOf(const std::vector<Str>& texts)
    {
        return texts[dice.below(static_cast<std::uint32_t>(texts.size()))];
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
        const SO* const item = anyOf(items());
        const PixelPoint press = item ? pointOn(*item) : anyPoint();
        planner->press(press);
        for (std::uint32_t steps = dice.below(4); steps-- > 0;)
            moveTo(anyPoint());
        if (dice.below(10) == 0)
            planner->pane->listener->keyPressed(key::Escape);
        interrupt();
        planner->release(anyPoint());
    }

    // A program changes the planogram by statements meanwhile.
    void dragAmongOthers()
    {
        using R = RandomPlanning;
        static constexpr void (R::*Others[])() = {&R::changeProduct, &R::changeShelf, &R::addFacing,
                                                  &R::addShelf};
        static constexpr ToolId Tools[] = {ToolId::PlanoSODragWorldYZ,   ToolId::PlanoSODragWorldYZ,
                                           ToolId::PlanoMoveShelfWorldZ, ToolId::PlanoMoveBay,
                                           ToolId::PlanoPlaneMoveBay,    ToolId::InstanceSizing};
        chooseTool(Tools[dice.below(std::size(Tools))]);
        const SO* const item = anyOf(productColumnsOf(planogram()));
        planner->press(item ? pointOn(*item) : anyPoint());
        moveTo(anyPoint());
        for (std::uint32_t steps = 1 + dice.below(3); view().isDragging() && steps-- > 0;) {
            (this->*Others[dice.below(std::size(Others))])();
            moveTo(anyPoint());
        }
        if (view().isDragging() && dice.below(2) == 0)
            planner->player->undo(); // of the drag
        planner->release(anyPoint());
        chooseTool(ToolId::PlanoSODragWorldYZ);
    }

    void selectSeveral()
    {
        select(nullptr);
        for (SO* const item : items())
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
        said = anyOf({"Align Left", "Align Right", "Align Top", "Align Bottom", "Space Horizontally",
                      "Space Vertically"});
        planner->choose(said);
    }

    // Products of one shelf come to stand next to each other in their order: from the left edge of the first
    // one on, or up to the right edge of the last. Or there is no room, and nothing changes.
    void alignOnShelf()
    {
        const SO& shelf = *anyOf(shelves());
        WorkSOs row = hookedColumnsOf(shelf);
        std::erase_if(row, [this](const SO* item) {
            return !item->getHookedInstances().empty() || item->isFrozen() || dice.below(4) == 0;
        });
        std::sort(row.begin(), row.end(), [&](const SO* a, const SO* b) {
            return seenFrom(shelf, *a).min.y < seenFrom(shelf, *b).min.y;
        });
        const auto edges = [&] {
            std::vector<float> places;
            for (const SO* const item : row)
                for (const Vect3& corner : {seenFrom(shelf, *item).min, seenFrom(shelf, *item).max})
                    places.push_back(corner.y);
            return places;
        };
        select(nullptr);
        for (SO* const item : row)
            item->setSelected(true);
        const std::vector<float> before = edges();
        const auto latest = latestStep();
        const bool isLeft = dice.below(2) == 0;
        said = isLeft ? "Align Left" : "Align Right";
        planner->choose(said);
        if (latestStep() == latest)
            return;
        const std::vector<float> after = edges();
        EXPECT_NEAR(isLeft ? after.front() : after.back(), isLeft ? before.front() : before.back(), 0.3f);
        for (std::size_t gap = 1; gap + 1 < after.size(); gap += 2)
            EXPECT_NEAR(after[gap], after[gap + 1], 0.3f);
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
        said = anyOf(statements);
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

    // Larger, and smaller again. At times he hits a board beside it, or a back.
    void resize()
    {
        const SO* const item = anyOf(items());
        const PixelPoint press = item && dice.below(4) > 0 ? pointOn(*item) : anyPoint();
        const int way = static_cast<int>(dice.below(150)) - 50;
        chooseTool(ToolId::InstanceSizing);
        planner->press(press);
        if (dice.below(4) == 0) {
            moveTo({press.x + way, press.y});
            planner->pane->listener->keyPressed(key::Escape);
        }
        planner->release({press.x + (item && item->getSize() > 1 ? -way : way), press.y});
        chooseTool(ToolId::PlanoSODragWorldYZ);
    }

    // A product, a shelf or a bay. Now and then it may move again.
    void freeze()
    {
        const WorkSOs candidates[] = {productColumnsOf(planogram()), shelves(), baysOf(planogram())};
        change(candidates[dice.below(3)], {"Instance Frozen 1", "Instance Frozen 0", "Instance Frozen 0"});
    }

    // From a shelf to the pegs, and back.
    void hangElsewhere()
    {
        select(anyOf(productColumnsOf(planogram())));
        planner->choose(dice.below(2) == 0 ? "Hanging on Pegs" : "Resting on Shelves");
    }

    // With all that stands on it.
    void remove(SO* instance)
    {
        select(instance);
        planner->player->runScript("SO Destroy; Plano EnforceConstraints");
    }
    void removeProduct() { remove(anyOf(items())); }
    void removeShelf()
    {
        if (shelves().size() >= 10)
            remove(anyOf(shelves()));
    }
    void removeBay()
    {
        if (countBays() >= 4)
            remove(anyOf(baysOf(planogram())));
    }

    std::size_t countBays() { return baysOf(planogram()).size(); }
    void addBay()
    {
        if (countBays() < 5)
            planner->run("Plano AddBay");
    }
    // Behind the row that is there.
    void appendProject()
    {
        if (countBays() >= 5)
            return;
        const WorkSOs row = baysOf(planogram(), Bays::InRow);
        planner->run("Plano AppendProjectFromString " + project);
        EXPECT_TRUE(row.empty() || baysOf(planogram(), Bays::InRow).front() == row.front());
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
        const std::vector<Part> before = look();
        planner->run("Model Open '" + file + "'");
        EXPECT_TRUE(areSame(look(), before)) << "is not as it was saved";
        chooseTool(ToolId::PlanoSODragWorldYZ);
    }

    void toggleView() { planner->run("Plano ToggleSchematicView"); }

    struct Part {
        Str name;
        Box3 box;
        Vect3 front; // its size there, wherever it faces
    };
    WorkSOs items()
    {
        WorkSOs found;
        for (SO& instance : planogram().getSOs())
            if (instance.getObject() && isPlanoItem(*instance.getObject()))
                found.push_back(&instance);
        return found;
    }
    Str findLooseTool()
    {
        for (const SO* const item : items()) {
            if (holdsProducts(*item->getObject()))
                continue;
            const HooksAssociation* const hooks = item->getAssociation();
            if (!hooks)
                return describe(*item) + " hangs on nothing";
            const Vect3 own = hooks->childHook.get()->getPosition() * item->getMatrix(),
                        above = hooks->parentHook.get()->getPosition() * hooks->parent.get()->getMatrix();
            if (std::abs(own.z - above.z) > 0.5f)
                return describe(*item) + " floats " + floatToText(own.z - above.z) + " on " +
                       describe(*hooks->parent.get());
        }
        return {};
    }
    // A host changes models by statements, which are no steps.
    void changeModel()
    {
        UniList<QorObject>& objects = planner->scene().objects;
        std::vector<QorObject*> models;
        for (QorObject& object : objects)
            if ((kindOf(object) == ElementKind::Product) && !comesAsBox(object))
                models.push_back(&object);
        if (dice.below(3) == 0 || models.empty())
            return run({"Picture Simplify", "Material Simplify", "Color Simplify"});
        QorObject& model = *models[dice.below(static_cast<std::uint32_t>(models.size()))];
        if (dice.below(2) == 0)
            model.setUserDataValue("name", anyLength(1, 100));
        else
            model.getSOs().getFirst()->setScales({80, 85, dice.between(81, 89)}); // higher than its label
    }
    // Half of the products get models of their own.
    void makeModels()
    {
        for (SO* const item : productColumnsOf(planogram())) {
            QorObject& product = *productInside(*item->getObject());
            if (!comesAsBox(product) || dice.below(2) == 0)
                continue;
            removeSchematicViews(product);
            SO& part = *product.getSOs().getFirst();
            part.setObject(&part.getObject()->duplicateDeep());
            part.setScales({80, 85, 85});
            product.setUserDataValue("parashape", "");
        }
        tick();
    }

    static bool isBox(const QorObject& object) { return object.getProperties().has("view", "schematic"); }
    // A product is shown as its model or as its box, and no box is left over.
    Str findWrongView()
    {
        const SchematicStyle style = chooseSchematicStyle(*planner->player);
        for (const QorObject& object : planner->scene().objects) {
            if (isBox(object) && object.getSOsShowingThis().empty())
                return "a box shows no product";
            const char* const fault = (kindOf(object) == ElementKind::Product) ? findWrongBox(object, style)
                                      : kindOf(object) == ElementKind::Column  ? findWrongLabel(object)
                                                                               : nullptr;
            if (fault)
                return object.getName() + fault;
        }
        return {};
    }
    static const char* findWrongBox(const QorObject& product, const SchematicStyle& style)
    {
        const bool isShownAsBox =
            comesAsBox(product) || (style.isOn && style.products == SchematicStyle::Boxes);
        int boxes = 0;
        for (const SO& part : product.getSOs()) {
            const QorObject& object = *part.getObject();
            boxes += isBox(object);
            if (object.hasFlag(QorObject::Hidden) == (isBox(object) == isShownAsBox))
                return " shows the wrong side";
            if (!vectorsNear(part.getBox().size(), product.getBox().size(), 0.1f))
                return " has a box of another size";
            if (!isBox(object) || !isShownAsBox)
                continue;
            const PictureText& text = *findText(object)->getText();
            if (text.words != product.getUserDataValue("name") || text.fontName != style.fontName ||
                text.fontSize != style.fontSize)
                return " has other words on its box";
        }
        return boxes > 1 || (isShownAsBox && boxes == 0) ? " has no box, or several" : nullptr;
    }
    static const char* findWrongLabel(const QorObject& column)
    {
        const SO* const last = column.getSOs().getLast();
        return last && column.hasSOsShowingThis() && isLabel(*last->getObject()) &&
                       std::abs(last->getBox().max.z + 5 - column.getSOs().getFirst()->getBox().max.z) > 0.1f
                   ? " has its label elsewhere"
                   : nullptr;
    }
    std::vector<Part> look() { return look(items()); }
    static std::vector<Part> look(const WorkSOs& instances)
    {
        std::vector<Part> parts;
        for (const SO* const instance : instances)
            parts.push_back({instance->getObject()->getName(), instance->getBox(),
                             withComponent(seenFrom(*instance, *instance).size(), 0, 0)});
        std::sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.name < b.name; });
        return parts;
    }
    // Those on products may go along with them.
    std::vector<Part> lookAtFrozen()
    {
        WorkSOs items = productColumnsOf(planogram());
        std::erase_if(items, [](const SO* item) {
            return !item->isFrozen() || isColumn(*item->getHookParent()->getObject());
        });
        return look(items);
    }
    // With the furniture.
    std::vector<Part> lookAtAll()
    {
        WorkSOs all;
        for (SO& instance : planogram().getSOs())
            if (instance.getObject() && (isBay(*instance.getObject()) || isPutIntoBay(*instance.getObject())))
                all.push_back(&instance);
        return look(all);
    }
    // Bays may be half a kilometre away, where places are rounded to a thirtieth of a millimetre. And a label
    // has some thickness.
    static bool areSame(const std::vector<Part>& a, const std::vector<Part>& b)
    {
        return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const Part& one, const Part& other) {
            return one.name == other.name && vectorsNear(one.box.min, other.box.min, 0.2f) &&
                   vectorsNear(one.box.max, other.box.max, 0.2f);
        });
    }

    // As far as they are in both. How many stand behind each other depends on their shelf.
    static bool areAsLarge(const std::vector<Part>& a, const std::vector<Part>& b)
    {
        return std::all_of(a.begin(), a.end(), [&](const Part& one) {
            return std::all_of(b.begin(), b.end(), [&](const Part& other) {
                return one.name != other.name || vectorsNear(one.front, other.front, 0.1f);
            });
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

    std::size_t countNodes()
    {
        const QorUniverse& scene = planner->scene();
        return scene.objects.count() + scene.materials.count() + scene.colors.count();
    }

    std::shared_ptr<QorUniMemento> latestStep() { return planner->player->getUndoHistory()->latest(); }

    struct Deed {
        const char* name;
        void (RandomPlanning::*act)();
        std::uint32_t share;                // of all that he does
        enum { Place, Size, Shop } changed; // of products, or what is around them
        std::size_t mostAdded = 0, mostLost = 0;
        bool isStep = true; // of undo
    };
    const Deed& anyDeed()
    {
        using R = RandomPlanning;
        static constexpr Deed Deeds[] = {
            {"drag", &R::drag, 23, Deed::Place},
            {"dragSeveral", &R::dragSeveral, 10, Deed::Place},
            {"dragCopies", &R::dragCopies, 2, Deed::Place, 100},
            {"arrange", &R::arrange, 3, Deed::Place},
            {"alignOnShelf", &R::alignOnShelf, 3, Deed::Place},
            {"undoWhileDragging", &R::undoWhileDragging, 2, Deed::Place, 100, 100, false},
            {"dragAmongOthers", &R::dragAmongOthers, 6, Deed::Size, 3},
            {"changeProduct", &R::changeProduct, 15, Deed::Size},
            {"resize", &R::resize, 4, Deed::Size},
            {"changeShelf", &R::changeShelf, 8, Deed::Shop},
            {"dragShelf", &R::dragShelf, 8, Deed::Shop},
            {"dragBay", &R::dragBay, 3, Deed::Shop},
            {"freeBay", &R::freeBay, 3, Deed::Shop},
            {"freeze", &R::freeze, 3, Deed::Shop, 0, 0, false},
            {"hangElsewhere", &R::hangElsewhere, 4, Deed::Shop},
            {"toggleView", &R::toggleView, 1, Deed::Shop, 0, 0, false},
            {"removeProduct", &R::removeProduct, 2, Deed::Shop, 0, 100},
            {"removeShelf", &R::removeShelf, 1, Deed::Shop, 0, 100},
            {"removeBay", &R::removeBay, 1, Deed::Shop, 0, 100},
            {"addBay", &R::addBay, 2, Deed::Shop},
            {"appendProject", &R::appendProject, 1, Deed::Shop, 15},
            {"addFacing", &R::addFacing, 5, Deed::Shop, 1},
            {"addShelf", &R::addShelf, 2, Deed::Shop},
            {"reopen", &R::reopen, 1, Deed::Shop, 0, 0, false},
            {"addProduct", &R::addProduct, 7, Deed::Shop, 1}};
        static constexpr std::uint32_t All =
            std::accumulate(std::begin(Deeds), std::end(Deeds), 0u,
                            [](std::uint32_t sum, const Deed& deed) { return sum + deed.share; });
        const Deed* deed = Deeds;
        for (std::uint32_t lot = dice.below(All); lot >= deed->share; ++deed)
            lot -= deed->share;
        return *deed;
    }

    Str said;    // the last statement that changed something, or entry of the menu
    Str project; // another planogram
    const std::uint32_t seed = numberFromOutside("QORIN_PLANNING_SEED", 1);
    Dice dice{seed};
    std::optional<User> planner;
};

TEST_F(RandomPlanning, KeepsEveryProductInAPlaceOfItsOwn)
{
    const std::uint32_t steps = numberFromOutside("QORIN_PLANNING_STEPS", 400);
    std::uint32_t changes = 0;
    for (std::uint32_t step = 0; step < steps; ++step) {
        const std::vector<Part> before = look();
        const std::vector<Part> allBefore = lookAtAll(), frozen = lookAtFrozen();
        const auto stepBefore = latestStep();
        const std::size_t nodesBefore = countNodes();
        planner->scene().setModified(false);
        const Deed& deed = anyDeed();
        (this->*deed.act)();
        tick();
        const std::vector<Part> after = look();
        changes += !areSame(before, after);
        SCOPED_TRACE(Str(deed.name) + " in step " + intToText(step) + " with seed " + intToText(seed) +
                     ", after " + said);
        ASSERT_FALSE(HasFailure());
        ASSERT_EQ(findFault(planogram()), "");
        ASSERT_EQ(findLooseTool(), "");
        if (deed.isStep && deed.changed != Deed::Size) {
            ASSERT_TRUE(areAsLarge(before, after)) << "a product is larger where it stands now";
        }
        if (deed.isStep && deed.changed == Deed::Place) {
            ASSERT_TRUE(areSame(lookAtFrozen(), frozen)) << "what is frozen has moved";
        }
        if (deed.isStep) {
            const bool isRefused = latestStep() == stepBefore;
            ASSERT_TRUE(!isRefused || areSame(lookAtAll(), allBefore))
                << "was refused, and has changed something";
            ASSERT_TRUE(!isRefused || countNodes() == nodesBefore) << "was refused, and has left something";
            ASSERT_TRUE(isRefused || planner->scene().isModified());
        }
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

// The boxes and labels of the schematic view are no steps of his, and nobody makes them anew for each one.
TEST_F(RandomPlanning, TakesBackWhatWasDoneInOtherViews)
{
    makeModels();
    std::uint32_t undone = 0;
    for (std::uint32_t round = 0; round < numberFromOutside("QORIN_PLANNING_STEPS", 400) / 40; ++round) {
        const std::size_t before = planner->player->getUndoHistory()->count();
        std::map<std::shared_ptr<QorUniMemento>, std::vector<Part>> looks;
        for (int step = 0; step < 20; ++step) {
            const std::size_t steps = planner->player->getUndoHistory()->count();
            const std::vector<Part> looked = look();
            const Deed& deed = anyDeed();
            (this->*deed.act)();
            tick();
            if (deed.isStep && planner->player->getUndoHistory()->count() == steps + 1)
                looks.emplace(latestStep(), looked);
            if (dice.below(5) == 0)
                run({anyOf({"Plano ToggleSchematicView", "Plano SchematicViewStyle 0",
                            "Plano SchematicViewStyle 1", "Plano SchematicViewBaysStyle 1",
                            "Plano FontHeight " + anyLength(1, 5)})});
            tick();
            if (dice.below(5) == 0)
                changeModel();
            tick();
        }
        const QorUniverse* const scene = &planner->scene();
        while (planner->player->getUndoHistory()->count() > before) {
            const auto step = latestStep();
            SCOPED_TRACE("round " + intToText(round) + " with seed " + intToText(seed));
            planner->player->undo();
            tick();
            ASSERT_EQ(&planner->scene(), scene) << "what had not changed was made anew";
            const auto known = looks.find(step);
            ASSERT_TRUE(known == looks.end() || areSame(look(), known->second)) << "was not taken back";
            ASSERT_EQ(findWrongView(), "");
            undone += known != looks.end();
        }
    }
    EXPECT_GT(undone, 0u);
}

} // namespace
} // namespace qorin
