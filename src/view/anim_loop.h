// Plays the animation of the scene from its first frame to the last, and then tells the host. The current
// frame stays what it is, and at the end the scene looks again as that says.
#pragma once

#include "view/procedure.h"

namespace qorin {

class IQorinView;
class QorUniverse;

class AnimLoop final : public Procedure {
public:
    explicit AnimLoop(IQorinView& view);
    ~AnimLoop() override;

    bool step() override;

private:
    QorUniverse& getUniverse() const;

    IQorinView& view_;
    const double start_;
    int steps_ = 0;
};

} // namespace qorin
