#include "render/backdrop.h"

#include "pictures/pixel_copies.h"
#include "scene/camera.h"
#include "scene/qor_picture.h"
#include "scene/rotation.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr int FaceCount = static_cast<int>(CubeFaces.size());

DrawnPicture onlyLevel(const ConstPixelView& pixels)
{
    DrawnPicture picture;
    picture.levelCount = 1;
    picture.levels[0] = {pixels.bytes, pixels.width, pixels.height, pixels.stride};
    return picture;
}

void copyTo(float (&to)[3], const Vect3& from) { std::copy_n(&from.x, 3, to); }

// Interpolated pictures go from the middle of their first texel to that of the last one. The half texels at
// both ends belong to them as well: so a picture that is as large as the view comes out pixel by pixel.
Vect3 withEdges(const Vect3& place, const Vect3& forwards, int texels)
{
    const auto count = static_cast<float>(texels);
    return texels > 1 ? (place * count - forwards * 0.5f) / (count - 1) : place;
}

void setFace(Backdrop::Face& face, const ConstPixelView& pixels, bool isInterpolated, const Vect3& right,
             const Vect3& up, const Vect3& forwards)
{
    face.picture = onlyLevel(pixels);
    copyTo(face.right, isInterpolated ? withEdges(right, forwards, pixels.width) : right);
    copyTo(face.up, isInterpolated ? withEdges(up, forwards, pixels.height) : up);
    copyTo(face.forwards, forwards);
}

} // namespace

Backdrop makeFlatBackdrop(const QorPicture& picture, bool isInterpolated, float width, float height)
{
    Backdrop backdrop;
    const TruePicture* const full = picture.getPicture();
    if (!full)
        return backdrop;
    // A little larger than it is seen, so that it stays sharp.
    const float scale =
        (width / static_cast<float>(full->width()) + height / static_cast<float>(full->height())) / 2;
    const MipLevel level = picture.getMipLevel(1.5f * scale);
    backdrop.faceCount = 1;
    backdrop.isInterpolated = isInterpolated;
    setFace(backdrop.faces[0], (level.picture ? *level.picture : *full).pixels(), isInterpolated,
            {1 / width, 0, 0.5f}, {0, 1 / height, 0.5f}, {0, 0, 1});
    return backdrop;
}

Backdrop makeCubeBackdrop(const TruePicture& faces, bool isInterpolated, const VisuParamsAttributes& camera,
                          float width)
{
    Backdrop backdrop;
    const int size = faces.width() / FaceCount;
    if (size == 0)
        return backdrop;
    backdrop.faceCount = FaceCount;
    backdrop.isInterpolated = isInterpolated;
    const Mat3 toCamera = cameraEulerToMatrix(camera.getOrientation());
    const float focalLength = camera.scaledFocalLength(width);
    for (int i = 0; i < FaceCount; ++i) {
        const auto seen = [&](const Vect3& direction) {
            const Vect3 inCamera = direction * toCamera;
            return Vect3{inCamera.x / focalLength, inCamera.y / focalLength, inCamera.z};
        };
        const CubeFace& cubeFace = CubeFaces[static_cast<std::size_t>(i)];
        const Vect3 forwards = seen(cubeFace.forwards);
        setFace(backdrop.faces[i], part(faces.pixels(), {i * size, 0, size, faces.height()}), isInterpolated,
                (seen(cubeFace.right) + forwards) / 2, (seen(cubeFace.up) + forwards) / 2, forwards);
    }
    return backdrop;
}

} // namespace qorin
