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
// pressed on stays under it, or as near as it can come; grip.h tells where another one does. So it does when
// the host moves the camera meanwhile, as for somebody who turns the wheel to zoom. Where the window gets
// another size, nothing moves.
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
    // A step of its position, and where that seems to lead in the scene.
    struct Direction {
        Vect3 step, inScene;
    };
    struct Look;

    SeenMove(IQorinView& view, const Vect3& held, const Direction& first, const Direction& second)
        : view_(&view),
          held_(held),
          first_(first),
          second_(second),
          reached_(held)
    {
    }
    static std::optional<SeenMove> make(IQorinView& view, PixelPoint press, const SO& instance,
                                        Direction first, Direction second);
    std::optional<Look> look() const;
    void takeHoldAnew(Vect2 way);

    IQorinView* view_;
    Vect3 held_; // the point, where it was at the press
    Direction first_, second_;
    Vect2 press_;          // where the point was in the picture
    int width_ = 0;        // of the picture
    Vect3 last_, reached_; // the last step, and where the point is by that
};

// How far to go along two axes to get somewhere in the picture. `first` and `second` are the ways in the
// picture of a step along each. Of two that lie in one line there, the one with the longer steps does it all.
Vect2 solveSteps(Vect2 first, Vect2 second, Vect2 way);

} // namespace qorin
