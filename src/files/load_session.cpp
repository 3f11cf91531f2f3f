#include "files/load_session.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/base64.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "files/model_downloads.h"
#include "files/model_records.h"
#include "files/model_stream.h"
#include "os/files.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <utility>
#include <vector>

namespace qorin {

namespace {

constexpr int MaxDepth = 32;

// One file may have many names.
Str canonicalName(const Str& path)
{
    std::error_code isMissing;
    const std::filesystem::path file = std::filesystem::canonical(path, isMissing);
    return isMissing ? path : Str(file.native());
}

// A host's folder may tell a login that no server has seen yet, and no file names it.
Str withUserOf(const Str& folder, const Str& place)
{
    const Str known = withoutUser(folder);
    return place.starts_with(known) ? folder + place.substr(known.size()) : place;
}

} // namespace

// Until the end of the scope, what is lost is lost of this file, and not of the one that it is inside.
class LoadSession::FileLoss {
public:
    FileLoss(Loss& loss, std::string_view file)
        : loss_(loss),
          outer_(std::exchange(loss, Loss::None)),
          file_(file)
    {
    }
    ~FileLoss()
    {
        if (loss_ != Loss::None)
            attempt("Remembering an incomplete file", [&] { rememberIncomplete(file_, loss_); });
        loss_ = outer_;
    }
    FileLoss(const FileLoss&) = delete;
    FileLoss& operator=(const FileLoss&) = delete;

private:
    Loss& loss_;
    const Loss outer_;
    const std::string_view file_;
};

std::unique_ptr<QorUniverse> LoadSession::readFile(const Str& address)
{
    if (depth_ == 0)
        files_->models.try_emplace(canonicalName(address));
    const ModelDownloads::File* const file = files_->find(address);
    if (!file)
        return nullptr;
    const std::string_view bytes = file->content.getBytes();
    const FileLoss loss(loss_, bytes);
    const Str folder(directoryOf(file->place));
    auto universe = isBase64(bytes) ? readText(bytes, folder) : readBytes(bytes, folder);
    if (universe)
        tellDamage("The model \"" + file->address + '"');
    if (universe && loss_ == Loss::Damage)
        files_->damagedModels.insert(universe.get());
    if (universe && !universe->getOwnerPasswordHash().empty())
        lose(Loss::Protection);
    return universe;
}

std::unique_ptr<QorUniverse> LoadSession::readText(std::string_view base64)
{
    const FileLoss loss(loss_, base64);
    auto universe = readText(base64, places_.folder);
    if (universe)
        tellDamage("The text of a model");
    return universe;
}

std::unique_ptr<QorUniverse> LoadSession::readText(std::string_view base64, std::string_view folder)
{
    const std::optional<Str> bytes = base64DecodeStart(base64);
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
    if (memory_ < left || bytes > memory_ - left) {
        lose(Loss::Memory);
        throw std::length_error("It takes more memory than this machine can spare");
    }
    memory_ -= bytes;
}

void LoadSession::tellDamage(std::string_view model) const
{
    if (loss_ == Loss::Damage || loss_ == Loss::Pictures)
        qorin::tellDamage(model);
}

std::vector<Str> LoadSession::findInside(std::string_view name, const QorUniverse& outer) const
{
    const Str &folder = outer.getName(), &base = places_.forcedRemotePath;
    std::vector<Str> names, places;
    if (places_.hasUnderscoresForPlus)
        replaceChar(names.emplace_back(name), '+', '_');
    names.emplace_back(name);
    if (!isAddress(name) && unescaped(name) != name) // older versions have cut it out of an address
        names.push_back(unescaped(name));
    for (const Str& file : names)
        for (const Str& place : {resolveStoredPath(file, folder), resolveStoredPath(file, places_.folder),
                                 resolveStoredPath(bareNameOf(file), folder)}) {
            Str path = addressToFetch(withUserOf(places_.folder, place), base);
            const bool isNew = std::ranges::find(places, path) == places.end();
            if (isNew && (isAddress(path) || fileExists(path)))
                places.push_back(std::move(path));
        }
    if (places.empty())
        places.push_back(addressToFetch(absoluteStoredPath(name, folder), base));
    return places;
}

std::optional<std::shared_ptr<QorUniverse>> LoadSession::readInside(const std::vector<Str>& places)
{
    for (const Str& address : places) {
        auto model = readOnce(address);
        // Only who has asked a server knows that it does not have the model there, or not under that name.
        if (!model || *model || !isAddress(address))
            return model;
    }
    return nullptr;
}

bool LoadSession::isDamaged(const QorUniverse& inside) const
{
    return files_ && files_->damagedModels.contains(&inside);
}

FileVersion LoadSession::findVersion(const Str& place) const
{
    return files_ ? files_->findVersion(place) : qorin::findVersion(place);
}

std::optional<std::shared_ptr<QorUniverse>> LoadSession::readOnce(const Str& address)
{
    const Str file = canonicalName(address);
    if (awaited_.contains(file))
        return std::nullopt;
    if (!files_ || depth_ == MaxDepth || !files_->mayHave(address))
        return nullptr;
    const auto [entry, isNew] = files_->models.try_emplace(file);
    std::shared_ptr<QorUniverse>& model = entry->second;
    if (!isNew)
        return model;
    bool isAwaited = false;
    ++depth_;
    attempt("Reading a model inside the one that is opened", [&] {
        try {
            model = readFile(address);
        } catch (const FileOnItsWay&) {
            isAwaited = true;
        }
    });
    --depth_;
    if (isAwaited) {
        files_->models.erase(entry);
        awaited_.insert(file);
        return std::nullopt;
    }
    const bool isToldWhy = isAddress(address) && !files_->find(address);
    files_->forget(address);
    if (model)
        model->setRemoteFileName(address);
    else if (!isToldWhy)
        traceMessage("A model inside the one that is opened cannot be read: " + withoutUser(address));
    return model;
}

} // namespace qorin
