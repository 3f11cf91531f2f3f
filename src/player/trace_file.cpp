#include "player/trace_file.h"

#include "core/addresses.h"
#include "os/file_size_signal.h"

#include <utility>

namespace qorin {

TraceFile::TraceFile(const Str& path)
{
    if (path.empty())
        return;
    static bool isBegun = false;
    if (!std::exchange(isBegun, true))
        std::ofstream(path, std::ios::trunc);
    // Appending keeps the lines of several players apart.
    file_.open(path, std::ios::app);
}

void TraceFile::write(std::string_view line)
{
    if (!isOn())
        return;
    const NoFileSizeSignal failsInstead;
    const Str shown = withoutUsers(line) + '\n';
    file_.write(shown.data(), static_cast<std::streamsize>(shown.size())).flush();
}

} // namespace qorin
