// A picture of a scene, as materials, backgrounds and labels show it. It names an image file and loads it
// when it is first needed, or is given its pixels; a video gives it one frame after the other.
//
// The renderer reads the picture and its chains while the user-interface thread waits, so everything here but
// newFrame belongs to that thread.
#pragma once

#include "pictures/mip_chain.h"
#include "pictures/pending_frame.h"
#include "scene/uni_node.h"

namespace qorin {

class QorPicture : public UniNode {
public:
    QorPicture() = default;

    // The copy names the same file, and loads it for itself.
    QorPicture& operator=(const QorPicture& other);

    bool isSameAs(const UniNode& other) const override;
    std::optional<std::size_t> valueHash() const override;
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    // A path, which starts from the universe's folder when it is a relative one, or an address.
    const Str& getFileName() const { return fileName_; }
    void setFileName(std::string_view name);

    // Whether a video begins again at its end.
    bool getRepeatVideo() const { return repeatVideo_; }
    void setRepeatVideo(bool repeat) { set(repeatVideo_, repeat); }

    // Before a frame is drawn. A file that could not be loaded is not tried again until the name changes.
    void load(bool wantMips, bool wantBumpMips);

    // Null takes the picture away.
    void setPicture(std::unique_ptr<TruePicture> picture);

    // Null when there is none, or not yet.
    const TruePicture* getPicture() const { return mips_ ? &mips_->picture() : nullptr; }

    // What to sample at that scale of the picture, and of its bump map; without a picture when the chain is
    // not there.
    MipLevel getMipLevel(float scale) const { return mips_ ? mips_->getMipLevel(scale) : MipLevel(); }
    MipLevel getMipLevel2(float scale) const { return mips_ ? mips_->getMipLevel2(scale) : MipLevel(); }

    // Frees the chains; the next load makes them again. False when there is no picture.
    bool releaseCache();

    // From any thread: packed rows, the top one first. Of several frames, updateFromVideo shows the newest.
    void newFrame(std::span<const std::uint8_t> pixels, PictureSize size);
    void updateFromVideo();

protected:
    void cameFrom(const QorUniverse& source) override;

private:
    Str fileName_;
    bool repeatVideo_ = true;
    bool loadPending_ = false;
    std::unique_ptr<PictureMips> mips_;
    PendingFrame pendingFrame_;
};

} // namespace qorin
