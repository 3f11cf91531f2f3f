// Moves an instance along one or two axes of the scene, so that it follows the pointer in the picture. With
// Control, a copy of it stays behind.
#pragma once

#include "core/vect_math.h"
#include "tools/instance_tool.h"

#include <optional>

namespace qorin {

// Axes are 0 to 2; the same one twice allows no other.
std::unique_ptr<Activity> makeInstanceMove(int firstAxis, int secondAxis);

template <int firstAxis, int secondAxis = firstAxis>
std::unique_ptr<Activity> instanceMove()
{
    return makeInstanceMove(firstAxis, secondAxis);
}

// A drag that moves an instance along one or two directions, which are those of its position. Null when
// neither can be seen.
std::unique_ptr<InstanceDrag> dragAlong(IQorinView& view, PixelPoint press, SO& instance, const Vect3& first,
                                        const Vect3& second = {});

// Lets an instance that can move along one or two directions follow the pointer: the point that the user has
// pressed on stays under it, or as near as it can come.
class SeenMove {
public:
    // Directions of its position, which follows what it hangs on. Nothing when neither can be seen.
    static std::optional<SeenMove> along(IQorinView& view, PixelPoint press, const SO& instance,
                                         const Vect3& first, const Vect3& second = {});
    // Directions of the scene, in which it moves once it hangs on nothing. Nothing when neither can be seen.
    static std::optional<SeenMove> inScene(IQorinView& view, PixelPoint press, const SO& instance,
                                           const Vect3& first, const Vect3& second);

    // From its place at the press, for the pointer's way since then. Near the horizon, where a pixel is worth
    // any distance, that is the step before.
    Vect3 stepFor(Vect2 way);

private:
    // A direction, and how a step that way looks in the picture.
    struct Direction {
        Vect3 step;
        Vect2 seen;
        float growth = 0; // of the distance from the eye
    };

    SeenMove(const Direction& first, const Direction& second) : first_(first), second_(second) {}
    static std::optional<SeenMove> make(const Direction& first, const Direction& second);

    float growthFor(Vect2 way) const;
    bool beginsAtHorizon() const;

    Direction first_, second_;
    Vect3 last_;
};

// How far to go along two axes to get somewhere in the picture. `first` and `second` are the ways in the
// picture of a step along each. Of two that lie in one line there, the one with the longer steps does it all.
Vect2 solveSteps(Vect2 first, Vect2 second, Vect2 way);

} // namespace qorin
