// Stories about a host, its user and a player, told at random: the same seed always tells the same one. They
// are lines that a stage can play (stage.h says how).
#pragma once

#include "tests/dice.h"
#include "tests/host/crossing/guide.h"

#include <functional>
#include <vector>

namespace crossing {

// Lines with the same number only make sense together, such as one that switches the display off and another
// that switches it on again.
struct Line {
    QString text;
    int deed;
};
using Story = std::vector<Line>;

// What stories are made of. A word in braces stands for one of its meanings, or of the guide's.
struct Vocabulary {
    // What a player can be in, and how that ends.
    struct State {
        QString enter, leave;
    };
    std::vector<State> states;
    QStringList actions; // what the host and the user do: a line or several
    Words words;
    QStringList beginning = {}; // of each story
    int scenes = 6;
};

Story tellStory(const Vocabulary& vocabulary, std::uint32_t seed);

// All that a host and its user may do with a player: the tables in story.cpp.
const Vocabulary& allThatMayHappen();

// The shortest part of the story that is still like that, as far as there is time to find it.
Story shorten(Story story, const std::function<bool(const Story& part)>& isLikeThat);

} // namespace crossing
