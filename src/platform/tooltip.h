// A text beside the pointer, above all windows.
#pragma once

#include "core/str.h"

#include <QLabel>

namespace qorin {

class Tooltip final : public QLabel {
public:
    // Goes with the pane at the latest.
    explicit Tooltip(QWidget& pane);

    void showAtPointer(const Str& text);
};

} // namespace qorin
