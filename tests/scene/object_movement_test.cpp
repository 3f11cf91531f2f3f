// A room that is moved as a whole: at rest, and in every frame of its animation, all that it holds has to be
// where the movement takes what was there before.
#include "scene/qor_animation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "tests/dice.h"
#include "tests/scene/scene_fixture.h"

#include <vector>

namespace qorin {
namespace {

constexpr int LastFrame = 40;

class MovedRoomTest : public SceneTest {
protected:
    using Places = std::vector<Mat4>;

    float number(float most) { return dice.between(-most, most); }
    Vect3 vector(float most) { return {number(most), number(most), number(most)}; }

    // Some instances hang on others, and most values have keys, each at frames of its own.
    void fillRoom(bool areParentsAnimated)
    {
        box.addParentHook(1, {1, 2, 3}, {0.5f, 1, 2}, false);
        box.addChildHook(1, {0, 1, 1}, {3, 0, 1}, true, true);
        for (int i = 0; i < 8; ++i) {
            SO& instance = *room.createSOAt(vector(10), vector(3), {1, 1, 1}, 1 + 0.1f * i, &box);
            instance.setAnchor(vector(1));
            if (i >= 4)
                instance.attachTo(*instances[i - 4], *box.getParentHooks().getFirst(),
                                  *box.getChildHooks().getFirst());
            instances.emplace_back(&instance);
            if (i < 4 && !areParentsAnimated)
                continue;
            universe.animation.setRecording(true);
            for (int key = 0; key < 3; ++key) {
                universe.animation.setCurrentFrame(static_cast<int>(dice.below(LastFrame)));
                if (dice.below(3) > 0)
                    instance.setPosition(vector(10), &universe.animation);
                if (dice.below(3) > 0)
                    instance.setOrientation(vector(4), &universe.animation);
                if (dice.below(3) == 0)
                    instance.setScales(Vect3{1, 1, 1} * (1.5f + number(1)), &universe.animation);
            }
            universe.animation.setRecording(false);
        }
    }

    Places placesNow() const
    {
        Places places;
        for (const NodeWatch<SO>& instance : instances)
            places.push_back(instance ? instance->getMatrix() : Mat4());
        return places;
    }

    // At rest, then in all frames. The scene shows afterwards what it has shown.
    std::vector<Places> allPlaces()
    {
        const bool isRecording = universe.animation.isRecording();
        const int frame = universe.animation.getCurrentFrame();
        universe.animation.setRecording(false);
        universe.animation.refreshAll();
        std::vector<Places> all{placesNow()};
        universe.animation.setRecording(true);
        for (int i = 0; i <= LastFrame; ++i) {
            universe.animation.setCurrentFrame(i);
            all.push_back(placesNow());
        }
        universe.animation.setCurrentFrame(frame);
        universe.animation.setRecording(isRecording);
        return all;
    }

    static void expectMoved(const Places& places, const Places& before, const Mat4& way)
    {
        for (std::size_t i = 0; i < places.size(); ++i) {
            SCOPED_TRACE("instance " + std::to_string(i));
            for (const Vect3& point : {Vect3(), Vect3{1, 0, 0}, Vect3{0, 1, 0}, Vect3{0, 0, 1}})
                expectNear(point * places[i], point * before[i] * way, 0.01f * length(way.linear.x));
        }
    }

