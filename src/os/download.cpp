#include "os/download.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/chrono.h"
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

// What is known of servers until the process ends.
class KnownServers {
public:
    // Players may live until then, too.
    static KnownServers& instance()
    {
        static KnownServers& all = *new KnownServers;
        return all;
    }

    // What a user has given with the address of a scene. Nothing in a scene tells it again.
    Str findLogin(const Str& server)
    {
        const std::lock_guard lock(mutex_);
        return servers_[server].login;
    }

    // Answers the one before it.
    Str replaceLogin(const Str& server, Str login)
    {
        const std::lock_guard lock(mutex_);
        return std::exchange(servers_[server].login, std::move(login));
    }

    // Whether it has let somebody wait a moment ago, and has not answered since.
    bool isSlow(const Str& server)
    {
        const std::lock_guard lock(mutex_);
        return steadyMilliseconds() < servers_[server].slowUntil;
    }

    void setSlow(const Str& server, bool isSlow)
    {
        const std::lock_guard lock(mutex_);
        servers_[server].slowUntil = isSlow ? steadyMilliseconds() + SlowTime : 0;
    }

private:
    // Milliseconds in which a scene can be read with all that lies beside it.
    static constexpr double SlowTime = 30'000;

    struct Server {
        Str login;
        double slowUntil = 0;
    };
    std::mutex mutex_; // guards the servers
    std::map<Str, Server> servers_;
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
        const std::optional<Answer> answer =
            transfer(address, condition, known.exists() ? Patience::Short : Patience::Long, file, client);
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
    KnownServers& servers = KnownServers::instance();
    if (!isForUser && (known.isFresh() || servers.isSlow(server)) && takeKnown(result, known, read))
        return;
    const Str lastLogin = isForUser ? servers.replaceLogin(server, parts.login) : Str();
    if (!isForUser)
        parts.login = servers.findLogin(server);
    try {
        renew(result, parts, known, client, read);
        if (!result.file.empty()) // it has answered, and nobody has cancelled it
            servers.setSlow(server, false);
    } catch (const std::exception& reason) {
        const auto* const failure = dynamic_cast<const TransferFailure*>(&reason);
        result.failure = reason.what();
        result.obstacle = failure ? failure->obstacle : Obstacle::Other;
        if (isForUser && result.obstacle == Obstacle::WrongLogin)
            servers.replaceLogin(server, lastLogin);
        if (result.obstacle == Obstacle::Delay)
            servers.setSlow(server, true);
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
