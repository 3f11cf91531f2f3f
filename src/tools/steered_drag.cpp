#include "tools/steered_drag.h"

#include "core/range.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"

#include <utility>

namespace qorin {

namespace {

constexpr int ShortestStep = 5; // milliseconds

} // namespace

SteeredDrag::SteeredDrag(IQorinView& view, PixelPoint press)
    : CameraDrag(view, press, TravelUnit::Pixels),
      view_(view),
      lastStep_(inputDevices().milliseconds())
{
}

void SteeredDrag::move(VisuParamsAttributes& camera, const VisuParamsAttributes& /*start*/, Vect2 way)
{
    view_.getApplication().requestTickWithin(ShortestStep);
    const double now = inputDevices().milliseconds(), elapsed = now - lastStep_;
    if (elapsed < ShortestStep)
        return;
    lastStep_ = now;
    step(camera, way - std::exchange(lastWay_, way), static_cast<float>(elapsed));
}

void push(float& stick, float way) { stick = Range{-1, 1}.clamp(stick + way); }

} // namespace qorin
