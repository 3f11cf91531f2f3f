// Pictures that stand behind everything: one that fills the view, or six on the inside of an endless cube
// around the eye.
//
// The six lie side by side in one picture, as image files hold them. It may come from anywhere: the
// background of a scene, or renderPanorama.
#pragma once

#include "core/vect_math.h"
#include "scene/drawn_look.h"

#include <array>

namespace qorin {

class QorPicture;
class TruePicture;
class VisuParamsAttributes;

// Which way a face of the cube looks, and where its right and its upper side are.
struct CubeFace {
    Vect3 right, up, forwards;
};
inline constexpr std::array<CubeFace, 6> CubeFaces{{{{-1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
                                                    {{0, 0, -1}, {0, 1, 0}, {-1, 0, 0}},
                                                    {{1, 0, 0}, {0, 1, 0}, {0, 0, -1}},
                                                    {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}},
                                                    {{-1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
                                                    {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}}};

struct Backdrop {
    // A place (x, y) of the view lies on the face for which `forwards` is largest. Each of these is a sum of
    // x, y and 1; the place in the picture goes from 0 to 1 and is that of the other two divided by it.
    struct Face {
        DrawnPicture picture; // of one level
        float right[3], up[3], forwards[3];
    };

    int faceCount = 0; // none where the background has one colour
    bool isInterpolated = true;
    Face faces[CubeFaces.size()];
};

// For a picture of this size.
Backdrop makeFlatBackdrop(const QorPicture& picture, bool isInterpolated, float width, float height);
Backdrop makeCubeBackdrop(const TruePicture& faces, bool isInterpolated, const VisuParamsAttributes& camera,
                          float width);

} // namespace qorin
