// Plays the animation of the scene from its first frame to the last, and then tells the host.
#pragma once

#include "view/anim_playback.h"

namespace qorin {

class AnimLoop final : public AnimPlayback {
public:
    explicit AnimLoop(IQorinView& view);

    bool step() override;

private:
    const double start_;
    int steps_ = 0;
};

} // namespace qorin
