#include "files/model_downloads.h"

#include "core/addresses.h"
#include "core/trace.h"
#include "files/silent_servers.h"

#include <algorithm>
#include <utility>

namespace qorin {

ModelDownloads::Arrival::Arrival(const Str& address, BackgroundDownload::Place inTheQueue)
    : download(address, inTheQueue, [content = content, isFromServer = isAddress(address)](const Str& file) {
          content->read(file, isFromServer);
      })
{
}

const ModelDownloads::File* ModelDownloads::find(const Str& address)
{
    want(address);
    const auto known = files_.find(address);
    if (known == files_.end())
        throw FileOnItsWay();
    File& file = known->second;
    return file.content.load(file.name) ? &file : nullptr;
}

bool ModelDownloads::isNowhere(const Str& address) const
{
    const auto known = files_.find(address);
    return known != files_.end() && known->second.obstacle == Obstacle::Refusal;
}

bool ModelDownloads::mayHave(const Str& address)
{
    if (versions_.size() < Most || versions_.contains(withoutUser(address)))
        return true;
    if (!std::exchange(hasToldMost_, true))
        traceMessage("The model has too many others inside it, and some are missing");
    return false;
}

void ModelDownloads::want(const Str& address)
{
    if (files_.contains(address) || underWay_.contains(address))
        return;
    const Str place = withoutUser(address);
    versions_.try_emplace(place, qorin::findVersion(place));
    const bool isHere = !isAddress(address);
    if (isHere && silent_)
        return add(address, {address, address, {}});
    if (!isHere && !cache_)
        cache_.emplace();
    if (!hasGivenUp_ && !(silent_ && silent_->hasServerOf(address)))
        return begin(address);
    Download known = findInCache(address);
    if (known.file.empty())
        known.failure =
            hasGivenUp_ ? "Nobody waits for it any more" : "Its server has kept us waiting before";
    add(address, known);
}

FileVersion ModelDownloads::findVersion(const Str& address) const
{
    const Str place = withoutUser(address);
    const auto known = versions_.find(place);
    return known == versions_.end() ? qorin::findVersion(place) : known->second;
}

std::optional<Str> ModelDownloads::takeUnread()
{
    if (unread_.empty())
        return std::nullopt;
    Str address = std::move(unread_.back());
    unread_.pop_back();
    return address;
}

void ModelDownloads::begin(const Str& address)
{
    if (areComplete()) {
        wave_ = 0;
        shown_ = std::min(shown_, 0.0f);
    }
    ++wave_;
    underWay_.try_emplace(address, address,
                          silent_ ? BackgroundDownload::First : BackgroundDownload::InFront);
}

void ModelDownloads::add(const Str& address, const Download& download, FetchedFile content)
{
    if (!download.failure.empty() && isAddress(address))
        traceMessage("The download of " + withoutUser(address) + " has failed" +
                     (download.file.empty() ? ": " : ", and an older copy is shown: ") + download.failure);
    files_.emplace(address, File{withoutUser(address), download.file, download.place, std::move(content),
                                 download.obstacle});
}

bool ModelDownloads::takeArrivals()
{
    const std::size_t before = underWay_.size();
    for (auto each = underWay_.begin(); each != underWay_.end();) {
        auto& [address, arrival] = *each;
        const std::optional<Download> result = arrival.download.take();
        if (!result) {
            ++each;
            continue;
        }
        if (silent_ && isSilence(result->obstacle))
            silent_->add(address);
        received_ += arrival.download.getReceived();
        add(address, *result, std::move(*arrival.content));
        unread_.push_back(address);
        each = underWay_.erase(each);
    }
    updateProgress();
    if (underWay_.size() == before)
        return false;
    if (areComplete()) {
        unread_.clear();
        for (const auto& [address, file] : files_)
            unread_.push_back(address);
    }
    return true;
}

void ModelDownloads::giveUp()
{
    hasGivenUp_ = true;
    for (const auto& [address, arrival] : std::exchange(underWay_, {})) {
        if (silent_)
            silent_->add(address);
        want(address);
    }
}

void ModelDownloads::updateProgress()
{
    constexpr float Steps = 1000; // of one file
    auto come = static_cast<float>(wave_ - underWay_.size());
    for (const auto& [address, arrival] : underWay_)
        come += std::max(arrival.download.getProgress(), 0.0f);
    if (come > 0)
        progress_.goOn(watch_.elapsed(), static_cast<std::uint64_t>(come * Steps),
                       static_cast<std::uint64_t>(static_cast<float>(wave_) * Steps));
}

std::uint64_t ModelDownloads::getReceived() const
{
    std::uint64_t bytes = received_;
    for (const auto& [address, arrival] : underWay_)
        bytes += arrival.download.getReceived();
    return bytes;
}

} // namespace qorin
