#include "files/load_session.h"

#include "core/attempt.h"
#include "core/base64.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "files/model_downloads.h"
#include "files/model_records.h"
#include "files/model_stream.h"
#include "os/download.h"
#include "os/files.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"

#include <filesystem>
#include <limits>
#include <stdexcept>
#include <vector>

namespace qorin {

namespace {

constexpr int MaxDepth = 32;
constexpr std::size_t MaxModels = 10'000;

// A model of the largest size is a third longer as text.
constexpr std::size_t MaxModelSize = std::numeric_limits<std::int32_t>::max(),
                      MaxFileSize = MaxModelSize / 3 * 4 + 4;

// One file may have many names.
Str canonicalName(const Str& path)
{
    std::error_code isMissing;
    const std::filesystem::path file = std::filesystem::canonical(path, isMissing);
    return isMissing ? path : Str(file.native());
}

} // namespace

Str findModelInside(std::string_view name, const ModelPlaces& places, std::string_view folderOfOuter)
{
    const auto find = [&](std::string_view file) {
        Str path = resolveStoredPath(file, places.folder);
        return isAddress(path) || fileExists(path) ? path : resolveStoredPath(file, folderOfOuter);
    };
    if (!places.hasUnderscoresForPlus)
        return find(name);
    Str file(name);
    replaceChar(file, '+', '_');
    Str path = find(file);
    return needsDownload(path, places.forcedRemotePath) || fileExists(path) ? path : find(name);
}

std::unique_ptr<QorUniverse> LoadSession::readFile(const Str& path, const Str& origin)
{
    if (depth_ == 0)
        models_.try_emplace(canonicalName(origin));
    const std::optional<Str> bytes = readWholeFile(path, MaxFileSize);
    if (!bytes)
        return nullptr;
    const Str place = withoutUser(origin); // the scene keeps the folder, and may be saved
    return isBase64(*bytes) ? readText(*bytes, directoryOf(place)) : readBytes(*bytes, directoryOf(place));
}

std::unique_ptr<QorUniverse> LoadSession::readText(std::string_view base64)
{
    return readText(base64, places_.folder);
}

std::unique_ptr<QorUniverse> LoadSession::readText(std::string_view base64, std::string_view folder)
{
    const std::optional<Str> bytes = base64Decode(base64);
    return bytes ? readBytes(*bytes, folder) : nullptr;
}

std::unique_ptr<QorUniverse> LoadSession::readBytes(std::string_view bytes, std::string_view folder)
{
    if (bytes.size() > MaxModelSize)
        return nullptr;
    const auto stream =
        ModelStream::open({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}, *this);
    auto universe = stream ? readModel(*stream, folder, *this) : nullptr;
    if (universe)
        prepareUniverseShapes(*universe);
    return universe;
}

void LoadSession::take(std::size_t bytes, std::size_t left)
{
    if (memory_ < left || bytes > memory_ - left)
        throw std::length_error("It takes more memory than this machine can spare");
    memory_ -= bytes;
}

Str LoadSession::findInside(std::string_view name, const QorUniverse& outer) const
{
    return findModelInside(name, places_, outer.getName());
}

std::shared_ptr<QorUniverse> LoadSession::readInside(std::string_view name, const QorUniverse& outer)
{
    // Only who has asked a server knows that it does not have the model there, or not under that name.
    std::vector<Str> folders{places_.folder};
    if (places_.forcedRemotePath.empty())
        folders.push_back(outer.getName());
    ModelPlaces places = places_;
    for (const bool hasUnderscoresForPlus : {places_.hasUnderscoresForPlus, false})
        for (const Str& folder : folders) {
            places.hasUnderscoresForPlus = hasUnderscoresForPlus;
            places.folder = folder;
            const Str path = findModelInside(name, places, outer.getName());
            std::shared_ptr<QorUniverse> model = readOnce(path);
            const bool isUnderWay = background_ && !background_->areComplete();
            if (model || isUnderWay || !needsDownload(path, places_.forcedRemotePath))
                return model;
        }
    return nullptr;
}

std::shared_ptr<QorUniverse> LoadSession::readOnce(const Str& path)
{
    if (depth_ == MaxDepth || models_.size() >= MaxModels)
        return nullptr;
    const auto entry = models_.try_emplace(canonicalName(path));
    std::shared_ptr<QorUniverse>& model = entry.first->second;
    if (entry.second) {
        ++depth_;
        const Str& base = places_.forcedRemotePath;
        attempt("Reading a model inside the one that is opened", [&] {
            model = needsDownload(path, base) ? readFile(fetch(path), addressToFetch(path, base))
                                              : readFile(path, path);
        });
        --depth_;
        if (model)
            model->setRemoteFileName(path);
        else if (!background_ || background_->areComplete())
            traceMessage("A model inside the one that is opened cannot be read: " + withoutUser(path));
    }
    return model;
}

Str LoadSession::fetch(const Str& address)
{
    const Str& base = places_.forcedRemotePath;
    return background_ ? background_->find(address, base) : hostWait_.fetchInside(address, base);
}

} // namespace qorin
