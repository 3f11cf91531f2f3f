// From the linear light that the renderer computes to the bytes of a picture.
#pragma once

#include <array>
#include <cstdint>

namespace qorin {

class GammaTable {
public:
    GammaTable() { rebuild(); }

    void setGamma(float gamma);
    void setScale(float scale); // the brightness: a factor on the light
    void setGain(float gain);   // a factor on the coded value, at least a millionth

    // Light to the value of a picture, at most 1, and back.
    float forward(float light) const;
    float inverse(float value) const;

    // Entry i is the byte for the light i / 4095.
    const std::array<std::uint8_t, 4096>& bytes() const { return bytes_; }

private:
    void change(float& parameter, float value);
    void rebuild();

    float gamma_ = 1, scale_ = 1, gain_ = 1;
    std::array<std::uint8_t, 4096> bytes_{};
};

// For each byte of a finished picture, the byte it would have had with `factor` times the light.
std::array<std::uint8_t, 256> buildExposureTable(float factor, const GammaTable& tones);

} // namespace qorin
