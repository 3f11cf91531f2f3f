#include "files/model_downloads.h"

#include "core/addresses.h"
#include "core/base64.h"
#include "core/exceptions.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "files/dxf_import.h"
#include "files/load_session.h"
#include "files/model_import.h"
#include "files/model_stream.h"
#include "files/silent_servers.h"
#include "files/three_ds_import.h"
#include "os/files.h"
#include "os/memory.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <utility>

namespace qorin {

namespace {

std::optional<Str> readFile(const Str& name) { return readWholeFile(name, LoadSession::MaxFileSize); }

// A file that is larger is read when the scene is made. That takes its place in memory once more.
bool hasRoomFor(const Str& file)
{
    std::error_code isMissing;
    const std::uintmax_t size = std::filesystem::file_size(file, isMissing);
    return !isMissing && size < getSpareMemory() / 4;
}

// What a server sends may be a page that asks for a login.
void checkModel(std::string_view file)
{
    if (!isModelFile(file) && !isForeignModel(file))
        throw Exception("The server has sent something else than a model");
}

// Whether its end is missing, since the connection has broken off and nobody has told the length.
bool isCut(std::string_view file)
{
    if (is3DS(file))
        return isCut3DS(file);
    if (!isModelFile(file))
        return isCutDXF(file);
    const std::size_t wholeGroups = file.size() / 4 * 4;
    const Str text = isBase64(file) ? base64Decode(file.substr(0, wholeGroups)).value_or("") : Str();
    const std::string_view bytes = text.empty() ? file : text;
    LoadSession session;
    const auto stream =
        ModelStream::open({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}, session);
    return !stream || stream->isCut();
}

// On a thread, and once more for the copy in the cache where the new file is none to keep. A part of a model
// is still better than nothing.
void receive(const Str& file, bool isFromServer, std::optional<Str>& bytes)
{
    const bool isKept = hasRoomFor(file);
    std::optional<Str> read = isKept ? readFile(file) : readStart(file, 1 << 16);
    if (isFromServer)
        checkModel(read.value_or(""));
    if (!isKept)
        return;
    bytes = std::move(read);
    if (isFromServer && isCut(*bytes))
        throw Exception("The model breaks off");
}

// Threads read faster than models are made. What finds no room is read again when its model is, and the
// system still has it in memory then. Null where there is none.
std::shared_ptr<void> takeRoom(std::size_t bytes)
{
    constexpr std::size_t Most = std::size_t{256} << 20;
    static std::atomic<std::size_t> taken = 0;
    const std::size_t before = taken.fetch_add(bytes);
    std::shared_ptr<void> room(&taken, [bytes](void*) { taken -= bytes; });
    return before > 0 && before + bytes > Most ? nullptr : room;
}

} // namespace

void checkModelFile(const Str& file)
{
    std::optional<Str> bytes;
    receive(file, true, bytes);
}

ModelDownloads::Arrival::Arrival(const Str& address)
    : download(address, BackgroundDownload::InFront,
               [content = content, isFromServer = isAddress(address)](const Str& file) {
                   content->room = nullptr;
                   receive(file, isFromServer, content->bytes);
                   content->room = takeRoom(content->bytes ? content->bytes->size() : 0);
                   if (!content->room)
                       content->bytes.reset();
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
    if (!file.bytes && !file.name.empty())
        file.bytes = readFile(file.name);
    return file.bytes ? &file : nullptr;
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
    underWay_.try_emplace(address, address);
}

void ModelDownloads::add(const Str& address, const Download& download, Arrival::Content content)
{
    if (!download.failure.empty() && isAddress(address))
        traceMessage("The download of " + withoutUser(address) + " has failed" +
                     (download.file.empty() ? ": " : ", and an older copy is shown: ") + download.failure);
    const Str& name = download.file.empty() && content.bytes ? address : download.file;
    files_.emplace(address, File{withoutUser(address), name, download.place, std::move(content.bytes),
                                 std::move(content.room)});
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
        if (silent_ && SilentServers::isSilence(result->obstacle))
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
