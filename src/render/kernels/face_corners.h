// The corners of a face as the camera sees them, and how large a picture on the face is seen.
//
// Whoever colours faces takes the form of a picture from here, so that all ways of drawing show the same one:
//
//     const float scale = findTextureScale(frame, run, findCorners(frame.view, run), look.texture);
//     const DrawnPicture::Level& level = look.texture.picture.levels[chooseLevel(look.texture.picture,
//     scale)];
#pragma once

#include "render/frame_data.h"
#include "render/kernels/vectors.h"

namespace qorin::QORIN_LEVEL {

struct FaceCorners {
    Vector<float> points[4]; // in the camera's space. A triangle has its last corner twice
    bool isTriangle;
};

FaceCorners findCorners(const FrameView& view, const FaceRun& run);

// How much each corner counts at a point of the face: what the corners have, weighed so, is what the point
// has.
class CornerWeights {
public:
    explicit CornerWeights(const FaceCorners& corners);

    void find(const Vector<F8>& point, F8 (&weights)[4]) const;

private:
    Vector<float> first_, third_;
    bool isTriangle_;
    // Of a triangle, how the weights of the second and the third corner grow. Of a quadrilateral, the way
    // from the first corner to the second and from the third to the fourth, and what is at a right angle to
    // it.
    Vector<float> along_[2], across_[2];
    // Where the other two sides would meet, or the way that they go together.
    Vector<float> meeting_;
    bool isParallel_;
};

// The size on the screen of a texel of the full picture, in pixels and along the direction in which they are
// seen the smallest. By the other direction, a bar code on a slanted front would turn to moire.
class TextureScale {
public:
    TextureScale(const FrameData& frame, const FaceRun& run, const FaceCorners& corners,
                 const DrawnTexture& texture);

    F8 at(const Vector<F8>& point) const;
    float at(const Vector<float>& point) const;

private:
    template <class T>
    T find(const Vector<T>& point) const;

    const FrameView& view_;
    float sharpness_; // a little more than a texel for each pixel: the next smaller form shows much less
    Vector<float> normal_, columns_, rows_; // how the texel changes along the face
};

// The same for all of a face. One that is deep, like the floor under the eye, has none: it shows smaller
// forms of the picture the farther away it is.
float findTextureScale(const FrameData& frame, const FaceRun& run, const FaceCorners& corners,
                       const DrawnTexture& texture);
bool isDeep(const FrameView& view, const FaceCorners& corners);

// Which of the picture's levels shows texels that are about as large as pixels.
int chooseLevel(const DrawnPicture& picture, float scale);

} // namespace qorin::QORIN_LEVEL
