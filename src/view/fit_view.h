// Moves a camera, without turning it, until an object fills its picture.
//
//     fitView(camera, object, pane.getSize(), {});                  // leaves a small margin
//     fitView(camera, object, pane.getSize(), {.isExact = true});   // up to the border of the picture
//
// The scene need not have been prepared for a frame.
#pragma once

#include "pictures/picture_geometry.h"

namespace qorin {

class QorObject;
class VisuParamsAttributes;

struct FitOptions {
    bool withLights = false; // the objects that stand for lights are to be seen, too
    bool isExact = false;    // else one percent of the picture stays free
};

// A camera without perspective gets a new scale. An object that shows nothing changes nothing.
void fitView(VisuParamsAttributes& camera, const QorObject& object, PictureSize size,
             const FitOptions& options);

} // namespace qorin
