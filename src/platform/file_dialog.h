// Asks the user for the name of a file, and returns when the dialog is closed.
//
// The host's event loop runs meanwhile, as with a message box: look up again afterwards whatever is still
// needed.
#pragma once

#include "core/str.h"

#include <functional>
#include <vector>

namespace qorin {

struct FileDialog {
    struct Kind {
        Str name, extension; // "JPEG", "jpg"
    };

    Str title;
    std::vector<Kind> kinds; // one of them, whose extension a name without any gets
};

// A new file, or one that the user wants to be replaced; empty when there is to be none. The dialog stays
// above the host's window, see showMessageBox.
Str askForNewFile(const FileDialog& dialog, void* hostWindow);

// A test answers instead of a user. An empty function stands for the real dialogs. Answers what was in place.
using FileDialogAnswerer = std::function<Str(const FileDialog&)>;
FileDialogAnswerer replaceFileDialogs(FileDialogAnswerer answerer);

} // namespace qorin
