#include "tools/natural_move.h"

#include "tools/approach.h"
#include "tools/camera_tool.h"
#include "tools/under_pointer.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <cmath>
#include <numbers>

namespace qorin {

namespace {

// Where the camera will stand in the end, and in which direction it goes there.
struct Target {
    Vect3 place;
    Vect3 direction; // of length 1
};

Target findTarget(const VisuParamsAttributes& camera, const Vect3& pressed, float nearest)
{
    const Vect3 eye = camera.getPosition(), ahead = getAxes(camera).z, way = pressed - eye;
    // Straight before it, so that it ends in the middle of the picture, unless that means to go sideways.
    const Vect3 before = pressed - ahead * nearest, there = before - eye;
    const float distance = length(there);
    if (dot(there, ahead) >= distance / std::numbers::sqrt2_v<float> && distance > 0)
        return {before, there / distance};
    const Vect3 direction = normalised(way);
    // Who is nearer already stays there.
    return {length(way) > nearest ? pressed - direction * nearest : eye, direction};
}

Target findTarget(IQorinView& view, const std::optional<Pick>& pick)
{
    const VisuParamsX& camera = view.getVisuParams();
    const float nearest = view.getApplication().getSettings().naturalMoveRange.x;
    if (pick)
        return findTarget(camera, toScene(camera, *pick), nearest);
    const Vect3 ahead = getAxes(camera).z;
    const QorObject* const object = camera.getObject();
    const float middle = object ? dot(object->getBox().center() - camera.getPosition(), ahead) : 1;
    return {camera.getPosition() + ahead * std::max(nearest, middle), ahead};
}

class NaturalMoveDrag final : public CameraDrag {
public:
    NaturalMoveDrag(IQorinView& view, PixelPoint press, const Target& target)
        : CameraDrag(view, press, TravelUnit::Pixels),
          target_(target),
          approach_(makeApproach(view, target))
    {
    }

private:
    static Approach makeApproach(IQorinView& view, const Target& target)
    {
        // A target may be farther away than the user shall go.
        const float distance = length(target.place - view.getVisuParams().getPosition());
        return {distance, std::max(distance, view.getApplication().getSettings().naturalMoveRange.y)};
    }

    Vect2 limit(Vect2 way) const override { return {way.x, approach_.limit(way.y)}; }

    void move(VisuParamsAttributes& camera, const VisuParamsAttributes&, Vect2 way) override
    {
        camera.setPosition(target_.place - target_.direction * approach_.distanceAfter(way.y));
    }

    const Target target_;
    const Approach approach_;
};

// The scale grows evenly from a tenth to ten. One that is beyond does not leap there.
class NaturalZoomDrag final : public CameraDrag {
public:
    // To the right and up in the picture.
    NaturalZoomDrag(IQorinView& view, PixelPoint press, Vect2 offset)
        : CameraDrag(view, press, TravelUnit::Pixels),
          offset_(offset),
          scale_(view.getVisuParams().getScale()),
          smallest_(std::min(scale_, 0.1f)),
          largest_(std::max(scale_, 10.0f))
    {
    }

private:
    float wayTo(float scale) const { return (scale - scale_) * Approach::Way / (largest_ - smallest_); }

    Vect2 limit(Vect2 way) const override
    {
        return {way.x, std::clamp(way.y, wayTo(smallest_), wayTo(largest_))};
    }

    void move(VisuParamsAttributes& camera, const VisuParamsAttributes& start, Vect2 way) override
    {
        camera.setScale(scale_ + way.y / Approach::Way * (largest_ - smallest_));
        const float part = std::clamp(way.y / (wayTo(largest_) + 0.001f), 0.0f, 1.0f),
                    slid = std::log1p(part * std::expm1(4.5f)) / 4.5f; // most of it at the beginning
        VisuParamsAttributes moved = start;
        shiftPicture(moved, offset_ * slid);
        camera.setPosition(moved.getPosition());
    }

    const Vect2 offset_;
    const float scale_, smallest_, largest_;
};

class NaturalMove final : public Activity {
public:
    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        // Who begins downwards wants to see more, and not a place.
        const bool goesBack = inputDevices().pointer().y > toScreen(view, press).y;
        const std::optional<Pick> pick = goesBack ? std::nullopt : pickUnder(view, press);
        if (view.getVisuParams().hasPerspective())
            return std::make_unique<NaturalMoveDrag>(view, press, findTarget(view, pick));
        return std::make_unique<NaturalZoomDrag>(view, press, pick ? toViewPoint(view, press) : Vect2());
    }
};

} // namespace

std::unique_ptr<Activity> makeNaturalMove() { return std::make_unique<NaturalMove>(); }

} // namespace qorin
