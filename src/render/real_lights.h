// What shines on the realistic look, as plain data for the workers. Everything lies in the camera's space,
// lengths too: a lamp lights the same part of a wall however large the wall is in the picture.
#pragma once

#include "render/frame_data.h"

namespace qorin {

struct RealLight {
    float position[3], scenePosition[3];
    float color[3];

    // The light ends at the range, and fades on the last part of the way there. The three factors are shares
    // of it: one stays the same to the end, the others fade with the part of that way that is left and its
    // square.
    float range, inverseFade;
    float constant, linear, quadratic;

    // A spot lights only what lies before it, and with a fall-off only its cone.
    bool isSpot, hasFalloff;
    float axis[3];          // back to the light
    float inverseConeAngle; // from the middle to the edge

    bool castsShadows;
    float softness; // the share of the light that arrives in its shadows
};

// All that may cast a shadow, in a tree: a node's box holds those of eight nodes of the level below it, and
// the lowest level has one box for each shape. Levels are filled up to eight with boxes that nothing touches.
// They lie in the scene's space, so that they need not be found anew for each place of the camera.
struct ShadowCasters {
    static constexpr int MostLevels = 12;
    struct Level {
        const float* sides[2][3]; // the low ends of the boxes along x, y and z, then the high ones
    };

    int levelCount = 0; // none when no light casts shadows. The highest has up to eight nodes
    Level levels[MostLevels];
    const PlacedShape* const* shapes = nullptr; // from the mesh to the scene's space
    const FrameData* glassView = nullptr;       // how the colours of glass are found on the way of a light
    float fromCamera[3][3] = {}, eye[3] = {};   // from the camera's space, which has its origin in the eye
};

struct RealLights {
    std::uint32_t count = 0;
    const RealLight* lights = nullptr; // the suns come first

    // Tiles know of each face which of the first suns reach it. Where there is nothing but these, the quick
    // way of colouring knows all light.
    static constexpr std::uint32_t FewSuns = 7;
    static_assert(1 << FewSuns == FaceRun::IsUnclear);
    std::uint32_t knownSuns = 0;
    bool arePlain = false;

    // Where the lights are, and how far they reach, to find out for eight at a time which reach a place.
    // Filled up with some that reach none.
    const float *x = nullptr, *y = nullptr, *z = nullptr, *squaredRange = nullptr;

    float leastLight = 0; // what is weaker makes no difference, even where all lights come together
    float ambient[3] = {};
    float reflections = 1;

    float fogColor[3] = {};

    // Angles by their cosine, from -1 to 1, the last one twice. Read with interpolation.
    static constexpr int AngleCount = 500;
    const float* angles = nullptr;

    ShadowCasters casters;
};

} // namespace qorin
