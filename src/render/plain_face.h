// A face whose colour is simple to tell: plain, or a picture that lies as the mesh says, in light that comes
// from far away. Each tile works this out once for a face.
#pragma once

#include "scene/drawn_look.h"

#include <cstdint>

namespace qorin {

// What a face shows in one channel: own + texel * ofTexel, with a texel as it is read (see WholeTexel).
struct ShownChannel {
    float own, ofTexel;
};

// How the light on a face changes in some part of the picture.
enum class LightChange : std::uint8_t {
    None,
    Even,   // the corners of a square tell what lies between
    Uneven, // each pixel has its own
};

// What a face shows at the corners of a square, the lower ones and then the upper ones. These are the middles
// of pixels, and the first one's place in the tile is told.
struct SquareLight {
    float left, bottom, size;
    alignas(32) float corners[4][8]; // in the numbers of PlainFace::Steps, own and then ofTexel
};

struct alignas(32) PlainFace {
    bool isPlain = false;     // else the general way colours it, and nothing of this holds
    bool isDeep = false;      // so its picture is not simple
    bool isOneOfMany = false; // coloured together with the others of its shape: nothing else is set
    bool hasPicture = false;
    bool mayShine = false;                  // a highlight may reach it in this tile
    LightChange change = LightChange::None; // in the tile
    bool isCutOff = false; // it may be brighter than the steps can say, which is far beyond white

    // In the light that is the same everywhere, for red, green and blue; and so much more for each unit of
    // the light that changes, straight and as a highlight.
    ShownChannel channels[3], ofStraight[3], ofShine[3];
    // The channels in 16-bit numbers, for blue, green, red and the opacity: light in so many steps, and
    // factors that give it.
    static constexpr int LightSteps = 8192;
    static constexpr float TexelLightSteps = LightSteps * 32768.0f;
    struct Steps {
        std::int16_t own[4] = {}, ofTexel[4] = {};
    };
    Steps steps;
    SquareLight light; // only where it changes evenly

    std::uint32_t pixel = 0; // of the picture, without texels and light that changes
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
