// Something that a view does over many frames, a step in each tick. It ends when it is deleted.
#pragma once

namespace qorin {

class Procedure {
public:
    virtual ~Procedure() = default;

    // False when that was the last one.
    virtual bool step() = 0;

    // The user only watches: the mouse moves nothing until it ends, which it also does when he presses
    // Escape.
    virtual bool isFilm() const { return false; }
};

} // namespace qorin
