#include "platform/keyboard.h"

#include "platform/input_devices.h"

#include <QKeyEvent>

#include <algorithm>
#include <cstdint>
#include <iterator>

namespace qorin {

namespace {

struct NumberedKey {
    int qtKey;
    int number;
};

constexpr NumberedKey PadKeys[] = {
    {Qt::Key_Asterisk, 106}, {Qt::Key_Plus, key::Add}, {Qt::Key_Minus, key::Subtract},
    {Qt::Key_Comma, 110},    {Qt::Key_Period, 110},    {Qt::Key_Slash, 111},
};

constexpr NumberedKey NamedKeys[] = {
    {Qt::Key_Backspace, 8},
    {Qt::Key_Tab, 9},
    {Qt::Key_Backtab, 9},
    {Qt::Key_Clear, 12},
    {Qt::Key_Return, 13},
    {Qt::Key_Enter, 13},
    {Qt::Key_Shift, key::Shift},
    {Qt::Key_Control, key::Control},
    {Qt::Key_Alt, key::Alt},
    {Qt::Key_AltGr, key::Alt},
    {Qt::Key_Pause, 19},
    {Qt::Key_CapsLock, 20},
    {Qt::Key_Escape, key::Escape},
    {Qt::Key_Space, key::Space},
    {Qt::Key_PageUp, 33},
    {Qt::Key_PageDown, key::PageDown},
    {Qt::Key_End, key::End},
    {Qt::Key_Home, 36},
    {Qt::Key_Left, key::Left},
    {Qt::Key_Up, key::Up},
    {Qt::Key_Right, key::Right},
    {Qt::Key_Down, key::Down},
    {Qt::Key_Print, 44},
    {Qt::Key_Insert, 45},
    {Qt::Key_Delete, key::Delete},
    {Qt::Key_Meta, 91},
    {Qt::Key_Menu, 93},
    {Qt::Key_NumLock, 144},
    {Qt::Key_ScrollLock, 145},
};

template <std::size_t Size>
int findNumber(const NumberedKey (&keys)[Size], int qtKey)
{
    const auto* found =
        std::find_if(std::begin(keys), std::end(keys), [&](const auto& key) { return key.qtKey == qtKey; });
    return found == std::end(keys) ? 0 : found->number;
}

// Qt names a key by the sign that it writes, and that changes with Shift, and from country to country. Hosts
// know such a key by its place, with the number that it has on an American keyboard.
int numberOfPlace(const QKeyEvent& event)
{
    constexpr quint32 First = 10;
    // clang-format off
    constexpr std::uint8_t Numbers[] = {
        '1', '2', '3', '4', '5', '6', '7', '8', '9', '0', 189, 187, 0, 0,
        'Q', 'W', 'E', 'R', 'T', 'Y', 'U', 'I', 'O', 'P', 219, 221, 0, 0,
        'A', 'S', 'D', 'F', 'G', 'H', 'J', 'K', 'L', 186, 222, 192, 0, 220,
        'Z', 'X', 'C', 'V', 'B', 'N', 'M', 188, 190, 191,
    };
    // clang-format on
    const quint32 place = event.nativeScanCode() - First;
    if (place >= std::size(Numbers))
        return 0;
    // Where the American keyboard has a letter, a Greek one is the same key to the host, but a French comma
    // is not: the letter is elsewhere then.
    const int number = Numbers[place];
    const bool isSign = event.key() < 0x80;
    return isSign && number >= 'A' && number <= 'Z' ? 0 : number;
}

} // namespace

int keyNumber(const QKeyEvent& event)
{
    const int qtKey = event.key();
    const bool isOnPad = event.modifiers().testFlag(Qt::KeypadModifier);
    const bool isDigit = qtKey >= Qt::Key_0 && qtKey <= Qt::Key_9;
    if (isDigit && isOnPad)
        return 96 + qtKey - Qt::Key_0;
    if (isDigit || (qtKey >= Qt::Key_A && qtKey <= Qt::Key_Z))
        return qtKey;
    if (qtKey >= Qt::Key_F1 && qtKey <= Qt::Key_F24)
        return 112 + qtKey - Qt::Key_F1;
    if (const int number = isOnPad ? findNumber(PadKeys, qtKey) : 0)
        return number;
    if (const int number = findNumber(NamedKeys, qtKey))
        return number;
    return numberOfPlace(event);
}

HeldKeys& heldKeys()
{
    static HeldKeys keys;
    return keys;
}

} // namespace qorin
