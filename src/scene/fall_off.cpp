#include "scene/fall_off.h"

#include "core/angles.h"

namespace qorin {

namespace {

float gaussian(float x)
{
    const float scaled = 2.628f * x; // falls to a thousandth at the edge
    return std::exp(-scaled * scaled);
}

constexpr FallOffFunction Functions[] = {
    {"Flat", [](float) { return 1.0f; }},
    {"Triangle", [](float x) { return 1 - x; }},
    {"Cosine", [](float x) { return (std::cos(Pi * x) + 1) / 2; }},
    {"Gaussian", gaussian},
};

} // namespace

std::span<const FallOffFunction> fallOffFunctions() { return Functions; }

} // namespace qorin
