#include "render/frame_lights.h"

#include "core/function.h"
#include "platform/work_limit.h"
#include "scene/camera.h"
#include "scene/lighting.h"
#include "scene/qor_light_source.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

constexpr float Endless = 1e20f;

Vect3 colorOf(const QorColor* color) { return color ? color->getRGB() : Vect3{1, 1, 1}; }

void copy(float (&to)[3], const Vect3& from) { std::copy_n(&from.x, 3, to); }

const FunctionTable& angles()
{
    static const FunctionTable table([](float cosine) { return std::acos(std::clamp(cosine, -1.0f, 1.0f)); },
                                     RealLights::AngleCount, {-1, 1});
    return table;
}

} // namespace

Mat4 cameraTransform(const VisuParamsAttributes& camera)
{
    const Mat4 transform = camera.viewTransform();
    const float scale = camera.hasPerspective() ? 1 : camera.getScale();
    return {transform.linear * scale, transform.origin * scale};
}

WorkLights collectWorkLights(const WorkLighting& lighting, const Mat4& toCamera)
{
    WorkLights lights;
    lights.ambient = lighting.getAmbientIntensity() / lighting.getSaturation();
    lights.reflections = lighting.getReflections();
    const auto add = [&](const Vect3& vector) {
        const Vect3 direction = normalised(vector * toCamera.linear);
        const float strength = length(vector) / lighting.getSaturation();
        copy(lights.directions[lights.count], direction);
        copy(lights.vectors[lights.count], direction * strength);
        lights.strengths[lights.count++] = strength;
    };
    if (lighting.isLitByDefault())
        add(normalised(WorkLighting::DefaultSunDirection) * lighting.getDefaultIntensity());
    for (const QorDirLight& light : lighting.getLights())
        if (lights.count < WorkLights::Most)
            add(light.lightVector());
    return lights;
}

void RealLightCollector::collect(const QorObject& root, const Mat4& toCamera, const WorkLimit& limit,
                                 FrameData& frame)
{
    limit_ = &limit;
    const RealLighting& lighting = root.getUniverse()->realLighting;
    toCamera_ = toCamera;
    lengthScale_ = length(toCamera.linear.x);
    brightness_ = 1 / lighting.getSaturation();
    castsShadows_ = lighting.hasShadowCasting();

    found_ = {};
    lights_.clear();
    const float radius = root.computeBox(false).cornerRadius();
    for (const QorRealDirLight& sun : lighting.getLights())
        addSun(sun, radius);
    const std::size_t sunCount = lights_.size();
    addLamps(root, {}, {});
    finish();

    copy(found_.ambient, lighting.ambientLight());
    found_.reflections = lighting.getReflections();
    if (lighting.hasFog()) {
        copy(found_.fogColor, colorOf(lighting.getFogColor()));
        frame.fogDensity = 1 / (lighting.getFogDistance() * lengthScale_);
    }
    if (std::any_of(lights_.begin(), lights_.end(),
                    [](const RealLight& light) { return light.castsShadows; }))
        found_.casters = casters_.build(root, toCamera, limit);
    found_.knownSuns = std::min(static_cast<std::uint32_t>(sunCount), RealLights::FewSuns);
    found_.arePlain = lights_.size() == found_.knownSuns && !lighting.hasFog();
    frame.realLights = &found_;
}

// A sun is a spot far outside the scene. The cone grows with its aperture, so a small one leaves the edges of
// the scene darker than the middle.
void RealLightCollector::addSun(const QorRealDirLight& sun, float sceneRadius)
{
    const float distance = (sun.getDistance() * 50 + 1) * sceneRadius;
    const float reach = (std::exp((sun.getAperture() + 0.08f) * 5) - 1) * sceneRadius;
    const Vect3 direction = normalised(sun.getSunDirection());

    RealLight light{};
    light.range = Endless;
    light.inverseFade = 1 / Endless;
    light.constant = 1;
    light.isSpot = light.hasFalloff = true;
    copy(light.axis, normalised(direction * toCamera_.linear));
    light.inverseConeAngle = 2 / std::min(Pi, 2.34f * std::atan2(reach, distance));
    light.castsShadows = castsShadows_ && sun.castsShadows();
    light.softness = sun.getSoftening();
    add(light, direction * distance, colorOf(sun.getColor()) * sun.getIntensity());
}

