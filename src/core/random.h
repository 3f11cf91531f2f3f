// The two sequences of random numbers that pictures depend on. They are the same in every run and on every
// machine, so that a scene always shows the same noise; neither is a source of surprise.
#pragma once

#include <cstdint>
#include <random>
#include <vector>

namespace qorin {

// For sample positions and jitter. Every user starts one of their own, at the same place.
class RandomSequence {
public:
    float nextUnit() { return static_cast<float>(engine_()) / 2147483648.0f; } // 0 to 1
    float nextCentered() { return nextUnit() - 0.5f; }                         // -0.5 to 0.5

private:
    std::minstd_rand0 engine_{1};
};

// The first `count` centred numbers of the sequence.
inline std::vector<float> randomTable(std::size_t count)
{
    RandomSequence sequence;
    std::vector<float> table(count);
    for (float& value : table)
        value = sequence.nextCentered();
    return table;
}

// For the noise of solid textures: whole numbers of 15 bits, from a seed.
class NoiseSequence {
public:
    explicit NoiseSequence(std::uint32_t seed) : engine_(seed) {}

    int next() { return static_cast<int>(engine_() >> 16 & 0x7FFF); }
    float randomUnit() { return static_cast<float>(next()) / 32767; }                // 0 to 1
    float randomSigned() { return (static_cast<float>(next()) - 16383.5f) / 32767; } // -0.5 to 0.5

private:
    std::linear_congruential_engine<std::uint32_t, 214013, 2531011, 0> engine_; // modulo 2^32
};

} // namespace qorin
