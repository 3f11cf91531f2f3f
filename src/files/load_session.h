// One opening of a model, together with all the models inside it. What they may take is counted here: memory,
// and how deep and how many they are, so that no small file can ask for much.
#pragma once

#include "core/str.h"

#include <cstddef>
#include <map>
#include <memory>
#include <set>

namespace qorin {

class QorUniverse;

class LoadSession {
public:
    // The models inside a model are looked for in the folder, which may be an address.
    explicit LoadSession(std::string_view folder = {}) : folder_(folder) {}

    // Call it before memory is made for what a file unpacks to. False when there is none left.
    [[nodiscard]] bool spend(std::size_t bytes)
    {
        if (bytes > budget_)
            return false;
        budget_ -= bytes;
        return true;
    }

    // Null when there is no model.
    std::unique_ptr<QorUniverse> readFile(const Str& path);
    std::unique_ptr<QorUniverse> readText(std::string_view base64);

    // A model inside another one, by the name that it has there. It is also looked for beside that one, since
    // scenes are sent to others together with what they hold. Each file is read once, and null while that
    // goes on: a model may hold itself.
    std::shared_ptr<QorUniverse> readInside(std::string_view name, const QorUniverse& outer);

private:
    // Here the folder is where the names of pictures start from.
    std::unique_ptr<QorUniverse> readText(std::string_view base64, std::string_view folder);
    std::unique_ptr<QorUniverse> readBytes(std::string_view bytes, std::string_view folder);
    Str fetch(const Str& address);

    const Str folder_;
    std::size_t budget_ = std::size_t{16} << 30;
    std::map<Str, std::shared_ptr<QorUniverse>> models_; // by file
    int depth_ = 0;
    std::set<Str> silentServers_;
};

} // namespace qorin
