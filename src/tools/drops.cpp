#include "tools/drops.h"

#include "scene/background.h"
#include "scene/multiverse.h"
#include "scene/preparation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "tools/plano_drops.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/own_scene.h"
#include "workspace/player_settings.h"

#include <cmath>

namespace qorin {

namespace {

// Models that have come with the scene count as its own.
bool belongsTo(IQorinView& view, const Refresher& item)
{
    const QorUniverse &own = *view.getApplication().getUniverse(), &other = *item.getUniverse();
    return &other == &own || own.multiverse.indexOf(other) >= 0;
}

// Where the surface faces, around the z axis of its object and up.
Vect2 anglesOfSurface(const Pick& pick)
{
    constexpr float Noise = 1e-5f; // of the way through the picture
    Vect3 normal = normalised(pick.normal * inverse(pick.toCamera.linear));
    for (float* const part : {&normal.x, &normal.y, &normal.z})
        if (std::abs(*part) < Noise)
            *part = 0;
    const float level = std::hypot(normal.x, normal.y);
    return {std::atan2(normal.y, normal.x), std::atan2(normal.z, level)};
}

void layTextures(SO& instance, const MaterialValues& material, const Pick& pick,
                 const PlayerSettings& settings)
{
    instance.setMaterialGlobalReference(settings.assignMaterialGlobalReference);
    if (settings.assignMaterialGlobalReference)
        return;
    const Box3 box = instance.getObject()->getBox();
    if (!settings.assignMaterialAutoOrientation) {
        instance.setMaterialScale(box.largestExtent() * 0.5f / material.scale);
        return;
    }
    const Vect2 angles = anglesOfSurface(pick);
    instance.setMaterialScale(1 / instance.getSize());
    instance.setMaterialOrientation({angles.x, angles.y, material.storedAngle});
    instance.setMaterialPosition(box.size() * -material.storedLevel);
}

QorObject* findLamp(IQorinView& view, PixelPoint point)
{
    const std::optional<Pick> pick = pickUnder(view, point, {.catchMaterial = true});
    QorObject* const object = pick && pick->instance ? pick->instance->getObject() : nullptr;
    return object && object->getLightSource() ? object : nullptr;
}

// A lamp looks as it shines.
void colorLamp(QorObject& lamp, QorColor& color)
{
    lamp.getLightSource()->setColor(&color);
    SO* const bulb = lamp.getSOs().getFirst();
    if (!bulb)
        return;
    QorMaterial* const previous = bulb->getMaterial();
    bulb->setMaterial(&makeUnlitMaterial(*lamp.getUniverse(), &color));
    if (previous && previous->getUniverse() == lamp.getUniverse()) // another player's is not ours to delete
        previous->remove();
}

// What each thing does where it is dropped.
struct Drop {
    IQorinView& view;
    const PixelPoint point;
    const DropMode mode;

    bool isCheck() const { return mode == DropMode::Check; }
    QorBackgroundSettings& background() const { return view.getApplication().getUniverse()->background; }

    bool operator()(const ColorDAD& payload) const
    {
        QorColor& color = *payload.node;
        QorObject* const lamp = findLamp(view, point);
        if (lamp && !(isOwn(view.getApplication(), *lamp) && belongsTo(view, color)))
            return false;
        if (isCheck())
            return true;
        if (lamp)
            colorLamp(*lamp, color);
        else
            colorBackground(color);
        return true;
    }

    // Another player's colour is not shared, as a picture is, but gets its like here.
    void colorBackground(QorColor& color) const
    {
        if (!belongsTo(view, color))
            return background().showColor(color.getRGB());
        background().setColor(&color);
        background().setStyle(QorBackgroundSettings::PlainColor);
    }

    bool operator()(const DPictureDAD& payload) const
    {
        if (isCheck())
            return true;
        background().setPicture(payload.node);
        background().setStyle(QorBackgroundSettings::Picture);
        return true;
    }

    // No statement could name one of a model inside a scene. So the scene here gets its like, once.
    QorMaterial& materialToShow(QorMaterial& material) const
    {
        if (findOwner(*material.getUniverse()))
            return material;
        QorUniverse& own = *view.getApplication().getUniverse();
        UniNode* like = own.materials.findCounterpart(material);
        if (!like) {
            like = &material.copyInto(own, UniNode::KeptApart);
            like->setIdentity(material.getIdentity());
        }
        return static_cast<QorMaterial&>(*like);
    }

    bool operator()(const MaterialDAD& payload) const
    {
        const std::optional<Pick> pick = pickUnder(view, point, {.ownMaterial = true});
        const bool isTaken = pick && pick->instance && showsOwnScene(view);
        if (!isTaken || isCheck())
            return isTaken;
        pick->instance->setMaterial(&materialToShow(*payload.node));
        layTextures(*pick->instance, payload.node->values(), *pick, view.getApplication().getSettings());
        return true;
    }

    bool operator()(const MoveSODAD& payload) const
    {
        return showsOwnScene(view) && belongsTo(view, *payload.getObject()) &&
               dropObjectAt(view, payload, point, mode);
    }

    bool operator()(const PlanoItemDAD& payload) const
    {
        return showsOwnScene(view) && (payload.box || belongsTo(view, *payload.model)) &&
               dropPlanoItem(view, payload, point, mode);
    }

    bool operator()(const PlanoColorDAD& payload) const
    {
        return showsOwnScene(view) && dropPlanoColor(view, payload.color, point, mode);
    }
};

} // namespace

bool isGone(const DragAndDropAble& payload)
{
    return std::visit([](const auto& carried) { return carried.isGone(); }, payload);
}

bool drop(IQorinView& view, const DragAndDropAble& payload, PixelPoint point, DropMode mode)
{
    if (isGone(payload))
        return false;
    const bool isTaken = std::visit(Drop{view, point, mode}, payload);
    if (!isTaken && mode == DropMode::Drop)
        explainRefusal(view);
    return isTaken;
}

} // namespace qorin
