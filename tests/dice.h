// Numbers at random, the same in each run.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <random>

namespace qorin {

// What somebody who runs a test has put into the environment: a seed, or how long it is to go on.
inline std::uint32_t numberFromOutside(const char* variable, std::uint32_t otherwise)
{
    const char* const text = std::getenv(variable);
    return text ? static_cast<std::uint32_t>(std::strtoul(text, nullptr, 10)) : otherwise;
}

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
