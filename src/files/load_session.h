// One opening of a model, together with all the models inside it. What they may take is counted here: memory,
// and how deep and how many they are, so that no small file can ask for much.
#pragma once

#include "core/str.h"

#include <cstddef>
#include <set>

namespace qorin {

class QorMultiverse;

// Where the models inside a model are looked for, and those that are there already.
struct ModelSource {
    Str folder, address;
    const QorMultiverse* multiverse = nullptr;
};

class LoadSession {
public:
    explicit LoadSession(const ModelSource& modelSource = {}) : source(modelSource) {}

    const ModelSource source;

    // Call it before memory is made for what a file unpacks to. False when there is none left.
    [[nodiscard]] bool spend(std::size_t bytes)
    {
        if (bytes > budget_)
            return false;
        budget_ -= bytes;
        return true;
    }

private:
    std::size_t budget_ = std::size_t{16} << 30;
};

} // namespace qorin
