// What is drawn behind a scene.
#pragma once

#include "core/range.h"
#include "scene/uni_node.h"

namespace qorin {

class QorColor;
class QorPicture;

class QorBackgroundSettings : public Refresher {
public:
    enum Style { PlainColor, Picture, CubeMap };

    explicit QorBackgroundSettings(Refresher& universe) { setParent(&universe); }

    Style getStyle() const { return style_; }
    QorColor* getColor() const;
    QorPicture* getPicture() const;
    bool hasPictureInterpolation() const { return pictureInterpolation_; }
    void setStyle(Style style) { set(style_, style); }
    void setColor(QorColor* color);
    // The picture may be one of another player's universe.
    void setPicture(QorPicture* picture);
    void setPictureInterpolation(bool on) { set(pictureInterpolation_, on); }

    // A plain background with a colour of its own. The one that it takes the place of goes when nothing else
    // uses it.
    void showColor(const Vect3& rgb);

    // The picture in a file. The one that it takes the place of goes when nothing else uses it. A picture
    // that cannot be loaded changes nothing here, and is left in the universe. One from a server shows when
    // it has come. Answers whether it is the picture now.
    bool showPicture(std::string_view fileName);

    // A plane at some depth in front of the camera. Files know a second kind of it; only one is on at a time.
    bool hasBackPlane() const { return backPlane_; }
    bool hasBackPlaneVariant() const { return backPlaneVariant_; }
    float getBackPlaneDepth() const { return backPlaneDepth_; }
    float getBackPlaneLuminosity() const { return backPlaneLuminosity_; }
    void setBackPlane(bool on);
    void setBackPlaneVariant(bool on);
    void setBackPlaneDepth(float depth) { set(backPlaneDepth_, Range{1e-12f, 1e12f}.clamp(depth)); }
    void setBackPlaneLuminosity(float luminosity)
    {
        set(backPlaneLuminosity_, Range{0, 1}.clamp(luminosity));
    }

    // Kept for model files.
    Vect2 getOffset() const { return offset_; }
    void setOffset(Vect2 offset);

    void visitReferences(const LinkVisitor& visit);

private:
    Style style_ = PlainColor;
    NodeRef<QorColor> color_{*this};
    NodeRef<QorPicture> picture_{*this};
    bool pictureInterpolation_ = true;
    bool backPlane_ = false, backPlaneVariant_ = false;
    float backPlaneDepth_ = 1000, backPlaneLuminosity_ = 0.5f;
    Vect2 offset_{50, 50};
};

} // namespace qorin
