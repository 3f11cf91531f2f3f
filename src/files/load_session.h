// One reading of a model, together with all the models inside it. What they may take is counted here: memory,
// and how deep and how many they are.
//
// Whatever may be built and saved may be opened, and a small file may rightly hold much: pictures of one
// colour, or a thousand equal products. So the measure is the memory that this machine can spare.
#pragma once

#include "files/incomplete_files.h"
#include "files/model_places.h"
#include "os/memory.h"
#include "os/shared_files.h"

#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace qorin {

class ModelDownloads;
class QorUniverse;

class LoadSession {
public:
    // A model of the largest size is a third longer as text.
    static constexpr std::size_t MaxModelSize = std::numeric_limits<std::int32_t>::max(),
                                 MaxFileSize = MaxModelSize / 3 * 4 + 4;

    // Null stands for none, and then there are no models inside.
    explicit LoadSession(ModelPlaces places = {}, ModelDownloads* files = nullptr,
                         std::size_t memory = getSpareMemory())
        : places_(std::move(places)),
          files_(files),
          forSceneItself_(memory / 3),
          memory_(memory)
    {
    }

    // Call it before memory is made for what a file holds, and only for what is really there of it. Throws
    // std::length_error when there is none left. That ends the reading of one model, and those around it do
    // without.
    void spend(std::size_t bytes) { take(bytes, depth_ == 0 ? 0 : forSceneItself_); }

    // The same for what a model can do without.
    void spendOnPicture(std::size_t bytes) { take(bytes, forSceneItself_); }

    // A part of the file that is read is not in its model. The first reason counts, but for pictures.
    void lose(Loss reason) { loss_ = loss_ == Loss::None || loss_ == Loss::Pictures ? reason : loss_; }

    // Null when there is no model. Throws FileOnItsWay while it, or one inside it, cannot be read yet.
    std::unique_ptr<QorUniverse> readFile(const Str& address);
    std::unique_ptr<QorUniverse> readText(std::string_view base64);

    // Where a model inside another one may be, by the name that it has there; the likeliest place first, and
    // always one. The folder of the outer model counts before that of the host, from where the names in older
    // files and in texts start.
    std::vector<Str> findInside(std::string_view name, const QorUniverse& outer) const;

    // The model in the first of these places that has one; nothing while it is on its way. Each file is read
    // once, and null while that goes on: a model may hold itself.
    std::optional<std::shared_ptr<QorUniverse>> readInside(const std::vector<Str>& places);

    // Whether that model lacks more than pictures.
    bool isDamaged(const QorUniverse& inside) const;

    // See ModelDownloads.
    FileVersion findVersion(const Str& place) const;

private:
    // The folder is where the names of pictures start from.
    std::unique_ptr<QorUniverse> readText(std::string_view base64, std::string_view folder);
    std::unique_ptr<QorUniverse> readBytes(std::string_view bytes, std::string_view folder);
    std::optional<std::shared_ptr<QorUniverse>> readOnce(const Str& address);
    void take(std::size_t bytes, std::size_t left);
    void tellDamage(std::string_view model) const;

    const ModelPlaces places_;
    ModelDownloads* const files_;

    // What pictures and models inside leave over, so that they never cost the scene around them.
    const std::size_t forSceneItself_;
    // It never grows again, or a file could have the same memory filled a thousand times.
    std::size_t memory_;

    std::set<Str> awaited_; // models that have more inside them than has come
    int depth_ = 0;

    class FileLoss;
    Loss loss_ = Loss::None;
};

} // namespace qorin
