#include "view/frames.h"

#include "platform/pane.h"
#include "view/progress_bar.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

// Milliseconds without a change after which a scene is at rest.
constexpr double RestAfter = 100;

double now() { return inputDevices().milliseconds(); }

} // namespace

std::optional<int> Frames::update(Pane& pane, const RenderContext& context)
{
    const Subject subject{context.getState(), context.camera, pane.getPlace().size, downloadProgress_};
    const bool isChanged = shown_ != subject;
    const bool isAtRest = !isChanged && lastChange_ + RestAfter <= now();
    const bool isRefined =
        hasHighQuality_ || antialiasing_ == AntialiasingMode::On ||
        (antialiasing_ == AntialiasingMode::Auto && isAtRest && (isRefined_ || !areTilesMissing_));
    // A panorama is for what moves. One that has just been made changes nothing.
    const bool showsPanorama = context.panorama && !isAtRest && (isChanged || showsPanorama_);
    const bool goesOn = !isChanged && isRefined == isRefined_ && showsPanorama == showsPanorama_;
    if (!goesOn || areTilesMissing_) {
        // Before it is drawn: one that fails would only fail again.
        shown_ = subject;
        isRefined_ = isRefined;
        showsPanorama_ = showsPanorama;
        areTilesMissing_ = false;
        draw(pane, context, goesOn);
        if (isChanged)
            lastChange_ = now();
    }
    if (areTilesMissing_)
        return 1; // the user comes first
    if (!showsPanorama_ && (antialiasing_ != AntialiasingMode::Auto || isRefined_)) {
        if (isAtRest)
            releaseMemory();
        return std::nullopt;
    }
    return static_cast<int>(std::ceil(std::max(0.0, lastChange_ + RestAfter - now())));
}

void Frames::draw(Pane& pane, const RenderContext& context, bool goesOn)
{
    const double start = now();
    const PictureSize size = pane.getPlace().size;
    if (!picture_ || picture_->getSize() != size)
        picture_ = createPicture(size);
    if (!picture_)
        return;
    RenderContext shown = context;
    if (!showsPanorama_)
        shown.panorama = nullptr;
    areTilesMissing_ = painter_.drawInTime(shown, isRefined_, goesOn, *picture_);
    delays_.add(static_cast<float>(now() - start));
    ++count_;
    show(pane);
}

void Frames::showProgress(Pane& pane, Color24 background)
{
    const PictureSize size = pane.getPlace().size;
    if (!picture_ || picture_->getSize() != size) {
        picture_ = createPicture(size);
        if (!picture_)
            return;
        picture_->fillRect({0, 0, size.width, size.height}, background);
    }
    shown_.reset(); // the next frame comes in any case, and without the bar
    show(pane);
}

// The frame itself stays without a bar, or the next one would lie over it.
void Frames::show(Pane& pane) const
{
    if (downloadProgress_ < 0)
        return pane.showPicture(picture_);
    const auto withBar = std::make_shared<Picture24>(*picture_);
    drawProgressBar(*withBar, downloadProgress_);
    pane.showPicture(withBar);
}

} // namespace qorin
