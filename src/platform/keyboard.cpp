#include "platform/keyboard.h"

#include "platform/input_devices.h"

#include <algorithm>
#include <iterator>

namespace qorin {

int keyNumber(int qtKey, Qt::KeyboardModifiers modifiers)
{
    const bool isDigit = qtKey >= Qt::Key_0 && qtKey <= Qt::Key_9;
    if (isDigit && modifiers.testFlag(Qt::KeypadModifier))
        return 96 + qtKey - Qt::Key_0;
    if (isDigit || (qtKey >= Qt::Key_A && qtKey <= Qt::Key_Z))
        return qtKey;
    if (qtKey >= Qt::Key_F1 && qtKey <= Qt::Key_F24)
        return 112 + qtKey - Qt::Key_F1;

    static constexpr struct {
        int qtKey;
        int number;
    } Others[] = {
        {Qt::Key_Backspace, 8}, {Qt::Key_Tab, 9},     {Qt::Key_Backtab, 9},   {Qt::Key_Return, 13},
        {Qt::Key_Enter, 13},    {Qt::Key_Shift, 16},  {Qt::Key_Control, 17},  {Qt::Key_Alt, 18},
        {Qt::Key_AltGr, 18},    {Qt::Key_Pause, 19},  {Qt::Key_CapsLock, 20}, {Qt::Key_Escape, 27},
        {Qt::Key_Space, 32},    {Qt::Key_PageUp, 33}, {Qt::Key_PageDown, 34}, {Qt::Key_End, 35},
        {Qt::Key_Home, 36},     {Qt::Key_Left, 37},   {Qt::Key_Up, 38},       {Qt::Key_Right, 39},
        {Qt::Key_Down, 40},     {Qt::Key_Insert, 45}, {Qt::Key_Delete, 46},
    };
    const auto* found = std::find_if(std::begin(Others), std::end(Others),
                                     [&](const auto& other) { return other.qtKey == qtKey; });
    return found == std::end(Others) ? 0 : found->number;
}

HeldKeys& heldKeys()
{
    static HeldKeys keys;
    return keys;
}

} // namespace qorin
