// Whose script runs: that of a host, of the scene, or of a model inside it.
//
// The files that a script names belong to its model, and are moved with that, or lie beside it on a server.
// The host's folder may have others of the same names.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

struct GuestModel;

struct ScriptSource {
    // Where the files of its model are: see QorUniverse::findFolders. They stay the same when the script
    // opens another model and goes on.
    std::vector<Str> folders;
    GuestModel* guest = nullptr; // when that is a model inside

    // Where the file of a relative name may be in there, up to the first one on this machine. Only who asks a
    // server knows whether it has one.
    std::vector<Str> findFile(std::string_view name) const;
};

// What hosts say themselves means their own files.
inline const ScriptSource HostStatement;

} // namespace qorin
