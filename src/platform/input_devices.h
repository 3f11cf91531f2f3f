// The pointer, the keys and the clock, for whoever needs to know how things stand at this moment: a drag that
// is under way, a key held while clicking, the time since the last frame. Changes are told by the pane
// instead.
//
// A test puts devices of its own in place, and can then press, drag and let time pass without sleeping.
#pragma once

#include <vector>

namespace qorin {

enum class Button { Left, Right };

// Keys have the numbers that hosts read in events: 'A' to 'Z' and '0' to '9' stand for themselves, and these.
namespace key {
inline constexpr int Shift = 16;
inline constexpr int Control = 17;
inline constexpr int Alt = 18;
inline constexpr int Escape = 27;
inline constexpr int Space = 32;
inline constexpr int PageDown = 34;
inline constexpr int End = 35;
inline constexpr int Left = 37;
inline constexpr int Up = 38;
inline constexpr int Right = 39;
inline constexpr int Down = 40;
inline constexpr int Delete = 46;
inline constexpr int Add = 107; // this one and the next are on the number pad
inline constexpr int Subtract = 109;
} // namespace key

// x to the right and y downward.
struct PixelPoint {
    int x = 0;
    int y = 0;
    bool operator==(const PixelPoint&) const = default;
};

// What somebody with a thing in hand does, and where the pointer was then: it may be elsewhere by now.
struct Press {
    enum What { Escape, RightPress, LeftRelease } what;
    PixelPoint pointer;
};

class InputDevices {
public:
    virtual ~InputDevices() = default;

    // On the screen; where there are several, on all of them as one.
    virtual PixelPoint pointer() const = 0;
    virtual PixelPoint screenSize() const = 0;
    // Answers whether the pointer went there. Not every desktop allows it.
    virtual bool movePointer(PixelPoint point) = 0;

    virtual bool isDown(Button button) const = 0;
    // Shift, Control, Alt and Escape count wherever the keyboard's focus is, other keys only while a pane has
    // it. Escape is known at once, also while work keeps the events of the keyboard waiting.
    virtual bool isKeyDown(int key) const = 0;

    // What was pressed in any window of the screen, also in those of other toolkits: in its order, and
    // however short. Buttons of which a pane tells its listener are not among it. Only while somebody
    // watches, and since the last call.
    virtual void watchPresses(bool watch) = 0;
    virtual std::vector<Press> takePresses() = 0;

    // Since an arbitrary moment; never runs backward.
    virtual double milliseconds() const = 0;
};

InputDevices& inputDevices();

// Null stands for the real ones. Answers what was in place.
InputDevices* replaceInputDevices(InputDevices* devices);

} // namespace qorin
