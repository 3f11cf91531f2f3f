#include "scene/preparation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "tests/scene/no_memory.h"
#include "tests/scene/scene_fixture.h"

namespace qorin {
namespace {

class PlacedInstancesTest : public SceneTest {
protected:
    PlacedInstancesTest()
    {
        // So many that they are measured in several groups.
        for (int i = 0; i < 1000; ++i)
            room.createSO(&box)->setPosition({static_cast<float>(i % 50), static_cast<float>(i / 50), 0});
    }

    SO& instanceAt(std::size_t position) { return *room.getSOs().nodeAt(position); }

    // Compares what is remembered with what a walk through the instances gives.
    void expectUpToDate(const char* change)
    {
        SCOPED_TRACE(change);
        std::vector<const SO*> toDraw, drawn;
        Box3 around, withoutLights;
        double polygons = 0;
        for (const SO& instance : room.getSOs()) {
            const QorObject* const shown = instance.getObject();
            if (shown && !(instance.isSkippedWhenHooked() && !instance.getHookedInstances().empty()))
                toDraw.push_back(&instance);
            if (shown)
                around.merge(shown->getBoxWithLights().transformed(instance.getMatrix()));
            if (shown && !shown->getLightSource())
                withoutLights.merge(instance.getBox());
            polygons += shown ? shown->getCounts().polygons : 0;
        }
        for (const PlacedInstance& placed : room.getPlacedInstances()) {
            const SO& instance = *placed.instance;
            drawn.push_back(&instance);
            EXPECT_EQ(placed.matrix, instance.getMatrix());
            EXPECT_EQ(placed.object, instance.getObject());
            EXPECT_EQ(placed.isSelected, instance.isSelected());
            EXPECT_EQ(placed.material, instance.getMaterial());
        }
        EXPECT_EQ(drawn, toDraw);
        EXPECT_EQ(room.getCounts().polygons, polygons);
        EXPECT_EQ(room.getBoxWithLights().min, around.min);
        EXPECT_EQ(room.getBoxWithLights().max, around.max);
        EXPECT_EQ(room.getBox().max, withoutLights.max);
        EXPECT_EQ(room.computeBox(false).max, withoutLights.max);
    }

    QorObject& room = addObject("Room");
    QorObject& box = addObject("Box", &addBox("Box"));
};

TEST_F(PlacedInstancesTest, FollowEveryChange)
{
    QorObject& lamp = addObject("Lamp", &addBox("Lamp"));
    lamp.setLightSource(&universe.lightSources.add("Lamp"));
    SO &shelf = instanceAt(300), &product = instanceAt(700);
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"nothing", [] {}},
        {"one is moved out",
         [&] {
             instanceAt(500).setPosition({-100, 0, 0});
         }},
        {"and back", [&] { instanceAt(500).setPosition({}); }},
        {"one is selected", [&] { instanceAt(10).setSelected(true); }},
        {"one gets a material", [&] { instanceAt(10).setMaterial(&universe.materials.add("Oak")); }},
        {"the material goes", [&] { universe.materials.removeNode(*universe.materials.getFirst()); }},
        {"one shows a light far away",
         [&] {
             instanceAt(999).setPosition({1000, 1000, 1000});
             instanceAt(999).setObject(&lamp);
         }},
        {"one shows nothing any more", [&] { instanceAt(20).setObject(nullptr); }},
        {"others come after that",
         [&] { room.createSO(&box), room.createSO(nullptr), room.createSO(&lamp); }},
        {"the one that showed nothing moves",
         [&] {
             instanceAt(20).setPosition({5, 5, 5});
         }},
        {"it shows something again", [&] { instanceAt(20).setObject(&box); }},
        {"one is skipped once something hangs there", [&] { shelf.setSkipWhenHooked(true); }},
        {"something does", [&] { product.attachTo(shelf, box.newParentHook(), box.newChildHook()); }},
        {"both move",
         [&] {
             shelf.setPosition({0, 0, 77});
         }},
        {"nothing does", [&] { product.detachFromParent(); }},
        {"several go, changed ones among them",
         [&] {
             for (SO* instance : {&product, &shelf, room.getSOs().getFirst(), room.getSOs().getLast()}) {
                 instance->setSelected(true);
                 instance->releaseHookAssociations();
             }
         }},
        {"the mesh of all grows", [&] { box.getShape()->scale(2); }},
        {"all go", [&] { room.releaseAllSOs(); }},
        {"one comes", [&] { room.createSO(&box); }},
    };
    for (const auto& [name, change] : changes) {
        change();
        expectUpToDate(name);
    }
}

// Some of the changes are told by destructors, which may not fail.
TEST_F(PlacedInstancesTest, FollowEveryChangeWithoutMemory)
{
    QorUniverse other;
    QorMaterial &oak = universe.materials.add("Oak"), &pine = other.materials.add("Pine");
    SO &shelf = instanceAt(300), &product = instanceAt(700);
    ParentHookReference& hook = box.newParentHook();
    product.attachTo(shelf, hook, box.newChildHook());
    for (SO* instance : {&shelf, &product})
        instance->setMaterial(&oak);
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"one moves, and what hangs there",
         [&] {
             shelf.setPosition({0, 0, 77});
         }},
        {"a hook moves",
         [&] {
             hook.setPosition({0, 5, 0});
         }},
        {"one gets a material of another universe", [&] { shelf.setMaterial(&pine); }},
        {"a material goes", [&] { universe.materials.removeNode(oak); }},
        {"a mesh changes", [&] { box.getShape()->touch(); }},
    };
    for (const auto& [name, change] : changes) {
        finishUniverseLoad(universe);
        {
            const NoMemory none;
            change();
        }
        expectUpToDate(name);
    }
    EXPECT_EQ(universe.getForeignMaterials(), std::vector{&pine});
}

TEST_F(PlacedInstancesTest, SayHowTheTexturesLie)
{
    SO& instance = instanceAt(2);
    instance.setMaterial(&universe.materials.add("Oak"));
    EXPECT_EQ(room.getPlacedInstances()[1].textureMatrix, nullptr);
    instance.setMaterialPosition({1, 2, 3});
    expectNear(room.getPlacedInstances()[1].textureMatrix->origin, {1, 2, 3});
    instance.setMaterialScale(4);
    instance.setMaterialGlobalReference(true);
    const PlacedInstance& placed = room.getPlacedInstances()[1];
    EXPECT_TRUE(placed.hasGlobalTextures);
    expectNear(Vect3{1, 0, 0} * *placed.textureMatrix, {5, 2, 3});

    EXPECT_TRUE(placed.isOnlyMoved);
    instance.setOrientation({0.1f, 0, 0});
    EXPECT_FALSE(room.getPlacedInstances()[1].isOnlyMoved);
    instance.setOrientation({});
    instance.setSize(2);
    EXPECT_FALSE(room.getPlacedInstances()[1].isOnlyMoved);
}

} // namespace
} // namespace qorin
