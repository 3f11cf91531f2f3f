#include "render/backdrop.h"

#include "pictures/pixel_copies.h"
#include "pictures/qor_picture.h"
#include "scene/camera.h"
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
    Backdrop::Face& face = backdrop.faces[0];
    face.picture = onlyLevel((level.picture ? *level.picture : *full).pixels());
    copyTo(face.right, {1 / width, 0, 0.5f});
    copyTo(face.up, {0, 1 / height, 0.5f});
    copyTo(face.forwards, {0, 0, 1});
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
        Backdrop::Face& face = backdrop.faces[i];
        face.picture = onlyLevel(part(faces.pixels(), {i * size, 0, size, faces.height()}));
        copyTo(face.right, (seen(cubeFace.right) + forwards) / 2);
        copyTo(face.up, (seen(cubeFace.up) + forwards) / 2);
        copyTo(face.forwards, forwards);
    }
    return backdrop;
}

} // namespace qorin
