#include "os/control_groups.h"

#include "core/str.h"

#include <fstream>

namespace qorin {

namespace fs = std::filesystem;

// A line is "4:cpu,cpuacct:/shop/player", or "0::/shop/player" where all kinds share their groups.
std::vector<fs::path> findControlGroups(std::string_view kind, const fs::path& ownGroups,
                                        const fs::path& allGroups)
{
    std::vector<fs::path> groups;
    std::ifstream file(ownGroups);
    for (Str line; std::getline(file, line);) {
        const std::size_t kinds = line.find(':') + 1, path = line.find(':', kinds) + 1;
        const Str kindsHere = ',' + line.substr(kinds, path - kinds - 1) + ',';
        const bool isShared = kindsHere == ",,";
        if (!isShared && kindsHere.find(Str(",").append(kind) + ',') == Str::npos)
            continue;
        const fs::path folder = isShared ? allGroups : allGroups / kind;
        // A container may see only the outermost one, which is its own.
        fs::path group = fs::path(line.substr(path)).relative_path();
        for (; !group.empty(); group = group.parent_path())
            groups.push_back(folder / group);
        groups.push_back(folder);
    }
    return groups;
}

} // namespace qorin
