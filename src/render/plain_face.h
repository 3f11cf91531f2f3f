// A face whose colour is simple to tell: plain, or a picture that lies as the mesh says, in light that comes
// from far away. Each tile works this out once for a face.
#pragma once

#include "scene/drawn_look.h"

#include <cstdint>

namespace qorin {

// The highlight on a square of pixels.
struct SquareShine {
    bool isAny = false;
    bool isEven = false; // so the corners tell all of it: the lower ones, and the upper ones
    float corners[4] = {};
};

struct alignas(32) PlainFace {
    bool isPlain = false;     // else the general way colours it, and nothing of this holds
    bool isDeep = false;      // so its picture is not simple
    bool isOneOfMany = false; // coloured together with the others of its shape: nothing else is set
    bool hasPicture = false;
    bool mayShine = false; // a highlight may reach it in this tile
    bool isCutOff = false; // it may be brighter than the steps can say, which is far beyond white

    // What comes to the eye is own + texel * ofTexel, with a texel as it is read (see WholeTexel); and for a
    // highlight of strength 1, as much more as the other two say.
    struct Channel {
        float own, ofTexel, shine, ofTexelShine;
    };
    Channel channels[3]; // red, green and blue
    // The channels in 16-bit numbers, for blue, green, red and the opacity: light in so many steps, and
    // factors that give it.
    static constexpr int LightSteps = 8192;
    struct Steps {
        std::int16_t own[4] = {}, ofTexel[4] = {}, shine[4] = {}, ofTexelShine[4] = {};
    };
    Steps steps;
    float mostShine = 0; // the most that a highlight of strength 1 adds to a channel
    SquareShine shine;   // in the tile

    std::uint32_t pixel = 0; // of the picture, without texels and highlights
    float normal[3] = {};

    // The place on the picture is (uX * x + uY * y + uC) * depth; depth is 1 over the face's key, or 1 in
    // parallel views. On the face it stays between the two ends.
    DrawnPicture::Level picture = {};
    const DrawnPicture::Level* nextPicture = nullptr; // shines through that, so much in 32768ths
    std::int16_t nextPart = 0;
    float u[3] = {}, v[3] = {};
    float lowestU = 0, highestU = 0, lowestV = 0, highestV = 0;
};

// What a face looks like that has the same colour everywhere. Where many faces meet, their samples only look
// it up.
struct alignas(16) FaceColor {
    // Pixels are opaque, so there is room for two marks among them.
    enum : std::uint32_t { Unknown = 0, Varies = 1 };

    float light[3];      // red, green and blue
    std::uint32_t pixel; // of the picture
};

} // namespace qorin
