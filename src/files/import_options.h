// What the user wants of models that other programs have made. A player has a record for each format, and
// hands both to whoever opens such a file (files/model_import.h).
#pragma once

#include "core/angles.h"
#include "core/range.h"

namespace qorin {

class ImportOptions {
public:
    // Faces are drawn from both sides: few programs care which one is the outside.
    bool getTwoSidedFaces() const { return twoSidedFaces_; }
    void setTwoSidedFaces(bool twoSided) { twoSidedFaces_ = twoSided; }

    // Faces that bend by less than the angle, in radians, look like one round surface.
    bool getAutoSmoothing() const { return autoSmoothing_; }
    void setAutoSmoothing(bool smooth) { autoSmoothing_ = smooth; }
    float getSmoothingAngle() const { return smoothingAngle_; }
    void setSmoothingAngle(float angle) { smoothingAngle_ = Range{0, Pi}.clamp(angle); }

    // The middle of the scene comes to lie at the origin.
    bool getCenterScene() const { return centerScene_; }
    void setCenterScene(bool center) { centerScene_ = center; }

    // Triangles become quadrilaterals where they can.
    bool getMergeTriangles() const { return mergeTriangles_; }
    void setMergeTriangles(bool merge) { mergeTriangles_ = merge; }

    // Faces that share an edge look to the same side.
    bool getUnifyNormals() const { return unifyNormals_; }
    void setUnifyNormals(bool unify) { unifyNormals_ = unify; }

protected:
    // How far a format can be trusted to say such things itself.
    enum class Trust { Faces, Nothing };
    explicit ImportOptions(Trust trust)
        : twoSidedFaces_(trust == Trust::Nothing),
          autoSmoothing_(trust == Trust::Nothing),
          unifyNormals_(trust == Trust::Nothing)
    {
    }

private:
    bool twoSidedFaces_, autoSmoothing_, unifyNormals_;
    bool centerScene_ = false, mergeTriangles_ = true;
    float smoothingAngle_ = Pi / 3;
};

class DXFImportOptions : public ImportOptions {
public:
    DXFImportOptions() : ImportOptions(Trust::Nothing) {}

    // Of the pieces that circles and arcs are made of, in radians.
    float getArcsAngle() const { return arcsAngle_; }
    void setArcsAngle(float angle) { arcsAngle_ = Range{toRadians(1), toRadians(90)}.clamp(angle); }

private:
    float arcsAngle_ = toRadians(10);
};

class ThreeDSImportOptions : public ImportOptions {
public:
    ThreeDSImportOptions() : ImportOptions(Trust::Faces) {}

    // Meshes that the file has mirrored are turned the right way round again.
    bool getFixBadParity() const { return fixBadParity_; }
    void setFixBadParity(bool fix) { fixBadParity_ = fix; }

    // Of the symbols of lights, as a part of the scene's size.
    float getLightsSize() const { return lightsSize_; }
    void setLightsSize(float size) { lightsSize_ = Range{0.001f, 1}.clamp(size); }

private:
    bool fixBadParity_ = true;
    float lightsSize_ = 0.05f;
};

} // namespace qorin
