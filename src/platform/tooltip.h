// A text beside the pointer, above all windows.
#pragma once

#include "core/str.h"

#include <QLabel>

namespace qorin {

class Tooltip final : public QLabel {
public:
    // The pane owns it.
    explicit Tooltip(QWidget& pane);

    void showAtPointer(const Str& text);
};

} // namespace qorin
