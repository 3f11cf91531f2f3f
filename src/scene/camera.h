// Where a view looks from, and how. A plain record: a view keeps one, and copies to compare it with.
//
// Setters keep a value within its limits, and answer whether it changed.
#pragma once

#include "core/vect_math.h"
#include "scene/camera_limits.h"
#include "scene/store.h"

namespace qorin {

class VisuParamsAttributes : public CountedRecord {
public:
    enum StereoMode { CenterEye, LeftEye, RightEye, BothEyes };

    const Vect3& getPosition() const { return position_; }
    const Vect3& getOrientation() const { return orientation_; } // camera angles
    float getFocalLength() const { return focalLength_; }        // for a picture 500 wide
    float getScale() const { return scale_; }                    // zooms where there is no perspective
    float getViewWidth() const { return viewWidth_; }            // how much of the scene the view spans
    bool hasPerspective() const { return perspective_; }
    int getStereoMode() const { return stereoMode_; }
    float getEyesSeparation() const { return eyesSeparation_; }

    bool setPosition(const Vect3& position);
    bool setOrientation(const Vect3& angles);
    bool setFocalLength(float length) { return set(focalLength_, camera_limits::FocalLength.clamp(length)); }
    bool setScale(float scale) { return set(scale_, camera_limits::Scale.clamp(scale)); }
    bool setViewWidth(float width) { return set(viewWidth_, camera_limits::ViewWidth.clamp(width)); }
    bool setPerspective(bool perspective) { return set(perspective_, perspective); }
    bool setStereoMode(int mode) { return set(stereoMode_, mode); }
    bool setEyesSeparation(float distance);

    // What lies nearer than the clip distance is cut away while the front clip is on.
    float getClipDistance() const { return clipDistance_; }
    bool hasFrontClip() const { return frontClip_; }
    bool setClipDistance(float distance)
    {
        return set(clipDistance_, camera_limits::ClipDistance.clamp(distance));
    }
    bool setFrontClip(bool on) { return set(frontClip_, on); }

    // The same focal length told otherwise: in pixels of a picture, or as the angle that one spans.
    float scaledFocalLength(float imageSize) const;
    bool setScaledFocalLength(float imageSize, float pixels);
    float fieldOfView(float imageSize) const;
    bool setFieldOfView(float imageSize, float angle);

    // What resetToDefault brings the focal length back to.
    void setDefaultFocalLength(float length) { store(defaultFocalLength_, length); }
    void resetToDefault();

    // The nearest distance that is drawn of a scene of some size.
    float nearDistance(float sceneSize) const;

    // From the scene to the camera, where the view's width is 500.
    Mat4 viewTransform() const;
    // How long a step in the space of viewTransform is in the scene.
    float unitInScene() const;

    bool operator==(const VisuParamsAttributes&) const = default;

private:
    Vect3 position_{200, 0, 0}, orientation_;
    float focalLength_ = 350, defaultFocalLength_ = 350;
    float scale_ = 1, viewWidth_ = 500;
    float clipDistance_ = 0;
    float eyesSeparation_ = 0.02f;
    int stereoMode_ = CenterEye;
    bool frontClip_ = false, perspective_ = true;
};

} // namespace qorin
