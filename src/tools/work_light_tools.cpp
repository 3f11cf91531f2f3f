#include "tools/work_light_tools.h"

#include "core/angles.h"
#include "scene/lighting.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"
#include "tools/travel_drag.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qorin {

namespace {

WorkLighting& getLighting(IQorinView& view) { return view.getApplication().getUniverse()->workLighting; }

// At the end of its range it turns back as soon as the pointer does, so each step begins where the last one
// has come to.
class WorkLightDrag : public TravelDrag {
protected:
    using TravelDrag::TravelDrag;

    virtual void change(WorkLighting& lighting, Vect2 way) = 0;
    virtual void restore(WorkLighting& lighting) = 0;

    // How far it is from where it began. Rounding keeps it from coming back to the last bit.
    virtual float getWay() const = 0;

private:
    void travel(IQorinView& view, Vect2& way) final
    {
        constexpr float Least = 1e-4f; // a fifth of the smallest step
        change(getLighting(view), std::exchange(way, {}));
        if (getWay() < Least)
            putBack(view);
    }

    void putBack(IQorinView& view) final { restore(getLighting(view)); }
};

class BrightnessDrag final : public WorkLightDrag {
public:
    BrightnessDrag(IQorinView& view, PixelPoint press)
        : WorkLightDrag(view, press, TravelUnit::Exponents),
          start_(getLighting(view).getSaturation())
    {
    }

private:
    void change(WorkLighting& lighting, Vect2 way) override
    {
        exponent_ = std::clamp(exponent_ + way.x + way.y, -1.0f, 1.0f);
        lighting.setSaturation(std::exp(-exponent_));
    }

    void restore(WorkLighting& lighting) override { lighting.setSaturation(start_); }

    float getWay() const override { return std::abs(exponent_ - startExponent_); }

    const float start_, startExponent_ = -std::log(start_);
    float exponent_ = startExponent_;
};

class WorkBrightness final : public Activity {
public:
    bool takesClicks() const override { return true; }

    bool click(IQorinView& view, PixelPoint) override
    {
        changeWithUndo(view.getApplication(), [&] { getLighting(view).setSaturation(1); });
        return true;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        return std::make_unique<BrightnessDrag>(view, press);
    }
};

// Null when there is none. A script may delete it at any time.
QorDirLight* findLight(const WorkLighting& lighting) { return lighting.getLights().getFirst(); }

// The light stays on the side of the scene where x grows. One from the other side comes over at the first
// step.
class LightOrbitDrag final : public WorkLightDrag {
public:
    LightOrbitDrag(IQorinView& view, PixelPoint press, const Vect3& direction)
        : WorkLightDrag(view, press, TravelUnit::Radians),
          start_(direction)
    {
        const Vect3 sun = normalised(direction);
        const float level = std::hypot(sun.x, sun.y);
        latitude_ = clampedAsin(sun.z);
        longitude_ = level < 1e-6f ? 0 : clampedAsin(sun.y / level);
        from_ = getDirection();
    }

private:
    void change(WorkLighting& lighting, Vect2 way) override
    {
        longitude_ = std::clamp(longitude_ + way.x, -Pi / 2, Pi / 2);
        latitude_ = std::clamp(latitude_ + way.y, -Pi / 2, Pi / 2);
        if (QorDirLight* const light = findLight(lighting))
            light->setSunDirection(getDirection());
    }

    void restore(WorkLighting& lighting) override
    {
        if (QorDirLight* const light = findLight(lighting))
            light->setSunDirection(start_);
    }

    // Right above the scene, all longitudes are the same.
    float getWay() const override { return length(getDirection() - from_); }

    Vect3 getDirection() const { return eulerToFrameMatrix({longitude_, latitude_, 0}).x; }

    const Vect3 start_;
    float longitude_, latitude_;
    Vect3 from_; // where it starts from, on this side
};

class WorkLightOrbit final : public Activity {
public:
    bool takesClicks() const override { return true; }

    bool click(IQorinView& view, PixelPoint) override
    {
        QorDirLight* const light = findLight(getLighting(view));
        if (light)
            changeWithUndo(view.getApplication(), [&] { light->setSunDirection({1, 1, 1}); });
        return light;
    }

    std::unique_ptr<Drag> beginDrag(IQorinView& view, PixelPoint press) override
    {
        const QorDirLight* const light = findLight(getLighting(view));
        return light ? std::make_unique<LightOrbitDrag>(view, press, light->getSunDirection()) : nullptr;
    }
};

} // namespace

std::unique_ptr<Activity> makeWorkBrightness() { return std::make_unique<WorkBrightness>(); }
std::unique_ptr<Activity> makeWorkLightOrbit() { return std::make_unique<WorkLightOrbit>(); }

} // namespace qorin
