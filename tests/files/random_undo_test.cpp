#include "files/model_records.h"
#include "files/qor_uni_memento.h"
#include "scene/background.h"
#include "scene/lighting.h"
#include "scene/qor_animation.h"
#include "scene/qor_color_map.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_script.h"
#include "scene/qor_solid_texture.h"
#include "tests/dice.h"

#include <gtest/gtest.h>

#include <functional>

namespace qorin {
namespace {

// Somebody who changes a scene without any plan.
class Scribbler {
public:
    explicit Scribbler(std::uint32_t seed) : dice_(seed) {}

    QorUniverse universe;

    void change()
    {
        static const std::vector<void (Scribbler::*)()> ways{
            &Scribbler::addNodes,  &Scribbler::addObject, &Scribbler::addInstance, &Scribbler::addInstance,
            &Scribbler::remove,    &Scribbler::move,      &Scribbler::move,        &Scribbler::hangUp,
            &Scribbler::hangUp,    &Scribbler::wear,      &Scribbler::paint,       &Scribbler::addKey,
            &Scribbler::showOther, &Scribbler::light,     &Scribbler::changeMesh,  &Scribbler::changeHooks,
        };
        (this->*ways[dice_.below(static_cast<std::uint32_t>(ways.size()))])();
    }

    // What would be saved, without what is no part of the scene.
    std::vector<std::uint8_t> content()
    {
        ModelWriter writer(universe, nullptr, ModelForm::File);
        writeModel(writer);
        return writer.bytes().take();
    }

private:
    template <class T>
    T* any(const List<T, UniListBase>& list)
    {
        return list.isEmpty() ? nullptr
                              : list.nodeAt(1 + dice_.below(static_cast<std::uint32_t>(list.count())));
    }
    SO* anyInstance()
    {
        const QorObject* const holder = any(universe.objects);
        return holder && !holder->getSOs().isEmpty()
                   ? holder->getSOs().nodeAt(
                         1 + dice_.below(static_cast<std::uint32_t>(holder->getSOs().count())))
                   : nullptr;
    }
    float number() { return dice_.between(-100, 100); }
    Vect3 place() { return {number(), number(), number()}; }

    void addNodes()
    {
        universe.colors.add("Color").setRGB({dice_.between(0, 1), 0, 1});
        universe.scripts.add("Script").setCode("Player Name 'a'");
        QorMaterial& material = universe.materials.add("Material");
        material.setColor(QorMaterial::Diffuse, any(universe.colors));
        QorColorMap& map = universe.colorMaps.add("Map");
        map.addStrip(0, 0.5f, any(universe.colors), nullptr);
        material.setColorMap(&map);
        universe.solidTextures.add("Texture").addComponent().setFrequency(dice_.between(1, 2));
    }

    void addObject()
    {
        QorObject& object = universe.objects.add("Object");
        QorShape& shape = universe.shapes.add("Mesh");
        shape.addVertex(place());
        object.setShape(&shape);
        object.addParentHook(1, place(), {}, dice_.below(2) == 0);
        object.addChildHook(1, place(), {}, true, false);
    }

    void addInstance()
    {
        QorObject *const holder = any(universe.objects), *const shown = any(universe.objects);
        if (holder && shown)
            if (SO* const instance = holder->createSO(shown))
                instance->setPosition(place());
    }

    void remove()
    {
        if (SO* const instance = anyInstance(); instance && dice_.below(2) == 0)
            instance->releaseHookAssociations();
        else if (QorObject* const object = any(universe.objects); object && dice_.below(4) == 0)
            deleteObjectAlone(*object);
        else if (QorMaterial* const material = any(universe.materials))
            universe.materials.removeNode(*material);
        else if (QorColor* const color = any(universe.colors))
            universe.colors.removeNode(*color);
    }

    void move()
    {
        if (SO* const instance = anyInstance()) {
            instance->setPosition(place());
            instance->setOrientation({dice_.between(0, 3), 0, 1});
            instance->setFrozen(dice_.below(5) == 0);
            instance->setSelected(dice_.below(5) == 0);
            instance->setTooltip(dice_.below(5) == 0 ? "Here" : "");
        }
    }

