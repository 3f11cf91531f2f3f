#include "render/render_options.h"

#include "render/filters.h"

namespace qorin {

void RenderOptions::setGamma(float gamma)
{
    if (set(gamma_, Range{0.1f, 10}.clamp(gamma)))
        toneTable_.setGamma(gamma_);
}

void RenderOptions::setBrightness(float brightness)
{
    if (set(brightness_, Range{0, 2}.clamp(brightness)))
        toneTable_.setScale(brightness_);
}

float RenderOptions::getRefinementThreshold() const
{
    return (std::pow(20.0f, 1 - antialiasingSensitivity_) - 1) / 19;
}

void RenderOptions::setAntialiasingFilter(int filter)
{
    if (set(antialiasingFilter_, filter))
        rebuildFilterKernel();
}

void RenderOptions::setAntialiasingFilterRadius(float radius)
{
    if (set(antialiasingFilterRadius_, Range{1.5f, 5}.clamp(radius)))
        rebuildFilterKernel();
}

void RenderOptions::rebuildFilterKernel()
{
    const float radius = antialiasingFilterRadius_;
    switch (antialiasingFilter_) {
    case Box:
        filterKernel_ = FilterKernel();
        break;
    case Gaussian:
        filterKernel_ = FilterKernel(GaussianFilter(radius));
        break;
    case Lanczos2:
        filterKernel_ = FilterKernel(LanczosFilter(radius, 2));
        break;
    case Lanczos3:
        filterKernel_ = FilterKernel(LanczosFilter(radius, 3));
        break;
    case RaisedCosine:
        filterKernel_ = FilterKernel(RaisedCosineFilter(radius));
        break;
    default:
        break;
    }
}

} // namespace qorin
