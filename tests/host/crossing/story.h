// Stories about a host, its user and a player, told at random: the same seed always tells the same one. They
// are lines that a stage can play (stage.h says how), made from the two tables in story.cpp.
#pragma once

#include "tests/dice.h"

#include <QString>

#include <vector>

namespace crossing {

// Lines with the same number only make sense together, such as one that switches the display off and another
// that switches it on again.
struct Line {
    QString text;
    int deed;
};
using Story = std::vector<Line>;

Story tellStory(std::uint32_t seed);

} // namespace crossing
