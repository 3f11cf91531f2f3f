#include "render/kernels/color_backdrop.h"

#include "render/kernels/picture_lookup.h"

namespace qorin::QORIN_LEVEL {

Vector<F8> colorBackdrop(const Backdrop& backdrop, F8 x, F8 y)
{
    const auto sum = [&](const float(&factors)[3]) { return x * factors[0] + (y * factors[1] + factors[2]); };
    F8 depth = all(-1e30f);
    PicturePlace place{};
    I8 faces{};
    for (int i = 0; i < backdrop.faceCount; ++i) {
        const Backdrop::Face& face = backdrop.faces[i];
        const F8 forwards = sum(face.forwards);
        const I8 isCloser = forwards > depth;
        depth = isCloser ? forwards : depth;
        place = {isCloser ? sum(face.right) : place.u, isCloser ? sum(face.up) : place.v};
        faces = isCloser ? allInts(i) : faces;
    }
    // The last texel goes on to the edge, and rounding may lead a little beyond it.
    constexpr float Edge = 0.9999999f;
    const float most = backdrop.isInterpolated ? 1 : Edge;
    place = {clamp(place.u / depth, 0, most), clamp(place.v / depth, 0, most)};

    Vector<F8> color{};
    for (int i = 0; i < backdrop.faceCount; ++i) {
        const I8 isHere = faces == i;
        if (!bits(isHere))
            continue;
        const Texels texels =
            readPicture(backdrop.faces[i].picture, {backdrop.isInterpolated, false, true}, F8{}, place);
        color = {isHere ? texels.r : color.x, isHere ? texels.g : color.y, isHere ? texels.b : color.z};
    }
    return color;
}

} // namespace qorin::QORIN_LEVEL
