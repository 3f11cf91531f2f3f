#include "pictures/qor_picture.h"

#include "core/file_names.h"
#include "core/hash.h"
#include "pictures/picture_files.h"
#include "scene/qor_universe.h"

namespace qorin {

QorPicture& QorPicture::operator=(const QorPicture& other)
{
    UniNode::operator=(other);
    setFileName(other.fileName_);
    setRepeatVideo(other.repeatVideo_);
    return *this;
}

bool QorPicture::isSameAs(const UniNode& other) const
{
    const auto* picture = dynamic_cast<const QorPicture*>(&other);
    return picture && !fileName_.empty() && picture->fileName_ == fileName_;
}

std::optional<std::size_t> QorPicture::valueHash() const
{
    return fileName_.empty() ? std::nullopt : std::optional(hashTogether(fileName_));
}

UniListBase& QorPicture::listIn(QorUniverse& universe) const { return universe.pictures; }

void QorPicture::setFileName(std::string_view name)
{
    if (!store(fileName_, name))
        return;
    loadPending_ = !fileName_.empty();
    pendingFrame_.put(nullptr);
    setPicture(nullptr);
}

// What is loaded stays so: only the way to the file is another one.
void QorPicture::cameFrom(const QorUniverse& source)
{
    if (source.getName() != getUniverse()->getName())
        fileName_ = absoluteStoredPath(fileName_, source.getName());
}

void QorPicture::load(bool wantMips, bool wantBumpMips)
{
    if (!mips_ && loadPending_) {
        loadPending_ = false;
        const QorUniverse* universe = getUniverse();
        const Str file = findPictureFile(fileName_, universe ? universe->getName() : Str());
        if (auto picture = loadPicture(file, MaxTexturePixels))
            mips_ = std::make_unique<PictureMips>(std::move(picture));
    }
    if (mips_ && wantMips)
        mips_->buildMips();
    if (mips_ && wantBumpMips)
        mips_->buildBumpMips();
}

void QorPicture::setPicture(std::unique_ptr<TruePicture> picture)
{
    mips_ = picture ? std::make_unique<PictureMips>(std::move(picture)) : nullptr;
    touch();
}

bool QorPicture::releaseCache()
{
    if (mips_)
        mips_->releaseChains();
    return mips_ != nullptr;
}

void QorPicture::newFrame(std::span<const std::uint8_t> pixels, PictureSize size)
{
    if (auto frame = TruePicture::fromVideoFrame(pixels, size))
        pendingFrame_.put(std::move(frame));
}

void QorPicture::updateFromVideo()
{
    if (auto frame = pendingFrame_.take())
        setPicture(std::move(frame));
}

} // namespace qorin
