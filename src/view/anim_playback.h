// What plays the animation of a scene, frame by frame. Its current frame stays what it is, and at the end the
// scene looks again as that says.
#pragma once

#include "view/procedure.h"

namespace qorin {

class IQorinView;
class QorAnimation;

class AnimPlayback : public Procedure {
public:
    explicit AnimPlayback(IQorinView& view) : view_(view) {}
    ~AnimPlayback() override;

protected:
    QorAnimation& getAnimation() const;
    void showFrame(double frame);

    IQorinView& view_;
};

} // namespace qorin
