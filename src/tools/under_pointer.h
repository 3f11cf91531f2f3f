// What lies under the pointer. Points are in the pane.
//
//     if (const auto pick = pickUnder(view, point))
//         goTo(toScene(view.getVisuParams(), *pick));
#pragma once

#include "platform/input_devices.h"
#include "render/pick.h"

namespace qorin {

class IQorinView;

PixelPoint toScreen(const IQorinView& view, PixelPoint point);
PixelPoint toPane(const IQorinView& view, PixelPoint pointOnScreen);
float distance(PixelPoint a, PixelPoint b);

// Of the picture that the pane shows.
PicturePoint pixelAt(const IQorinView& view, PixelPoint point);

// In pixels from the middle of the picture, to the right and up.
Vect2 toViewPoint(const IQorinView& view, PixelPoint point);

std::optional<Pick> pickUnder(IQorinView& view, PixelPoint point, const PickFilter& filter = {});

// Where in the scene the surface is that was picked.
Vect3 toScene(const VisuParamsAttributes& camera, const Pick& pick);

// What becomes of instances that are selected already.
enum class Selecting {
    One,     // they no longer are
    Several, // the Control key adds to them, and takes away
    Group    // one of them brings the others along; the key only adds
};

// Makes the instance there the current one, and its material that of the scene. Null when there is none, or
// when the user must not select it; then nothing changes.
SO* selectUnder(IQorinView& view, PixelPoint point, Selecting how = Selecting::One);

} // namespace qorin