    void hangUp()
    {
        SO* const instance = anyInstance();
        if (!instance || !instance->getObject())
            return;
        const List<SO>& others = instance->getHolder().getSOs();
        SO& parent = *others.nodeAt(1 + dice_.below(static_cast<std::uint32_t>(others.count())));
        ParentHookReference* const above =
            parent.getObject() ? parent.getObject()->findParentHook(1) : nullptr;
        ChildHookReference* const own = instance->getObject()->findChildHook(1);
        if (!above || !own || !instance->attachTo(parent, *above, *own))
            instance->detachFromParent();
    }

    void wear()
    {
        if (SO* const instance = anyInstance()) {
            instance->setMaterial(dice_.below(4) == 0 ? nullptr : any(universe.materials));
            instance->setMaterialScale(dice_.between(1, 2));
            instance->setScript(SceneEvent::Click, any(universe.scripts));
        }
    }

    void paint()
    {
        if (QorMaterial* const material = any(universe.materials)) {
            material->setColor(QorMaterial::Specular, any(universe.colors));
            material->setTransparency(dice_.between(0, 1));
            material->setSolidTexture(any(universe.solidTextures));
        }
    }

    void addKey()
    {
        universe.animation.setRecording(true);
        universe.animation.setCurrentFrame(static_cast<int>(dice_.below(100)));
        if (SO* const instance = anyInstance())
            instance->setPosition(place(), &universe.animation);
        if (dice_.below(4) == 0)
            universe.animation.deleteKeysAtCurrentFrame();
        universe.animation.setRecording(false); // which no undo changes, nor the frame
        universe.animation.setCurrentFrame(0);
    }

    void showOther()
    {
        if (SO* const instance = anyInstance())
            instance->setObject(any(universe.objects));
    }

    void light()
    {
        universe.workLighting.addLight().setIntensity(dice_.between(0, 1));
        universe.realLighting.setFogColor(any(universe.colors));
        universe.background.setColor(any(universe.colors));
        universe.setTooltip(dice_.below(2) == 0 ? "A shop" : "");
    }

    void changeMesh()
    {
        if (QorShape* const shape = any(universe.shapes))
            shape->translate(place());
    }

    void changeHooks()
    {
        QorObject* const object = any(universe.objects);
        if (!object)
            return;
        if (ParentHookReference* const hook = object->findParentHook(1); hook && dice_.below(2) == 0)
            object->removePoint(*hook);
        else
            object->addParentHook(1, place(), {}, false);
    }

    Dice dice_;
};

// All the way back, and sometimes on from there. Each scene on the way has to be the one that was there then,
// be it the same or one that is made anew.
TEST(RandomUndo, LeadsBackToEachSceneOnTheWay)
{
    for (std::uint32_t seed = 1; seed <= 60; ++seed) {
        SCOPED_TRACE(seed);
        Dice dice(seed);
        Scribbler user(seed);
        struct Step {
            std::unique_ptr<QorUniMemento> memento;
            std::vector<std::uint8_t> content;
        };
        std::vector<Step> steps;
        int made = 0;
        while (made < 150 || !steps.empty()) {
            if (made < 150 && dice.below(3) > 0) {
                steps.push_back({std::make_unique<QorUniMemento>(user.universe), user.content()});
                for (std::uint32_t i = dice.below(4); i <= 3; ++i)
                    user.change();
                ++made;
            } else if (!steps.empty()) {
                const Step before = std::move(steps.back());
                steps.pop_back();
                if (dice.below(8) == 0) {
                    const auto anew = before.memento->restore(user.universe);
                    ModelWriter writer(*anew, nullptr, ModelForm::File);
                    writeModel(writer);
                    ASSERT_EQ(writer.bytes().take() == before.content, true) << "made anew after " << made;
                }
                ASSERT_TRUE(before.memento->restoreIn(user.universe)) << made;
                ASSERT_FALSE(before.memento->isOutdated(user.universe)) << made;
                ASSERT_TRUE(user.content() == before.content) << made;
            }
        }
    }
}

} // namespace
} // namespace qorin
