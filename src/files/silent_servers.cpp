#include "files/silent_servers.h"

#include "core/addresses.h"
#include "files/fetched_file.h"

namespace qorin {

thread_local SilentServers* SilentServers::current_ = nullptr;

SilentServers::Question::Question(const Str& file)
    : address(file),
      download(file, BackgroundDownload::AtTheEnd, [](const Str& path) { FetchedFile().read(path, true); })
{
}

void SilentServers::add(const Str& address) { open_.try_emplace(serverOf(withoutUser(address)), address); }

bool SilentServers::hasServerOf(const Str& address)
{
    const auto question = open_.find(serverOf(withoutUser(address)));
    if (question == open_.end())
        return false;
    const std::optional<Download> answer = question->second.download.take();
    if (!answer)
        return true;
    const Str asked = question->second.address;
    open_.erase(question);
    if (!isSilence(answer->obstacle))
        return false;
    add(asked);
    return true;
}

} // namespace qorin
