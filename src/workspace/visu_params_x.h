// What a view shows of its universe, from where, and what in it is current: what a statement, a tool or a key
// means when it names nothing.
//
// All of it is only watched: what has gone is shown and current no more.
#pragma once

#include "render/shading.h"
#include "scene/camera.h"
#include "scene/qor_object.h"

namespace qorin {

class VisuParamsX : public VisuParamsAttributes {
public:
    QorObject* getObject() const { return object_; }
    // The first hook and hot item of each kind become current, and no instance.
    void setObject(QorObject* object);

    // The same scene at another time takes the place of this one. The object stays, where it is there too,
    // and with it the places of the hooks and hot items that are current.
    void goOnIn(QorUniverse& universe);

    // One of the object's instances, or none.
    SO* getCurrentSO() const { return currentSO_; }
    enum Selection { KeepSelection, ClearSelection };
    void setCurrentSO(SO* instance, Selection selection = KeepSelection);

    // The current instance and all that are selected, in the order of the scene. With Control held, the user
    // selects some of which none is current.
    std::vector<SO*> getChosenSOs() const;

    Shading getShading() const { return shading_; }
    void setShading(Shading shading) { shading_ = shading; }

    // Of the object.
    NodeWatch<ParentHookReference> currentParentHook;
    NodeWatch<ChildHookReference> currentChildHook;
    NodeWatch<HotSpot> currentHotSpot;
    NodeWatch<HotSegment> currentHotSegment;

private:
    NodeWatch<QorObject> object_;
    NodeWatch<SO> currentSO_;
    Shading shading_ = Shading::Textured;
};

} // namespace qorin
