// The pictures that a frame needs, of one scene or several. They are read and reduced side by side.
#pragma once

#include <unordered_map>

namespace qorin {

class QorPicture;

class PictureBatch {
public:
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
    std::unordered_map<QorPicture*, Wants> pictures_;
};

} // namespace qorin
