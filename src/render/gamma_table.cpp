#include "render/gamma_table.h"

#include "core/color24.h"

#include <algorithm>
#include <cmath>

namespace qorin {

void GammaTable::setGamma(float gamma) { change(gamma_, gamma); }
void GammaTable::setScale(float scale) { change(scale_, scale); }
void GammaTable::setGain(float gain) { change(gain_, std::max(gain, 1e-6f)); }

float GammaTable::forward(float light) const
{
    return std::min(1.0f, gain_ * std::pow(light * scale_, 1 / gamma_));
}

float GammaTable::inverse(float value) const
{
    // Without brightness everything is black, and no value tells the light it came from.
    return scale_ > 0 ? std::pow(value / gain_, gamma_) / scale_ : 0;
}

void GammaTable::change(float& parameter, float value)
{
    if (parameter == value)
        return;
    parameter = value;
    rebuild();
}

void GammaTable::rebuild()
{
    for (std::size_t i = 0; i < bytes_.size(); ++i)
        bytes_[i] = unitToByte(forward(static_cast<float>(i) / 4095));
}

std::array<std::uint8_t, 256> buildExposureTable(float factor, const GammaTable& tones)
{
    std::array<std::uint8_t, 256> table{};
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = unitToByte(tones.forward(factor * tones.inverse(byteToUnit[i])));
    return table;
}

} // namespace qorin
