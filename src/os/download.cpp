#include "os/download.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/file_names.h"
#include "os/cache_limit.h"
#include "os/cached_file.h"
#include "os/files.h"
#include "os/temporary_file.h"
#include "os/transfer.h"

#include <map>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <utility>

namespace qorin {

namespace {

// What users have given with the addresses of their scenes. Nothing in a scene tells it again.
class Logins {
public:
    // Players may live until the process ends.
    static Logins& instance()
    {
        static Logins& all = *new Logins;
        return all;
    }

    Str find(const Str& server)
    {
        const std::lock_guard lock(mutex_);
        return logins_[server];
    }

    // Answers the one before it.
    Str replace(const Str& server, Str login)
    {
        const std::lock_guard lock(mutex_);
        return std::exchange(logins_[server], std::move(login));
    }

private:
    std::mutex mutex_; // guards the logins
    std::map<Str, Str> logins_;
};

void take(Download& result, const CachedFile& file, const CacheRules& rules)
{
    result.file = file.getName();
    if (!rules.place.empty())
        result.place = rules.place;
}

// False when there is none that can be read.
bool takeKnown(Download& result, const CachedFile& known, const FileReader& read)
{
    try {
        if (!known.exists())
            return false;
        if (read)
            read(known.getName());
        take(result, known, known.getRules());
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

// Has the newest one in the cache.
void renew(Download& result, const AddressParts& address, const CachedFile& known, IDownloadClient* client,
           const FileReader& read)
{
    for (const Str& condition : {known.getRules().condition, Str()}) {
        TemporaryFile file(known.getName(), 0600);
        if (!file.isOpen())
            throw std::runtime_error("The cache cannot be written");
        const std::optional<Answer> answer = transfer(address, condition, file, client);
        if (!answer)
            return;
        if (!answer->isUnchanged) {
            if (read)
                read(file.getPath());
            known.replace(file, answer->rules);
            return take(result, known, answer->rules);
        }
        // What has moved without a change finds its neighbours at the new place, so it is taken from there.
        if (answer->rules.place == known.getRules().place && takeKnown(result, known, read))
            return known.confirm();
    }
}

void fetch(Download& result, const Str& address, IDownloadClient* client, const FileReader& read)
{
    const CacheUse use;
    AddressParts parts(address);
    const CachedFile known(parts.withoutLogin, parts.path);
    const Str server = serverOf(parts.withoutLogin);
    const bool isForUser = !parts.login.empty(); // who has to show it each time
    if (!isForUser && known.isFresh() && takeKnown(result, known, read))
        return;
    const Str lastLogin = isForUser ? Logins::instance().replace(server, parts.login) : Str();
    if (!isForUser)
        parts.login = Logins::instance().find(server);
    try {
        renew(result, parts, known, client, read);
    } catch (const std::exception& reason) {
        const auto* const failure = dynamic_cast<const TransferFailure*>(&reason);
        result.failure = reason.what();
        result.obstacle = failure ? failure->obstacle : Obstacle::Other;
        if (isForUser && result.obstacle == Obstacle::WrongLogin)
            Logins::instance().replace(server, lastLogin);
        if (result.obstacle != Obstacle::WrongLogin && result.obstacle != Obstacle::Refusal)
            takeKnown(result, known, read);
    }
}

} // namespace

Download downloadToCache(const Str& address, IDownloadClient* client, const FileReader& read)
{
    Download result{{}, withoutUser(address), {}};
    try {
        const Str file = isAddress(address) ? fileOfAddress(address) : address;
        if (file.empty()) {
            fetch(result, address, client, read);
        } else if (!canReadFile(file)) { // a pipe or device might never end
            result.failure = "There is no such file";
        } else {
            if (read)
                read(file);
            result.file = file;
        }
    } catch (const std::exception& reason) {
        result.failure = reason.what();
    }
    return result;
}

Download findInCache(const Str& address, const FileReader& read)
{
    Download result{{}, withoutUser(address), {}};
    attempt("Looking into the cache", [&] {
        const AddressParts parts(address);
        takeKnown(result, CachedFile(parts.withoutLogin, parts.path), read);
    });
    return result;
}

} // namespace qorin
