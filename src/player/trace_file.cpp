#include "player/trace_file.h"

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
    file_.write(Str(line).append("\n").data(), static_cast<std::streamsize>(line.size() + 1)).flush();
}

} // namespace qorin
