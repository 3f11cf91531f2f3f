#include "pictures/mip_chain.h"

#include "core/rounding.h"
#include "pictures/decimation.h"
#include "pictures/picture_room.h"

namespace qorin {

namespace {

// 1 / sqrt(3): two steps are a third.
constexpr float MipScaleStep = 0.57735026f;
constexpr int MaxLevels = 20;

int scaled(int side, float scale) { return roundHalfUp(static_cast<float>(side) * scale); }

} // namespace

MipChain::MipChain(const TruePicture& picture) : picture_(picture)
{
    if (picture.hasOneRow())
        return; // it looks the same at every size
    float scale = MipScaleStep;
    for (std::size_t i = 0; i < MaxLevels; ++i, scale *= MipScaleStep) {
        const PictureSize size{scaled(picture.width(), scale), scaled(picture.height(), scale)};
        if (size.width < 2 || size.height < 2)
            break;
        // From the level two steps before, of which three columns go into one. That costs a fraction of
        // starting from the full picture.
        const TruePicture& source = i < 2 ? picture : *levels_[i - 2];
        levels_.push_back(decimatePicture(source.pixels(), size));
    }
}

MipLevel MipChain::getLevel(float scale) const
{
    MipLevel level{&picture_, 1};
    if (scale > 0.99)
        return level;
    for (const auto& picture : levels_) {
        if (scale >= level.scale)
            break;
        level = {picture.get(), level.scale * MipScaleStep};
    }
    return level;
}

PictureMips::PictureMips(std::unique_ptr<TruePicture> picture) : picture_(std::move(picture)) {}

void PictureMips::buildMips()
{
    const std::lock_guard lock(building_);
    if (!mips_)
        mips_ = std::make_unique<MipChain>(*picture_);
}

void PictureMips::buildBumpMips()
{
    const std::lock_guard lock(building_);
    if (bumpMips_)
        return;
    PictureRoom room;
    room.take(PictureRoom::bytesFor(picture_->getSize()));
    bumpMap_ = TruePicture::makeBumpMap(*picture_);
    bumpMips_ = std::make_unique<MipChain>(*bumpMap_);
}

MipLevel PictureMips::getMipLevel(float scale) const { return mips_ ? mips_->getLevel(scale) : MipLevel(); }

MipLevel PictureMips::getMipLevel2(float scale) const
{
    return bumpMips_ ? bumpMips_->getLevel(scale) : MipLevel();
}

} // namespace qorin
