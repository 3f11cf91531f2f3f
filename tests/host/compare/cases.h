// What is sent to both versions of a player.
#pragma once

#include "tests/host/crossing/story.h"

namespace compare {

crossing::Story toStory(const QStringList& lines);

// Those that are there in any case: the statements that the tests of hosts send, and the examples of the
// guide.
std::vector<crossing::Story> writtenStories();

// Others without end: of a planner, of somebody who makes scenes that lead to each other, and of all that a
// host may do.
crossing::Story tellStory(std::uint32_t seed);

} // namespace compare
