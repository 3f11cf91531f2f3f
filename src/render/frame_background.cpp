#include "render/frame_background.h"

#include "render/render_frame.h"
#include "scene/background.h"
#include "scene/camera.h"
#include "scene/lighting.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"

#include <algorithm>

namespace qorin {

namespace {

const QorBackgroundSettings& settingsOf(const FrameRequest& request)
{
    return request.object->getUniverse()->background;
}

bool hasPanorama(const FrameRequest& request)
{
    return settingsOf(request).getStyle() == QorBackgroundSettings::CubeMap && request.showsPanoramas;
}

std::optional<float> findPlane(const FrameRequest& request)
{
    return request.showsPictures ? findBackPlane(settingsOf(request), request.shading) : std::nullopt;
}

} // namespace

void FrameBackground::prepare(const FrameRequest& request, FrameData& frame, std::vector<PlacedRoot>& roots)
{
    const RealLighting& lighting = request.object->getUniverse()->realLighting;
    const bool hasFog = entryOf(request.shading).hasSceneLights && lighting.hasFog();
    Vect3 color = request.background;
    if (hasFog)
        color = lighting.getFogColor() ? lighting.getFogColor()->getRGB() : Vect3{1, 1, 1};
    std::copy_n(&color.x, 3, frame.background);

    if (request.panorama)
        roots.clear();
    else if (const std::optional<float> depth = findPlane(request))
        addPlane(request, frame.view, *depth, roots);
    backdrop_ = findBackdrop(request, frame.view, hasFog);
    frame.backdrop = backdrop_.faceCount > 0 ? &backdrop_ : nullptr;
}

void FrameBackground::release()
{
    if (plane_)
        plane_->release();
}

// Fog hides what is endlessly far away.
Backdrop FrameBackground::findBackdrop(const FrameRequest& request, const FrameView& view, bool hasFog) const
{
    const QorBackgroundSettings& settings = settingsOf(request);
    const QorPicture* const picture = settings.getPicture();
    const auto width = static_cast<float>(view.width), height = static_cast<float>(view.height);
    if (request.panorama)
        return makeCubeBackdrop(*request.panorama, true, *request.camera, width);
    if (!entryOf(request.shading).hasBackground || hasFog || !picture)
        return {};
    if (settings.getStyle() != QorBackgroundSettings::PlainColor)
        picture->appear();
    if (!picture->getPicture())
        return {};
    if (hasPanorama(request))
        return makeCubeBackdrop(*picture->getPicture(), true, *request.camera, width);
    if (settings.getStyle() == QorBackgroundSettings::Picture && request.showsPictures && !findPlane(request))
        return makeFlatBackdrop(*picture, settings.hasPictureInterpolation(), width, height);
    return {};
}

void FrameBackground::addPlane(const FrameRequest& request, const FrameView& view, float depth,
                               std::vector<PlacedRoot>& roots)
{
    const QorBackgroundSettings& settings = settingsOf(request);
    if (!plane_)
        plane_ = std::make_unique<BackPlane>();
    plane_->prepare(settings, request.background,
                    entryOf(request.shading).hasSceneLights ? settings.getBackPlaneLuminosity() : 1);
    roots.push_back(plane_->place(view, depth * (view.isParallel ? request.camera->getScale() : 1)));
}

} // namespace qorin
