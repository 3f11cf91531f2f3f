#include "tools/magnify.h"

#include "platform/pane.h"
#include "tools/camera_tool.h"
#include "tools/under_pointer.h"
#include "workspace/camera_animation.h"
#include "workspace/i_qorin_view.h"

#include <algorithm>
#include <cstdlib>

namespace qorin {

namespace {

constexpr int SmallestFrame = 10; // a smaller one is a slip of the hand

class FrameDrag final : public Drag {
public:
    explicit FrameDrag(PixelPoint press) : from_(press), to_(press) {}

    bool changesScene() const override { return false; }

    void moveTo(IQorinView& view, PixelPoint pointer) override
    {
        to_ = toPane(view, pointer);
        view.setFigures({{Figure::Frame, from_, to_, {}}});
    }

    void end(IQorinView& view, Ending ending) override
    {
        view.setFigures({});
        const int width = std::abs(to_.x - from_.x) + 1, height = std::abs(to_.y - from_.y) + 1;
        if (ending == Dropped && width >= SmallestFrame && height >= SmallestFrame)
            magnify(view, width, height);
    }

private:
    void magnify(IQorinView& view, int width, int height) const
    {
        const PanePlace place = view.getPlace();
        const Vect2 middle = toViewPoint(view, {(from_.x + to_.x + 1) / 2, (from_.y + to_.y + 1) / 2});
        const float steps = std::min(static_cast<float>(place.size.width) / static_cast<float>(width),
                                     static_cast<float>(place.size.height) / static_cast<float>(height));
        VisuParamsX& camera = view.getVisuParams();
        moveCameraWithUndo(view, [&] { shiftPicture(camera, middle); });
        camera.setScale(camera.getScale() * steps / place.pixelRatio);
    }

    const PixelPoint from_;
    PixelPoint to_;
};

class Magnify final : public Activity {
public:
    bool takesClicks() const override { return true; }

    bool click(IQorinView& view, PixelPoint) override
    {
        VisuParamsX& camera = view.getVisuParams();
        camera.setScale(camera.getScale() * (inputDevices().isKeyDown(key::Shift) ? 0.5f : 2.0f));
        return true;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView&, PixelPoint press) override
    {
        return std::make_unique<FrameDrag>(press);
    }
};

} // namespace

std::unique_ptr<Activity> makeMagnify() { return std::make_unique<Magnify>(); }

} // namespace qorin
