#include "scene/waveform.h"

#include "core/angles.h"

namespace qorin {

namespace {

// How far a position lies in its period, from 0 to 1.
float partOfPeriod(float position)
{
    constexpr Range Fractional{-0x1p23f, 0x1p23f}; // floats beyond are whole numbers
    const float limited = Fractional.clamp(position);
    const float part = limited - static_cast<float>(static_cast<int>(limited));
    return part < 0 ? part + 1 : part;
}

float rising(float part) { return part; }
float falling(float part) { return 1 - part; }
float triangle(float part) { return 2 * (part <= 0.5f ? part : 1 - part); }
float square(float part) { return part > 0.75f ? 0 : part > 0.25f ? 1 : 0; }

// The square of half a sine is a whole cosine wave from 0 to 1. Up to a quarter turn, so many terms of the
// sine's power series are right to the sixth digit. A library's sine is slower, and differs between machines.
float sinus(float part)
{
    const float angle = Pi / 2 * triangle(part), s = angle * angle;
    const float sine =
        angle + angle * s *
                    (-1.0f / 6 +
                     s * (1.0f / 120 + s * (-1.0f / 5040 + s * (1.0f / 362880 + s * (-1.0f / 39916800)))));
    return sine * sine;
}

template <float height(float part)>
Lanes ofEach(const Lanes& positions)
{
    Lanes result;
    for (std::size_t lane = 0; lane < LaneCount; ++lane)
        result[lane] = height(partOfPeriod(positions[lane]));
    return result;
}

constexpr WaveformGenerator Waveforms[] = {
    {"Sinus", ofEach<sinus>},     {"Triangle", ofEach<triangle>}, {"Square", ofEach<square>},
    {"IncrRamp", ofEach<rising>}, {"DecrRamp", ofEach<falling>},
};

} // namespace

std::span<const WaveformGenerator> waveforms() { return Waveforms; }

} // namespace qorin
