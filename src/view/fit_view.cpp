#include "view/fit_view.h"

#include "core/trace.h"
#include "platform/work_limit.h"
#include "render/frame_view.h"
#include "scene/camera.h"
#include "scene/qor_object.h"
#include "scene/rotation.h"
#include "view/screen_extent.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace qorin {

namespace {

constexpr int Steps = 20;           // each half as long as the one before
constexpr double LongestFit = 1000; // milliseconds

class ViewFitter {
public:
    ViewFitter(const VisuParamsAttributes& camera, const QorObject& object, PictureSize size,
               const FitOptions& options)
        : camera_(camera),
          size_(size),
          options_(options),
          box_(object.computeBox(options.withLights)),
          diagonal_(box_.size() == Vect3() ? 1 : length(box_.size())),
          axes_(transposed(cameraEulerToMatrix(camera.getOrientation()))),
          measure_(object, options.withLights, limit_)
    {
    }

    const VisuParamsAttributes& fit()
    {
        if (!box_.valid())
            return camera_;
        moveAndScale();
        if (limit_.hasStopped())
            traceMessage("The view fits the scene only roughly, which takes too long to measure");
        return camera_;
    }

private:
    void moveAndScale()
    {
        if (camera_.hasPerspective()) {
            findDistance();
            center(&Vect2::x, axes_.x);
            center(&Vect2::y, axes_.y);
        } else {
            findScale();
        }
    }

    Vect2 getRoom() const
    {
        return Vect2{static_cast<float>(size_.width), static_cast<float>(size_.height)} *
               (options_.isExact ? 1 : 0.99f);
    }

    ScreenExtent measure()
    {
        // Each search begins where the one before has ended.
        if (!seen_ || seenFrom_ != camera_.getPosition()) {
            const FrameView view = makeFrameView(camera_, size_, box_);
            seen_ = measure_.measure(getPictureTransform(camera_, view), view.isParallel);
            seenFrom_ = camera_.getPosition();
        }
        return *seen_;
    }

    ScreenExtent measureOutermost() const
    {
        const FrameView view = makeFrameView(camera_, size_, box_);
        return measure_.measureOutermost(getPictureTransform(camera_, view), view.isParallel);
    }

    void findDistance()
    {
        const auto side = static_cast<float>(std::max(1, std::min(size_.width, size_.height)));
        const float focalLength = camera_.scaledFocalLength(static_cast<float>(size_.width)),
                    distance = 2 * diagonal_ * focalLength / side;
        camera_.setPosition(box_.center() - axes_.z * distance);
        const Vect3 start = camera_.getPosition();
        const Vect2 room = getRoom();
        const auto goTo = [&](float way) { camera_.setPosition(start + axes_.z * way); };
        // Whoever goes less far sees all, and whoever goes farther does not.
        float allSeen = std::numeric_limits<float>::lowest(), tooFar = distance;
        const auto lookAtAll = [&](float way) {
            goTo(way);
            const Vect2 seen = withLeastSize(measure().size(), focalLength / (distance - way));
            const bool isSeen = room.x > seen.x && room.y > seen.y;
            (isSeen ? allSeen : tooFar) = way;
            return isSeen;
        };
        const auto seesOutermost = [&](float way) {
            goTo(way);
            const Vect2 seen = measureOutermost().size();
            const bool isSeen = room.x > seen.x && room.y > seen.y;
            if (!isSeen)
                tooFar = way;
            return isSeen;
        };
        // Answers the last way that was tried, and keeps the longest one from which all seems to be seen.
        float farthest = 0;
        const auto search = [&](const auto& sees) {
            farthest = allSeen;
            float way = 0, next = 0, step = distance / 2;
            for (int i = 0; i < Steps; ++i, step /= 2) {
                way = next;
                const bool isSeen = way <= allSeen || (way < tooFar && sees(way));
                if (isSeen)
                    farthest = std::max(farthest, way);
                next += isSeen ? step : -step;
            }
            return way;
        };
        lookAtAll(0);
        // The steps look at few things, and at all others only where they come to an end.
        constexpr int Rounds = 4;
        for (int round = 0; round < Rounds; ++round) {
            const float way = search(seesOutermost);
            if (farthest == allSeen)
                return goTo(way);
            lookAtAll(farthest);
        }
        goTo(search(lookAtAll)); // few things do not tell how far it is, as when all is hidden
    }

    void center(float Vect2::*coordinate, const Vect3& axis)
    {
        constexpr float NearEnough = 0.5f; // pixels
        const Vect3 start = camera_.getPosition();
        float way = 0, step = diagonal_;
        for (int i = 0; i < Steps; ++i, step /= 2) {
            camera_.setPosition(start + axis * way);
            const float offset = measure().center().*coordinate;
            if (std::abs(offset) < NearEnough)
                return;
            way += offset > 0 ? step : -step;
        }
    }

    // What is seen grows with the scale, so one look at it tells all.
    void findScale()
    {
        camera_.setPosition(box_.center() - axes_.z * (2 * diagonal_));
        camera_.setScale(1);
        const ScreenExtent extent = measure();
        const float unit = length(camera_.viewTransform().linear.x); // pixels
        const Vect2 offset = extent.center() / unit;
        camera_.setPosition(camera_.getPosition() + axes_.x * offset.x + axes_.y * offset.y);
        const Vect2 room = getRoom(), seen = withLeastSize(extent.size(), unit);
        camera_.setScale(std::min(room.x / seen.x, room.y / seen.y));
    }

    // `unit` is how many pixels one of the scene has. Nothing can make a point fill the picture, nor a line
    // that the camera looks along: they take the room of one that is seen from the side.
    Vect2 withLeastSize(Vect2 seen, float unit) const
    {
        constexpr float Noise = 1e-4f;
        const float whole = diagonal_ * unit,
                    least = std::max(seen.x, seen.y) > Noise * whole ? Noise * whole : whole;
        return {std::max(seen.x, least), std::max(seen.y, least)};
    }

    VisuParamsAttributes camera_;
    const PictureSize size_;
    const FitOptions options_;
    const Box3 box_;
    const float diagonal_; // of a single point, one unit
    const Mat3 axes_;      // of the camera, in the scene: to the right, up, and away from the eye
    const WorkLimit limit_{LongestFit};
    ScreenMeasure measure_;
    std::optional<ScreenExtent> seen_; // last
    Vect3 seenFrom_;
};

} // namespace

void fitView(VisuParamsAttributes& camera, const QorObject& object, PictureSize size,
             const FitOptions& options)
{
    const VisuParamsAttributes fitted = ViewFitter(camera, object, size, options).fit();
    camera.setPosition(fitted.getPosition());
    camera.setScale(fitted.getScale());
}

} // namespace qorin
