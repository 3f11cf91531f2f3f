// The smaller forms of a texture. The renderer takes the one that suits the texture's size on the screen, so
// that it looks at few pixels and shows no noise.
#pragma once

#include "pictures/true_picture.h"

#include <mutex>

namespace qorin {

struct MipLevel {
    const TruePicture* picture = nullptr;
    float scale = 1; // its size by that of the full picture; only nominally, since sides are whole numbers
};

class MipChain {
public:
    // The picture belongs to the chain's owner, and stays at least as long.
    explicit MipChain(const TruePicture& picture);

    // The largest form that is not larger than the scale asks for, or the smallest that there is.
    MipLevel getLevel(float scale) const;

private:
    const TruePicture& picture_;
    std::vector<std::unique_ptr<TruePicture>> levels_; // each smaller than the one before by the same factor
};

// What a picture node shows: the picture, and what the renderer needs besides, made when it is asked for.
// Nodes may share one, so several threads may ask for that at a time, but not while others read.
class PictureMips {
public:
    explicit PictureMips(std::unique_ptr<TruePicture> picture);

    const TruePicture& picture() const { return *picture_; }

    void buildMips();
    void buildBumpMips(); // of the picture's bump map, which needs a PictureRoom of its own

    // Of the picture, and of its bump map. Without a picture when the chain is not built.
    MipLevel getMipLevel(float scale) const;
    MipLevel getMipLevel2(float scale) const;

private:
    std::mutex building_;
    std::unique_ptr<TruePicture> picture_;
    std::unique_ptr<TruePicture> bumpMap_;
    std::unique_ptr<MipChain> mips_;
    std::unique_ptr<MipChain> bumpMips_;
};

} // namespace qorin
