#include "scene/background.h"

#include "scene/qor_color.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

namespace qorin {

QorColor* QorBackgroundSettings::getColor() const { return color_; }

QorPicture* QorBackgroundSettings::getPicture() const { return picture_; }

void QorBackgroundSettings::setColor(QorColor* color) { set(color_, color); }

void QorBackgroundSettings::setPicture(QorPicture* picture) { set(picture_, picture); }

void QorBackgroundSettings::showColor(const Vect3& rgb)
{
    setStyle(PlainColor);
    QorColor* const previous = color_;
    if (previous && previous->getRGB() == dimmed(rgb))
        return;
    QorColor& color = getUniverse()->colors.add("BackCol");
    color.setRGB(rgb);
    setColor(&color);
    if (previous)
        previous->remove();
}

bool QorBackgroundSettings::showPicture(std::string_view fileName)
{
    if (fileName.empty())
        return false;
    QorPicture& picture = getUniverse()->pictures.add("PIC");
    picture.setFileName(fileName);
    picture.load(true, false);
    if (!picture.getPicture() && !picture.isVideoUnseen() && !picture.isOnItsWay())
        return false;
    QorPicture* const previous = picture_;
    setPicture(&picture);
    setStyle(Picture);
    if (previous && previous->getUniverse() == getUniverse()) // another player's is not ours to delete
        previous->remove();
    return true;
}

void QorBackgroundSettings::setBackPlane(bool on)
{
    if (on)
        backPlaneVariant_ = false;
    set(backPlane_, on);
}

void QorBackgroundSettings::setBackPlaneVariant(bool on)
{
    if (on)
        backPlane_ = false;
    set(backPlaneVariant_, on);
}

void QorBackgroundSettings::setOffset(Vect2 offset)
{
    constexpr Range Offsets{-1000, 1000};
    set(offset_, Vect2{Offsets.clamp(offset.x), Offsets.clamp(offset.y)});
}

void QorBackgroundSettings::visitReferences(const LinkVisitor& visit)
{
    visit(color_);
    visit(picture_);
}

} // namespace qorin