void RealLightCollector::addLamps(const QorObject& object, const Mat4& toScene, const Mat4& holderToScene)
{
    if (!object.hasLightSource() || limit_->isOver())
        return;
    if (const QorLightSource* const lamp = object.getLightSource(); lamp && lamp->isEnabled())
        addLamp(*lamp, toScene, holderToScene);
    for (const PlacedInstance& placed : object.getPlacedInstances())
        addLamps(*placed.object, placed.matrix * toScene, toScene);
}

void RealLightCollector::addLamp(const QorLightSource& lamp, const Mat4& toScene, const Mat4& holderToScene)
{
    const QorLightSource::Attenuation& attenuation = lamp.getAttenuation();
    const float sum = attenuation.constant + attenuation.linear + attenuation.quadratic,
                share = sum > 1e-20f ? 1 / sum : 1;
    // The size of the lamp's own instance is that of the thing that one sees.
    const float scale = length(normalised(Vect3{1, 1, 1}) * holderToScene.linear) * lengthScale_;

    RealLight light{};
    light.range = attenuation.range * scale;
    light.inverseFade =
        1 / (light.range - std::min(0.999f * light.range, attenuation.noAttenuationRange * scale));
    light.constant = attenuation.constant * share;
    light.linear = attenuation.linear * share;
    light.quadratic = attenuation.quadratic * share;
    light.isSpot = lamp.isDirectional();
    light.hasFalloff = lamp.hasFalloff();
    copy(light.axis, -normalised(toScene.linear.z * toCamera_.linear));
    light.inverseConeAngle = 2 / lamp.getAperture();
    light.castsShadows = castsShadows_ && lamp.castsShadows();
    light.softness = lamp.getSoftness();

    const Vect3 color = colorOf(lamp.getColor()) * lamp.getIntensity();
    const QorLightSource::Extent& extent = lamp.getExtent();
    if (!light.isSpot || !extent.isOn)
        return add(light, toScene.origin, color);

    // A grid of small lamps. Its sides are the squares of the extent, and stored models are lit by that.
    constexpr int Side = 3;
    const Vect3 across = toScene.linear.x * (extent.size.x * extent.size.x),
                up = toScene.linear.y * (extent.size.y * extent.size.y);
    for (int column = 0; column < Side; ++column) {
        for (int row = 0; row < Side; ++row) {
            const auto place = [](int step) { return static_cast<float>(step) / (Side - 1) - 0.5f; };
            add(light, toScene.origin + across * place(column) + up * place(row), color / (Side * Side));
        }
    }
}

void RealLightCollector::add(RealLight light, const Vect3& position, const Vect3& color)
{
    ++found_.count;
    if (!(light.range > 0))
        return;
    copy(light.position, position * toCamera_);
    copy(light.scenePosition, position);
    copy(light.color, color * brightness_);
    if (limit_->take(sizeof(RealLight)))
        lights_.push_back(light);
}

void RealLightCollector::finish()
{
    found_.leastLight = found_.count > 0 ? 0.001f / static_cast<float>(found_.count) : 0;
    found_.count = static_cast<std::uint32_t>(lights_.size());
    found_.lights = lights_.data();
    found_.angles = angles().samples();
    for (std::vector<float>& places : places_)
        places.assign((lights_.size() + 7) / 8 * 8, -1);
    for (std::size_t i = 0; i < lights_.size(); ++i) {
        for (int axis = 0; axis < 3; ++axis)
            places_[axis][i] = lights_[i].position[axis];
        places_[3][i] = lights_[i].range * lights_[i].range;
    }
    found_.x = places_[0].data();
    found_.y = places_[1].data();
    found_.z = places_[2].data();
    found_.squaredRange = places_[3].data();
}

} // namespace qorin
