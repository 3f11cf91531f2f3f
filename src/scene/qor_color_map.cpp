#include "scene/qor_color_map.h"

#include "scene/qor_universe.h"

#include <algorithm>
#include <limits>

namespace qorin {

namespace {

Vect3 rgbOf(const QorColor* color) { return color ? color->getRGB() : Vect3(); }

} // namespace

ColorStrip::ColorStrip(QorColorMap& map, float start, float end, QorColor* startColor, QorColor* endColor)
    : map_(map),
      start_(start),
      end_(end),
      startColor_(map),
      endColor_(map)
{
    startColor_ = startColor;
    endColor_ = endColor;
}

void ColorStrip::setStart(float position)
{
    if (map_.set(start_, std::clamp(position, 0.0f, 1.0f))) {
        end_ = std::max(end_, start_);
        map_.joinNeighbours(*this);
    }
}

void ColorStrip::setEnd(float position)
{
    if (map_.set(end_, std::clamp(position, 0.0f, 1.0f))) {
        start_ = std::min(start_, end_);
        map_.joinNeighbours(*this);
    }
}

void ColorStrip::setStartColor(QorColor* color) { map_.set(startColor_, color); }

void ColorStrip::setEndColor(QorColor* color) { map_.set(endColor_, color); }

QorColorMap& QorColorMap::operator=(const QorColorMap& source)
{
    if (&source == this)
        return *this;
    strips_.clear();
    currentStrip_ = nullptr;
    for (const ColorStrip& strip : source.strips_)
        strips_.addTail(std::make_unique<ColorStrip>(*this, strip.start_, strip.end_, strip.startColor_,
                                                     strip.endColor_));
    return *this;
}

void QorColorMap::visitReferences(const LinkVisitor& visit)
{
    for (ColorStrip& strip : strips_) {
        visit(strip.startColor_);
        visit(strip.endColor_);
    }
}

UniListBase& QorColorMap::listIn(QorUniverse& universe) const { return universe.colorMaps; }

ColorStrip& QorColorMap::splitLastStrip()
{
    ColorStrip* const last = strips_.getLast();
    if (!last)
        return addStrip(0, 1, nullptr, nullptr);
    last->setEnd((last->start_ + last->end_) / 2);
    return addStrip(last->end_, 1, last->endColor_, nullptr);
}

ColorStrip& QorColorMap::addStrip(float start, float end, QorColor* startColor, QorColor* endColor)
{
    const float lowest = strips_.isEmpty() ? Range{0, 1}.clamp(start) : strips_.getLast()->end_;
    const float highest = Range{lowest, 1}.clamp(end);
    ColorStrip& strip =
        strips_.addTail(std::make_unique<ColorStrip>(*this, lowest, highest, startColor, endColor));
    touch();
    return strip;
}

void QorColorMap::removeStrip(ColorStrip& strip)
{
    ColorStrip* const previous = strips_.previous(strip);
    ColorStrip* const next = strips_.next(strip);
    if (previous)
        previous->end_ = next ? (strip.start_ + strip.end_) / 2 : strip.end_;
    if (next)
        next->start_ = previous ? previous->end_ : strip.start_;
    if (currentStrip_ == &strip)
        currentStrip_ = nullptr;
    strips_.remove(strip);
    touch();
}

void QorColorMap::joinNeighbours(ColorStrip& strip)
{
    const ColorStrip* inner = &strip;
    while (ColorStrip* const previous = strips_.previous(*inner)) {
        previous->end_ = inner->start_;
        previous->start_ = std::min(previous->start_, previous->end_);
        inner = previous;
    }
    inner = &strip;
    while (ColorStrip* const next = strips_.next(*inner)) {
        next->start_ = inner->end_;
        next->end_ = std::max(next->end_, next->start_);
        inner = next;
    }
}

PointLanes QorColorMap::colorsAt(const Lanes& values) const
{
    PointLanes colors{values, values, values};
    // The last strip takes all values. Each one before it takes those up to its own end away.
    float highest = std::numeric_limits<float>::infinity();
    for (const ColorStrip* strip = strips_.getLast(); strip; strip = strips_.previous(*strip)) {
        const Range range{strip->start_, strip->end_};
        const float width = range.high > range.low ? range.high - range.low : 1;
        const Vect3 from = rgbOf(strip->startColor_), change = rgbOf(strip->endColor_) - from;
        for (std::size_t lane = 0; lane < LaneCount; ++lane) {
            // All is read and computed before it is chosen, or there are branches in place of vectors.
            const float value = values[lane], x = colors.x[lane], y = colors.y[lane], z = colors.z[lane];
            const float part = (range.clamp(value) - range.low) / width;
            const Vect3 blend = from + part * change;
            const bool isBehind = value > highest;
            colors.x[lane] = isBehind ? x : blend.x;
            colors.y[lane] = isBehind ? y : blend.y;
            colors.z[lane] = isBehind ? z : blend.z;
        }
        highest = range.low;
    }
    return colors;
}

} // namespace qorin
