#include "render/panorama.h"

#include "pictures/pixel_copies.h"
#include "pictures/true_picture.h"
#include "platform/picture_files.h"
#include "render/gamma_table.h"
#include "scene/camera.h"
#include "scene/rotation.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

// Milliseconds for all sides. The user is about to turn the camera, and can do so without a panorama.
constexpr double LongestWait = 5000;

} // namespace

std::unique_ptr<TruePicture> renderPanorama(Renderer& renderer, const FrameRequest& request, int size)
{
    VisuParamsAttributes camera;
    camera.setPosition(request.camera->getPosition());
    camera.setViewWidth(request.camera->getViewWidth());
    camera.setScaledFocalLength(static_cast<float>(size), static_cast<float>(size) / 2); // a right angle
    const GammaTable linear;
    FrameRequest faceRequest = request;
    faceRequest.camera = &camera;
    faceRequest.tones = &linear;
    faceRequest.showsPictures = faceRequest.showsPanoramas = false;
    faceRequest.panorama = nullptr;

    auto panorama =
        std::make_unique<TruePicture>(PictureSize{static_cast<int>(CubeFaces.size()) * size, size});
    Picture24 picture({size, size});
    const double end = inputDevices().milliseconds() + LongestWait;
    int left = 0;
    for (const CubeFace& face : CubeFaces) {
        camera.setOrientation(cameraMatrixToEuler(transposed({face.right, face.up, face.forwards})));
        faceRequest.stepTime = (end - inputDevices().milliseconds()) / 3;
        renderer.draw(faceRequest, picture);
        if (renderer.wasLate())
            return nullptr;
        copyPixels(picture.pixels(), part(panorama->pixels(), {left, 0, size, size}));
        left += size;
    }
    panorama->wrapBorder();
    return panorama;
}

bool savePanorama(const TruePicture& panorama, std::string_view path)
{
    return savePicture(panorama.pixels(), path, ImageFormat::Jpeg, 100);
}

int choosePanoramaSize(PictureSize view, float focalLength)
{
    const float share = std::clamp(0.9f * std::cos(focalLength / 454), 0.5f, 5.0f);
    return std::clamp(static_cast<int>(static_cast<float>(std::max(view.width, view.height)) * share + 0.5f),
                      100, 4000);
}

} // namespace qorin
