#include "scene/qor_color_map.h"

#include "scene/qor_universe.h"

#include <algorithm>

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

Vect3 ColorStrip::colorAt(float value) const
{
    const float part = end_ > start_ ? (value - start_) / (end_ - start_) : 0;
    const Vect3 from = rgbOf(startColor_), to = rgbOf(endColor_);
    return from + part * (to - from);
}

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

Vect3 QorColorMap::colorAt(float value) const
{
    const ColorStrip* nearest = nullptr;
    for (const ColorStrip& strip : strips_) {
        nearest = &strip;
        if (value <= strip.end_)
            break;
    }
    if (!nearest)
        return {value, value, value};
    return nearest->colorAt(std::clamp(value, nearest->start_, nearest->end_));
}

} // namespace qorin
