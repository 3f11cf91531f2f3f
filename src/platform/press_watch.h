// Hears what is pressed in any window of the screen.
#pragma once

#include "platform/input_devices.h"
#include "platform/raw_input.h"

#include <QObject>

#include <optional>

class QMouseEvent;

namespace qorin {

// Nothing for those of which nobody is told.
std::optional<Button> buttonOf(const QMouseEvent& event);

class PressWatch final : QObject {
public:
    PressWatch();
    ~PressWatch() override;

    // Since the last call.
    std::vector<Press> take();

    // What a pane tells its listener is heard there, and by no watch.
    static void leaveToPane(const QMouseEvent& event);

private:
    struct Heard : Press {
        bool isAbout(const QMouseEvent& event) const;

        std::uint64_t time; // of the desktop; 0 when it was only looked for
        bool isSure;        // whether Qt has no more to say about it
    };

    bool eventFilter(QObject* receiver, QEvent* event) override;
    void hear(const RawInput::Event& event);
    void hear(const QMouseEvent& event);
    void hear(Button button, bool isDown, const Heard& details);
    void look();

    const RawInput input_;
    std::vector<Heard> heard_;
    bool isLeftDown_ = false, isRightDown_ = false, isEscapeDown_ = false; // as far as is known
};

} // namespace qorin
