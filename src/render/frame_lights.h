// The lights of a frame, brought from the scene into the camera's space.
#pragma once

#include "core/vect_math.h"
#include "render/frame_data.h"
#include "render/real_lights.h"
#include "render/shadow_casters.h"

#include <vector>

namespace qorin {

class QorLightSource;
class QorObject;
class QorRealDirLight;
class VisuParamsAttributes;
class WorkLighting;

// From the scene into the space in which samples lie, see SampleBlock.
Mat4 cameraTransform(const VisuParamsAttributes& camera);

WorkLights collectWorkLights(const WorkLighting& lighting, const Mat4& toCamera);

// The suns of the realistic lighting, the lamps in an object and all that it holds, and what casts shadows.
// Keeps its memory from frame to frame.
class RealLightCollector {
public:
    // What the frame gets holds until the next call. When the limit is over, what has been found is all.
    void collect(const QorObject& root, const Mat4& toCamera, const WorkLimit& limit, FrameData& frame);

private:
    void addSun(const QorRealDirLight& sun, float sceneRadius);
    void addLamps(const QorObject& object, const Mat4& toScene, const Mat4& holderToScene);
    void addLamp(const QorLightSource& lamp, const Mat4& toScene, const Mat4& holderToScene);
    void add(RealLight light, const Vect3& position, const Vect3& color);
    void finish();

    const WorkLimit* limit_ = nullptr; // only while it collects
    Mat4 toCamera_;
    float lengthScale_ = 1; // of the camera's space
    float brightness_ = 1;  // a factor on every light
    bool castsShadows_ = false;

    RealLights found_;
    std::vector<RealLight> lights_;
    std::vector<float> places_[4]; // x, y, z and the square of the range
    ShadowCasterTree casters_;
};

} // namespace qorin
