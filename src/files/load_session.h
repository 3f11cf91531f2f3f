// One opening of a model, together with all the models inside it. What they may take is counted here: memory,
// and how deep and how many they are, so that no small file can ask for much.
#pragma once

#include "files/host_wait.h"
#include "files/model_places.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <memory>
#include <stdexcept>

namespace qorin {

class ModelDownloads;
class QorUniverse;

// Where a model inside another one is, by the name that it has there. It is also looked for beside that one,
// since scenes are sent to others together with what they hold.
Str findModelInside(std::string_view name, const ModelPlaces& places, std::string_view folderOfOuter);

class LoadSession {
public:
    // Waits for the models inside from servers, unless they come in the background.
    explicit LoadSession(ModelPlaces places = {}, ModelDownloads* background = nullptr)
        : places_(std::move(places)),
          background_(background)
    {
    }

    // Small files may hold much, as a thousand equal products on their shelves. But what a file takes follows
    // what is there of it, and not what it claims.
    void allowFor(std::size_t fileSize) { budget_ = std::min(budget_ + 1000 * fileSize, MostMemory); }

    // Call it before memory is made for what a file holds. False when there is none left.
    [[nodiscard]] bool spend(std::size_t bytes)
    {
        if (bytes > budget_)
            return false;
        budget_ -= bytes;
        return true;
    }

    // For whoever cannot go on without the memory.
    void spendOrThrow(std::size_t bytes)
    {
        if (!spend(bytes))
            throw std::length_error("The model takes too much memory for its size");
    }

    // Null when there is no model. What has been downloaded lies at the address, the `origin`.
    std::unique_ptr<QorUniverse> readFile(const Str& path, const Str& origin);
    std::unique_ptr<QorUniverse> readText(std::string_view base64);

    // A model inside another one, by the name that it has there. Each file is read once, and null while that
    // goes on: a model may hold itself.
    std::shared_ptr<QorUniverse> readInside(std::string_view name, const QorUniverse& outer);
    Str findInside(std::string_view name, const QorUniverse& outer) const;

private:
    // The folder is where the names of pictures start from.
    std::unique_ptr<QorUniverse> readText(std::string_view base64, std::string_view folder);
    std::unique_ptr<QorUniverse> readBytes(std::string_view bytes, std::string_view folder);
    std::shared_ptr<QorUniverse> readOnce(const Str& path);
    Str fetch(const Str& address);

    const ModelPlaces places_;
    ModelDownloads* const background_;
    static constexpr std::size_t MostMemory = std::size_t{16} << 30;
    std::size_t budget_ = std::size_t{1} << 29;
    std::map<Str, std::shared_ptr<QorUniverse>> models_; // by file
    int depth_ = 0;
    HostWait hostWait_;
};

} // namespace qorin
