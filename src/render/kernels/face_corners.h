// The corners of a face as the camera sees them, and how large a picture on the face is seen.
//
// Whoever colours faces takes the form of a picture from here, so that all ways of drawing show the same one:
//
//     const float scale = findTextureScale(frame, run, findCorners(frame.view, run), look.texture);
//     const F8 levels = blendLevels(look.texture.picture, all(scale));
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

// A little more than a texel for each pixel: the next smaller form shows much less.
QORIN_INLINE float sharpnessOf(const FrameData& frame) { return 1.27f * frame.options.mipmapsScaling; }

// The size on the screen of a texel at a point of a face with this normal. The column and the row of the
// texel change by so much along their vectors. T is float or F8.
template <class T, class Normal, class Change>
QORIN_INLINE T findTexelSize(const FrameView& view, const Normal& normal, const Change& columns,
                             const Change& rows, const Vector<T>& point)
{
    const T pixel = view.isParallel ? T{} + 1.0f : point.z * (1 / view.focalLength);
    const Vector<T> sight = view.isParallel ? Vector<T>{T{}, T{}, T{} + 1.0f} : point;
    // One pixel further the eye meets the face a little further on. So many texels lie between, times the
    // slope.
    const T slope = dot(sight, normal), column = dot(sight, columns), row = dot(sight, rows);
    const T columnsRight = columns.x * slope - column * normal.x,
            columnsUp = columns.y * slope - column * normal.y, rowsRight = rows.x * slope - row * normal.x,
            rowsUp = rows.y * slope - row * normal.y;
    // They are most in some direction between the two.
    const T right = columnsRight * columnsRight + rowsRight * rowsRight,
            up = columnsUp * columnsUp + rowsUp * rowsUp,
            both = columnsRight * columnsUp + rowsRight * rowsUp;
    const T most = (right + up + sqrt((right - up) * (right - up) + 4.0f * both * both)) * 0.5f;
    const T square = slope * slope / (most * pixel * pixel);
    return sqrt(min(square, T{} + 1e18f));
}

// The size on the screen of a texel of the full picture, in pixels and along the direction in which they are
// seen the smallest. By the other direction, a bar code on a slanted front would turn to moire.
class TextureScale {
public:
    TextureScale(const FrameData& frame, const FaceRun& run, const FaceCorners& corners,
                 const DrawnTexture& texture);

    template <class T>
    T at(const Vector<T>& point) const
    {
        return sharpness_ * findTexelSize(view_, normal_, columns_, rows_, point);
    }

private:
    const FrameView& view_;
    float sharpness_;
    Vector<float> normal_, columns_, rows_; // how the texel changes along the face
};

// The scale in the middle of a face, which holds for all of it. A deep one, like the floor under the eye,
// shows smaller forms of the picture the farther away it is: its samples have scales of their own, and these
// count so much, from 0 to 1.
float findTextureScale(const FrameData& frame, const FaceRun& run, const FaceCorners& corners,
                       const DrawnTexture& texture);
float findDepth(const FrameView& view, const FaceCorners& corners);

// Turns what is at a right angle to a plane of the mesh into the camera's space. It has the length of an area
// then, and looks towards the eye only on what is mirrored.
struct UprightAxes {
    float axes[3][3];
    float inverseVolume;

    UprightAxes() = default;
    UprightAxes(const FrameView& view, const PlacedShape& shape);
};

// The scale for the round part of a shape, so that a label is equally crisp on all sides of a can: that of
// the side which shows it largest. Where one part of the shape is much farther away than another, it counts
// less and less beside the scale that each face has of its own.
struct RoundScale {
    bool isThere = false; // not on shapes without a round part, nor under a projection
    float scale = 0, share = 0;

    F8 with(F8 own) const { return own * (1 - share) + scale * share; }
};
RoundScale findRoundScale(const FrameData& frame, const PlacedShape& shape, const UprightAxes& upright,
                          const DrawnTexture& texture);

// Which of the picture's levels shows texels that are about as large as pixels. From one to the next it goes
// little by little, so that nothing jumps while the camera moves: 1.25 is three parts of level 1 and one of
// level 2.
F8 blendLevels(const DrawnPicture& picture, F8 scales);

} // namespace qorin::QORIN_LEVEL
