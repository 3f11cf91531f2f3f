// The pictures that a frame needs, of one scene or several. They are read and reduced side by side.
#pragma once

#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

namespace qorin {

class QorPicture;
class QorUniverse;

class PictureBatch {
public:
    // With the models inside it, which hold the texts that have to share the room in memory.
    explicit PictureBatch(std::vector<QorUniverse*> scene = {}) : scene_(std::move(scene)) {}

    // Null is no picture. One that is added more than once gets all that is wanted of it.
    void add(QorPicture* picture, bool wantMips, bool wantBumpMips);

    // What lies at an address is not waited for: see QorPicture. The same goes for what is left when the user
    // presses Escape, or after so many milliseconds and those that go with the size of the files: a catalogue
    // of photographs is there at once, and a few bytes that stand for many pixels hold nobody up.
    static constexpr double LongestWait = 5000;
    void load();

private:
    struct Wants {
        bool mips = false, bumpMips = false;
    };

    std::size_t countTexts();

    const std::vector<QorUniverse*> scene_;
    std::optional<std::size_t> texts_; // in there, once somebody has asked
    std::unordered_map<QorPicture*, Wants> pictures_;
};

} // namespace qorin
