// Finds out what lies under a pixel: the surface that a frame shows there, and the instance that whoever
// points at it means.
//
//     const auto pick = pickAt({.object = scene, .camera = &camera, .size = pane, .pixel = place});
//     if (pick && pick->instance)
//         select(*pick->instance);
//
// The scene need not have been prepared for a frame. Glass counts as solid: what lies behind it is not meant.
#pragma once

#include "core/vect_math.h"
#include "pictures/picture_geometry.h"
#include "render/shading.h"
#include "scene/event_scripts.h"

#include <optional>
#include <vector>

namespace qorin {

class QorObject;
class SO;
class VisuParamsAttributes;

// Which instances can be meant. Those that stand in the object that is shown always can; of those inside
// them, only what has something that is asked for here.
struct PickFilter {
    bool catchMaterial = false;
    bool ownMaterial = false; // the same, but not what belongs to a model inside the scene
    bool tooltips = false;
    std::vector<SceneEvent> scripts = {}; // any of these

    // Passes through all objects that are not marked as pickable, and finds those that are also when they are
    // hidden. Otherwise the mark means nothing, and helpers of the program are passed through.
    bool pickableOnly = false;

    // Passes through this one and all that hangs on it.
    const SO* ignored = nullptr;
};

struct PickRequest {
    const QorObject* object = nullptr; // that is shown
    const VisuParamsAttributes* camera = nullptr;
    PictureSize size;   // of the picture
    PicturePoint pixel; // in it; the lowest row is row 0
    PickFilter filter = {};
    bool showsLights = false;

    // Of the view, where somebody sees this in one: nothing is found behind its back plane.
    std::optional<Shading> shading = {};
};

struct Pick {
    SO* instance;            // the innermost one that can be meant; null when there is none
    const QorObject* object; // whose mesh is seen

    // In the camera's space: x to the right, y up, z away from the eye.
    Vect3 point, normal; // the latter towards the eye, of length 1
    Mat4 toCamera;       // from the object that the instance shows
};

// Nothing when nothing is seen there, or when the pixel lies beside the picture.
std::optional<Pick> pickAt(const PickRequest& request);

} // namespace qorin
