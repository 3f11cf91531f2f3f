#include "files/host_wait.h"

#include "core/addresses.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "platform/input_devices.h"

#include <map>
#include <utility>

namespace qorin {

namespace {

constexpr double LongestWait = 30'000; // milliseconds
// While a file comes in at this speed, nobody counts how long it takes: bytes a millisecond, on the average
// of a second.
constexpr double SteadySpeed = 32, CountedSpan = 1000;
constexpr double SilenceLasts = 60'000;

thread_local HostWait* current = nullptr;

double now() { return inputDevices().milliseconds(); }

// When they did not answer, for the host's thread, where all players are.
std::map<Str, double>& silentServers()
{
    thread_local std::map<Str, double> servers;
    return servers;
}

Str serverFor(const Str& address, const Str& base) { return serverOf(base.empty() ? address : base); }

} // namespace

HostWait::HostWait() : whole_(current ? *current : *this), left_(LongestWait)
{
    if (!current)
        current = this;
}

HostWait::~HostWait()
{
    if (current == this)
        current = nullptr;
}

Str HostWait::fetch(const Str& address, const Str& base, const ShowProgress& show)
{
    Str file;
    if (whole_.left_ <= 0)
        return findInCache(addressToFetch(address, base)).file;
    Client client(whole_, show);
    const Str place = addressToFetch(address, base);
    const Download done = downloadToCache(place, &client);
    file = done.file;
    if (!done.failure.empty())
        traceMessage("The download of " + withoutUser(place) + " has failed: " + done.failure);
    if (client.isServerSilent() || done.obstacle == Obstacle::NoServer)
        silentServers()[serverFor(address, base)] = now();
    return file.empty() && whole_.left_ <= 0 ? findInCache(addressToFetch(address, base)).file : file;
}

Str HostWait::fetchInside(const Str& address, const Str& base)
{
    const auto silent = silentServers().find(serverFor(address, base));
    if (silent != silentServers().end() && now() - silent->second < SilenceLasts)
        return findInCache(addressToFetch(address, base)).file;
    return fetch(address, base);
}

HostWait::Client::Client(HostWait& wait, ShowProgress show)
    : wait_(wait.whole_),
      show_(std::move(show)),
      counted_(now())
{
}

void HostWait::Client::count()
{
    const double span = now() - counted_;
    if (static_cast<double>(received_ - countedBytes_) < SteadySpeed * span)
        wait_.left_ -= span;
    counted_ += span;
    countedBytes_ = received_;
}

bool HostWait::Client::isCancelled()
{
    if (inputDevices().isKeyDown(key::Escape)) {
        wait_.left_ = 0;
        return true;
    }
    if (now() - counted_ >= CountedSpan)
        count();
    if (wait_.left_ > 0)
        return false;
    traceMessage("A server takes too long, and nobody waits for it any more");
    return isServerSilent_ = true;
}

void HostWait::Client::progress(float fraction)
{
    if (show_)
        show_(fraction);
}

} // namespace qorin