    QorObject& room = addObject("Room");
    QorObject& box = addObject("Box", &addBox("Box"));
    std::vector<NodeWatch<SO>> instances;
    Dice dice{7};
};

TEST_F(MovedRoomTest, MovesAtRestAndInAllFrames)
{
    fillRoom(true);
    const std::function<void()> states[] = {
        [&] { universe.animation.setRecording(false); },
        [&] {
            universe.animation.setRecording(true);
            universe.animation.setCurrentFrame(13);
        },
        [&] {
            universe.animation.setRecording(false);
            universe.animation.showFrame(7.5);
        },
    };
    const Movement movements[] = {{.way = {1, 2, 3}}, {.factor = 0.1f}, {.factor = 20},
                                  quarterTurn(0),     quarterTurn(1),   quarterTurn(2)};
    for (const auto& enterState : states) {
        for (const Movement& movement : movements) {
            const std::vector<Places> before = allPlaces();
            enterState();
            const Places shown = placesNow();
            room.move(movement);
            expectMoved(placesNow(), shown, movement.matrix());
            const std::vector<Places> after = allPlaces();
            for (std::size_t i = 0; i < after.size(); ++i) {
                SCOPED_TRACE("moment " + std::to_string(i));
                expectMoved(after[i], before[i], movement.matrix());
            }
        }
    }
}

TEST_F(MovedRoomTest, TakesItsPointsAndItsLookAlong)
{
    const QorObject& twin = addObject("Twin", box.getShape());
    const Vect3 point{1, 2, 3}, other{4, 5, 6};
    ParentHookReference& hook = box.addParentHook(1, point, {0.5f, 1, 2}, false);
    hook.setParameter(5);
    HotSpot& spot = box.newHotSpot();
    spot.setPosition(point);
    HotSegment& segment = box.newHotSegment();
    segment.setStart(point);
    segment.setEnd(other);
    SO& instance = *room.createSO(&box);
    instance.setMaterial(&universe.materials.add("Wood"));
    instance.setMaterialPosition(point);
    instance.setMaterialOrientation({0.5f, 1, 2});
    const Mat4 frame = hook.frameMatrix(), textures = *instance.getMaterialInfo()->getMatrix();

    const Movement movement{2, quarterTurn(1).turn, {7, 8, 9}};
    const Mat4 way = movement.matrix();
    box.move(movement);
    expectNear(Vect3{1, 1, 1} * hook.frameMatrix().linear, Vect3{1, 1, 1} * frame.linear * movement.turn);
    expectNear(hook.getPosition(), point * way);
    EXPECT_EQ(hook.getParameter(), 10);
    expectNear(spot.getPosition(), point * way);
    expectNear(segment.getStart(), point * way);
    expectNear(segment.getEnd(), other * way);
    expectNear(other * *instance.getMaterialInfo()->getMatrix(), other * textures * way, 1e-4f);
    expectNear(box.getBox().center(), movement.way);
    expectNear(box.getBox().size(), {4, 4, 4});
    expectNear(twin.getBox().size(), {2, 2, 2});
}

TEST_F(MovedRoomTest, ItsLampsShineAsFarAsBefore)
{
    const auto addLamp = [&](const char* name) -> QorObject& {
        QorObject& lamp = addObject(name);
        lamp.setLightSource(&universe.lightSources.add(name));
        room.createSO(&lamp);
        return lamp;
    };
    QorObject& house = addObject("House");
    QorObject &lamp = addLamp("Lamp"), &sharedLamp = addLamp("Shared");
    house.createSO(&room);
    house.createSO(&sharedLamp);
    room.move({.factor = 3});
    EXPECT_EQ(lamp.getLightSource()->getAttenuation().range, 30);
    EXPECT_EQ(sharedLamp.getLightSource()->getAttenuation().range, 10);
    house.move({.factor = 2}); // which enlarges the room around its lamp
    EXPECT_EQ(lamp.getLightSource()->getAttenuation().range, 30);
}

TEST_F(MovedRoomTest, WhatHasHungKeepsItsWays)
{
    fillRoom(false);
    const std::vector<Places> before = allPlaces();
    instances[0]->releaseHookAssociations();
    instances[1]->setObject(nullptr);
    box.removePoint(*box.getParentHooks().getFirst());
    const std::vector<Places> after = allPlaces();
    for (std::size_t i = 0; i < after.size(); ++i)
        for (std::size_t hung = 4; hung < 8; ++hung)
            expectMoved({after[i][hung]}, {before[i][hung]}, {});
}

TEST_F(MovedRoomTest, WhatHasHungOnMovingThingsStaysNowAndAtRest)
{
    fillRoom(true);
    instances[0]->attachTo(*instances[1], *box.getParentHooks().getFirst(), *box.getChildHooks().getFirst());
    const Mat4 atRest = allPlaces().front()[4];
    universe.animation.setRecording(true);
    universe.animation.setCurrentFrame(13);
    const Mat4 shown = instances[4]->getMatrix();
    instances[0]->releaseHookAssociations();
    expectMoved({instances[4]->getMatrix()}, {shown}, {});
    const std::vector<Places> after = allPlaces();
    expectMoved({after.front()[4]}, {atRest}, {});
    expectMoved({after[1 + 13][4]}, {shown}, {});
}

// It would fly back there once it is moved in a frame before the last.
TEST_F(MovedRoomTest, WhatHasTurnedOnAHookGetsOneKeyForItsPlace)
{
    fillRoom(false);
    SO& parent = *instances[0].get();
    SO& turning = *instances[4].get();
    turning.animatedPosition().removeTrack();
    turning.setAnchor({});
    box.getChildHooks().getFirst()->setPosition({});
    universe.animation.setRecording(true);
    universe.animation.setCurrentFrame(20);
    parent.setPosition({1, 2, 3}, &universe.animation);
    turning.setOrientation({1, 0, 0}, &universe.animation);
    turning.detachFromParent();
    ASSERT_TRUE(turning.animatedPosition().getTrack());
    EXPECT_EQ(turning.animatedPosition().getTrack()->keys.size(), 1u);
}

} // namespace
} // namespace qorin
