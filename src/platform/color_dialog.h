// Asks the user for a colour, and returns when the dialog is closed.
//
// The host's event loop runs meanwhile, as with a message box: look up again afterwards whatever is still
// needed.
#pragma once

#include "core/color24.h"

#include <functional>
#include <optional>

namespace qorin {

// Begins with the colour that there is now. Nothing when the user wants no other one. The dialog stays above
// the host's window, see showMessageBox.
std::optional<Color24> askForColor(Color24 now, void* hostWindow);

// A test answers instead of a user. An empty function stands for the real dialogs. Answers what was in place.
using ColorDialogAnswerer = std::function<std::optional<Color24>(Color24 now)>;
ColorDialogAnswerer replaceColorDialogs(ColorDialogAnswerer answerer);

} // namespace qorin
