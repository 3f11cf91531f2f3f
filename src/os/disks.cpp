#include "os/disks.h"

#include <mntent.h>

#include <array>
#include <cstdio>
#include <memory>

namespace qorin {

Str diskOf(std::string_view path)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> mounts(::setmntent("/proc/self/mounts", "re"),
                                                                 ::endmntent);
    Str disk = "/";
    mntent entry;
    std::array<char, 8192> texts;
    while (mounts && ::getmntent_r(mounts.get(), &entry, texts.data(), texts.size())) {
        const Str folder = Str(entry.mnt_dir) + '/';
        if (folder.size() > disk.size() && path.starts_with(folder))
            disk = folder;
    }
    return disk;
}

} // namespace qorin
