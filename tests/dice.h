// Numbers at random, the same in each run.
#pragma once

#include <cstdint>
#include <random>

namespace qorin {

class Dice {
public:
    explicit Dice(std::uint32_t seed = std::mt19937::default_seed) : engine_(seed) {}

    float between(float low, float high)
    {
        return low + (high - low) * (static_cast<float>(engine_()) / 4294967296.f);
    }
    std::uint32_t below(std::uint32_t end) { return static_cast<std::uint32_t>(engine_()) % end; }

private:
    std::mt19937 engine_;
};

} // namespace qorin
