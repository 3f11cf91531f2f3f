// The pointer over a view while no button is down: it runs the scripts of what it comes onto and leaves,
// looks like a hand where a click would run one, and has the tooltip of what is there.
//
// Asked in every tick, it looks only when the pointer, the camera or the scene has changed.
#pragma once

#include "platform/input_devices.h"
#include "scene/camera.h"

#include <memory>
#include <optional>

namespace qorin {

class Activity;
class IQorinView;
class SO;

class Hover {
public:
    explicit Hover(IQorinView& view) : view_(view) {}

    void moveTo(PixelPoint point) { point_ = point; }
    void leave() { point_.reset(); }

    // The button goes down, or the view gets another tool. Nothing is in the way of what comes of it.
    void interrupt();

    // The tool of the view has its own cursor and tooltips. Null when there is none.
    void update(const std::shared_ptr<const Activity>& tool);

private:
    struct Subject {
        std::optional<PixelPoint> point;
        bool runsScripts = false;
        std::uint32_t universe = 0; // its change stamp
        VisuParamsAttributes camera;
        bool operator==(const Subject&) const = default;
    };

    void updateCursor(const Subject& subject, const Activity* tool);
    void runScripts();
    bool hasComeOnto(const SO* instance);

    IQorinView& view_;
    std::optional<PixelPoint> point_; // in the pane; none beside it
    std::optional<Subject> seen_;

    // When scripts have last heard: where the pointer was, and what the view showed.
    std::optional<PixelPoint> heardAt_;
    std::uint64_t heardOf_ = 0; // the object's identity, which is the same after an undo
};

} // namespace qorin
