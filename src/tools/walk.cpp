#include "tools/walk.h"

#include "core/angles.h"
#include "render/pick.h"
#include "scene/qor_object.h"
#include "scene/rotation.h"
#include "tools/steered_drag.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qorin {

namespace {

constexpr float FullDeflection = 1000;    // pixels
constexpr float TurningSpeed = Pi / 1500; // in a millisecond
constexpr int MostSteps = 15;             // that one way over the ground is cut into

// How far the surface straight below a point is.
std::optional<float> findDepth(const QorObject* scene, const Vect3& point)
{
    if (!scene)
        return std::nullopt;
    VisuParamsAttributes down;
    down.setPosition(point);
    down.setOrientation({0, Pi / 2, 0});
    down.setFocalLength(camera_limits::FocalLength.high); // a thin ray has little to look through
    const std::optional<Pick> pick =
        pickAt({.object = scene, .camera = &down, .size = {101, 101}, .pixel = {50, 50}});
    return pick ? std::optional(pick->point.z) : std::nullopt;
}

class WalkDrag final : public SteeredDrag {
public:
    WalkDrag(IQorinView& view, PixelPoint press, bool followsGround)
        : SteeredDrag(view, press),
          followsGround_(followsGround)
    {
        const PlayerSettings& settings = view.getApplication().getSettings();
        const float size = sizeOfScene(view.getVisuParams());
        speed_ = settings.maxWalkSpeed > 0 ? settings.maxWalkSpeed : 5e-5f * size;
        eyeHeight_ = settings.walkDistanceToGround > 0 ? settings.walkDistanceToGround : 0.05f * size;
    }

private:
    bool slowsWithSpace() const override { return false; }

    void step(VisuParamsAttributes& camera, Vect2 way, float elapsed) override
    {
        const InputDevices& devices = inputDevices();
        const bool looks = devices.isDown(Button::Right) || devices.isKeyDown(key::Space);
        if (std::exchange(looks_, looks) != looks)
            ahead_ = 0; // or the camera would lurch
        push(sideways_, way.x / FullDeflection);
        push(ahead_, way.y / FullDeflection);

        const float turn = TurningSpeed * elapsed;
        Vect3 angles = camera.getOrientation();
        angles.x -= sideways_ * turn;
        if (looks)
            angles.y = lookUp(angles.y, ahead_ * turn);
        camera.setOrientation(angles);
        if (!looks)
            walk(camera, ahead_ * speed_ * elapsed);
    }

    // No further than straight up or down.
    static float lookUp(float pitch, float angle)
    {
        return std::clamp(std::remainder(pitch - angle, TwoPi), -Pi / 2, Pi / 2);
    }

    void walk(VisuParamsAttributes& camera, float distance)
    {
        const Vect3 forward = transposed(cameraEulerToMatrix({camera.getOrientation().x, 0, 0})).z,
                    from = camera.getPosition(), goal = from + forward * distance;
        camera.setPosition(followsGround_ ? followGround(from, goal) : goal);
    }

    Vect3 followGround(const Vect3& from, const Vect3& goal)
    {
        // Wherever a walk begins, it comes down to the ground, or up.
        const bool isFirst = std::exchange(isFirst_, false);
        const QorObject* const scene = view_.getVisuParams().getObject();
        std::optional<float> depth;
        const auto canStand = [&](const Vect3& place) {
            const std::optional<float> found = findDepth(scene, place);
            if (!found || (!isFirst && std::abs(*found - eyeHeight_) > eyeHeight_ / 4))
                return false;
            depth = found;
            return true;
        };

        const Vect3 way = goal - from;
        const int steps = countSteps(length(way));
        const Vect3 aside = Vect3{-way.y, way.x, 0} / static_cast<float>(steps);
        Vect3 place = from;
        for (int left = steps; left > 0; --left) {
            const Vect3 ahead = place + (goal - place) / static_cast<float>(left);
            const Vect3 ways[] = {ahead, ahead + aside, ahead - aside};
            const auto* const next = std::find_if(std::begin(ways), std::end(ways), canStand);
            if (next == std::end(ways))
                break;
            place = *next;
        }
        return depth ? place + Vect3{0, 0, eyeHeight_ - *depth} : place;
    }

    // A long way is looked at in more places.
    int countSteps(float distance) const
    {
        const float steps = speed_ > 0 ? std::ceil(distance / (2 * speed_)) : 1;
        return static_cast<int>(std::clamp<float>(steps, 1, MostSteps));
    }

    const bool followsGround_;
    float speed_, eyeHeight_;
    float sideways_ = 0, ahead_ = 0;
    bool looks_ = false, isFirst_ = true;
};

class Walk final : public Activity {
public:
    explicit Walk(bool followsGround) : followsGround_(followsGround) {}

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        return std::make_unique<WalkDrag>(view, press, followsGround_);
    }

private:
    const bool followsGround_;
};

} // namespace

std::unique_ptr<Activity> makeWalk() { return std::make_unique<Walk>(true); }
std::unique_ptr<Activity> makeFreeWalk() { return std::make_unique<Walk>(false); }

} // namespace qorin
