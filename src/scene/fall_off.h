// How the light of a spot grows weaker from the middle of its cone, at 0, to the edge, at 1.
#pragma once

#include "core/named_kinds.h"

namespace qorin {

struct FallOffFunction {
    std::string_view name;
    float (*value)(float);
};

std::span<const FallOffFunction> fallOffFunctions();

} // namespace qorin
