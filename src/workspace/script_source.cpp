#include "workspace/script_source.h"

#include "core/addresses.h"
#include "core/file_names.h"
#include "os/files.h"

namespace qorin {

std::vector<Str> ScriptSource::findFile(std::string_view name) const
{
    std::vector<Str> places;
    if (name.empty() || isAbsolutePath(name))
        return places;
    for (const Str& folder : folders) {
        Str place = resolveStoredPath(name, folder);
        const bool isHere = !isAddress(place);
        if (isHere && !fileExists(place))
            continue;
        places.push_back(std::move(place));
        if (isHere)
            break;
    }
    return places;
}

} // namespace qorin
