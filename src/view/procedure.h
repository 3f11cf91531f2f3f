// Something that a view does over many frames, a step in each tick. It ends when it is deleted.
#pragma once

namespace qorin {

class Procedure {
public:
    virtual ~Procedure() = default;

    // False when that was the last one.
    virtual bool step() = 0;
};

} // namespace qorin
