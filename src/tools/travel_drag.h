// A drag that only counts how far the pointer goes: it turns a camera, or moves an instance. The pointer is
// hidden meanwhile, and comes back where it was pressed.
#pragma once

#include "tools/activity.h"
#include "tools/pointer_travel.h"

namespace qorin {

class VisuParamsX;

// What a way on the screen is worth to a tool.
enum class TravelUnit {
    Pixels,    // of the picture
    SceneSize, // a distance: 2500 steps cross what the view shows
    Radians,   // for turning
    Exponents, // for what grows by a factor
};

// Across what the view shows, from corner to corner. 0 when it shows nothing.
float sizeOfScene(const VisuParamsX& camera);

class TravelDrag : public Drag {
public:
    void moveTo(IQorinView& view, PixelPoint pointer) final;
    void end(IQorinView& view, Ending ending) final;
    ~TravelDrag() override;

protected:
    TravelDrag(IQorinView& view, PixelPoint press, TravelUnit unit);

    // All the way since the press, to the right and up. What the tool takes away from it does not come again.
    virtual void travel(IQorinView& view, Vect2& way) = 0;

    // For fine work. False for a tool that has another use for the key.
    virtual bool slowsWithSpace() const { return true; }

    // False where it cannot end. Everything is put back then.
    virtual bool drop(IQorinView& /*view*/) { return true; }
    virtual void putBack(IQorinView& view) = 0;

private:
    void showPointer();

    const PixelPoint press_; // on the screen
    const float unit_;
    PointerTravel travel_;
    bool isHidden_ = true;
};

} // namespace qorin
