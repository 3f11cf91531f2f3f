// Pixels that only snapshots show any more. Those of a label take a small part of their memory so, and a
// planogram has hundreds, which are all drawn anew when its letters grow.
#pragma once

#include "pictures/mip_chain.h"

#include <memory>
#include <vector>

namespace qorin {

class PackedPixels {
public:
    explicit PackedPixels(const std::shared_ptr<PictureMips>& pixels);

    std::size_t countBytes() const { return bytes_.size(); }

    // The same ones for all, for as long as anybody shows them. Throws where there is no memory for them.
    std::shared_ptr<PictureMips> unpack();
    std::shared_ptr<PictureMips> findShown() const { return pixels_.lock(); } // null while nobody does

private:
    const PictureSize size_;
    std::vector<std::uint8_t> bytes_;
    std::weak_ptr<PictureMips> pixels_;
};

std::size_t countBytes(const PictureMips& mips);

} // namespace qorin
