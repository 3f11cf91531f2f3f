// Turns a number from 0 to 1, as a procedural texture computes it, into a colour. A map is a row of strips
// without gaps, each of which blends from one colour to another.
#pragma once

#include "scene/point_lanes.h"
#include "scene/qor_color.h"

namespace qorin {

class QorColorMap;

// One strip of a map. Its ends lie from 0 to 1; moving one moves the neighbours along, so that strips stay
// contiguous and none is turned around.
class ColorStrip : public Node {
public:
    ColorStrip(QorColorMap& map, float start, float end, QorColor* startColor = nullptr,
               QorColor* endColor = nullptr);

    float getStart() const { return start_; }
    float getEnd() const { return end_; }
    void setStart(float position);
    void setEnd(float position);

    // A missing colour is black.
    QorColor* getStartColor() const { return startColor_; }
    QorColor* getEndColor() const { return endColor_; }
    void setStartColor(QorColor* color);
    void setEndColor(QorColor* color);

private:
    friend class QorColorMap;

    QorColorMap& map_;
    float start_, end_;
    NodeRef<QorColor> startColor_, endColor_;
};

class QorColorMap : public UniNode {
public:
    QorColorMap() = default;
    QorColorMap& operator=(const QorColorMap& source);

    void visitReferences(const LinkVisitor& visit) override;
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    const List<ColorStrip>& getStrips() const { return strips_; }

    // A new last strip, from the middle of the one before it up to 1. It begins with the colour that the
    // other ends with.
    ColorStrip& splitLastStrip();

    // As a file holds it: clamped, and beginning where the strip before it ends.
    ColorStrip& addStrip(float start, float end, QorColor* startColor, QorColor* endColor);

    // The neighbours share the room of the removed strip.
    void removeStrip(ColorStrip& strip);

    // The strip that a statement means when it names none.
    ColorStrip* getCurrentStrip() const { return currentStrip_; }
    void setCurrentStrip(ColorStrip* strip) { set(currentStrip_, strip); }

    // A value outside all strips takes the nearest end colour. Without strips the results are greys of the
    // values.
    PointLanes colorsAt(const Lanes& values) const;

private:
    friend class ColorStrip;

    // Makes the strips before and after this one meet its ends.
    void joinNeighbours(ColorStrip& strip);

    List<ColorStrip> strips_;
    ColorStrip* currentStrip_ = nullptr;
};

} // namespace qorin
