#include "platform/input_devices.h"
#include "platform/keyboard.h"
#include "tests/platform/events.h"

#include <QKeyEvent>

namespace qorin {
namespace {

// The scan codes are those of a PC keyboard: 10 is the key with the 1, 38 the A, 58 the M of an American one.
TEST_F(DesktopTest, KeysHaveTheNumbersThatHostsKnow)
{
    const struct {
        const char* what;
        int qtKey;
        Qt::KeyboardModifiers modifiers;
        quint32 scanCode;
        int number;
    } cases[] = {
        {"A", Qt::Key_A, Qt::NoModifier, 38, 'A'},
        {"Left", Qt::Key_Left, Qt::NoModifier, 113, key::Left},
        {"Escape", Qt::Key_Escape, Qt::NoModifier, 9, 27},
        {"F11", Qt::Key_F11, Qt::NoModifier, 95, 122},
        {"1", Qt::Key_1, Qt::NoModifier, 10, '1'},
        {"1 with Shift", Qt::Key_Exclam, Qt::ShiftModifier, 10, '1'},
        {"1 on a French keyboard", Qt::Key_Ampersand, Qt::NoModifier, 10, '1'},
        {"1 on the number pad", Qt::Key_1, Qt::KeypadModifier, 87, 97},
        {"+ on the number pad", Qt::Key_Plus, Qt::KeypadModifier, 86, key::Add},
        {"Left on the number pad", Qt::Key_Left, Qt::KeypadModifier, 83, key::Left},
        {"A on a Greek keyboard", 0x0391, Qt::NoModifier, 38, 'A'},
        {"comma on a French keyboard", Qt::Key_Comma, Qt::NoModifier, 58, 0},
        {"a key that hosts do not know", Qt::Key_Launch0, Qt::NoModifier, 152, 0},
    };
    for (const auto& [what, qtKey, modifiers, scanCode, number] : cases)
        EXPECT_EQ(keyNumber(QKeyEvent(QEvent::KeyPress, qtKey, modifiers, scanCode, 0, 0)), number) << what;
}

} // namespace
} // namespace qorin
