// Texts of a model or a host in a label: they are no markup, and load no pictures.
#pragma once

#include "core/str.h"

class QLabel;

namespace qorin {

// Breaks long lines only. Qt would break short texts, too, even in the middle of a number.
void showPlainText(QLabel& label, const Str& text);

} // namespace qorin
