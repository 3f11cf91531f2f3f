// The pointer over a view while no button is down: it runs the scripts of what it comes onto and leaves,
// looks like a hand where a click would run one, and has the tooltip of what is there.
//
// Asked in every tick, it looks only when the pointer, the camera or the scene has changed.
#pragma once

#include "objects/so.h"
#include "platform/cursor.h"
#include "platform/input_devices.h"
#include "scene/camera.h"

#include <optional>

namespace qorin {

class IQorinView;

class Hover {
public:
    explicit Hover(IQorinView& view) : view_(view) {}

    void moveTo(PixelPoint point) { point_ = point; }
    void leave() { point_.reset(); }

    // The button goes down. Nothing is in the way of what comes of it.
    void interrupt();

    // The cursor is that of the tool.
    void update(Cursor cursor);

private:
    struct Subject {
        std::optional<PixelPoint> point;
        bool runsScripts = false;
        std::uint32_t universe = 0; // its change stamp
        VisuParamsAttributes camera;
        Cursor cursor = Cursor::Arrow;
        bool operator==(const Subject&) const = default;
    };

    void updateCursor(const Subject& subject);
    void runScripts();

    IQorinView& view_;
    std::optional<PixelPoint> point_; // in the pane; none beside it
    std::optional<Subject> seen_;

    // What the scripts have last heard: the pointer is on an instance that has some, or on anything else.
    NodeWatch<SO> instance_;
    bool isOnScene_ = false;
};

} // namespace qorin
