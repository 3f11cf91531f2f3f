// Asks the user for a file or a folder, and returns when the dialog is closed.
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
        Str name, extensions; // "TIFF", "tif tiff"
    };

    // NewFiles: one that gives others their names. Whoever asks for it has to ask which may be replaced.
    enum Purpose { NewFile, NewFiles, ExistingFile, Folder };

    Str title;
    std::vector<Kind> kinds; // of files; a new one that has none of the extensions gets the first of its kind
    Purpose purpose = NewFile;
    Str start = {}; // the folder or file that is shown first; otherwise the folder of the last choice
};

// The path; empty when the user wants none. A new file may be one that is to be replaced. The dialog stays
// above the host's window, see showMessageBox.
Str askForFile(const FileDialog& dialog, void* hostWindow);

// A test answers instead of a user. An empty function stands for the real dialogs. Answers what was in place.
using FileDialogAnswerer = std::function<Str(const FileDialog&)>;
FileDialogAnswerer replaceFileDialogs(FileDialogAnswerer answerer);

} // namespace qorin
