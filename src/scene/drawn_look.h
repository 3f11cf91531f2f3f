// A material in the form that frames are drawn from: plain numbers and the bytes of its pictures, so that the
// renderer's workers need to know nothing of the scene. A material makes it when it is first needed, and
// again after a change of anything that it is made of.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace qorin {

class QorColorMap;
class QorMaterial;
class QorPicture;
class QorSolidTexture;
struct ProjectionParmizer;

// A picture and its smaller forms, the largest first. The rows have one pixel more than their width, and
// there is one row more, which repeat the first ones. Eight bytes may be read at the address of any pixel.
struct DrawnPicture {
    struct Level {
        const std::uint8_t* pixels; // blue, green, red; the bottom row first
        std::int32_t width, height;
        std::ptrdiff_t stride;
    };
    static constexpr int MostLevels = 21;

    int levelCount = 0; // none while the picture is not there
    Level levels[MostLevels];
};

// Without levels when there is no picture, or not yet.
DrawnPicture drawnPicture(const QorPicture* picture);

// A picture on a surface.
struct DrawnTexture {
    DrawnPicture picture;
    float inverseScales[2] = {1, 1}, offsets[2] = {};
    const ProjectionParmizer* projection = nullptr; // null where the mesh says how the picture lies
    bool isInterpolated = true, isTiled = true, isClampedToEdge = false;
};

// How bright a highlight is, by the cosine between the surface and the middle of light and eye. Entries lie
// evenly from `start` to 1 and are read with interpolation; below the start there is no highlight.
struct HighlightTable {
    static constexpr int Count = 50;

    float start = 1, inverseStep = 0;
    float steepness = 0;          // the most that it changes with the angle, which is in radians
    float values[Count + 1] = {}; // the last one twice
};

struct DrawnLook {
    explicit DrawnLook(const QorMaterial& material);

    float diffuseColor[3], specularColor[3], reflectionColor[3];
    float ambientColor[3];
    bool hasAmbientColor, hasSpecularColor; // else that of the surface stands for it

    float ambient, diffuse, specular, emissive, reflection;
    float faceColorBias;
    float transparency, edgesTransparency;

    float flatColor[3]; // where a face has only one; never too dark to be seen

    DrawnTexture texture, bumpMap, anisotropyMap;
    float textureAmount;
    float bumpDepth;
    DrawnPicture reflectionMap;
    const ProjectionParmizer* surroundings; // how that lies around the scene

    // A texture that is computed for each point, null where there is a picture. Without a map its values are
    // greys.
    const QorSolidTexture* solidTexture;
    const QorColorMap* colorMap;

    // The colours of the solid texture, at points of its own space. False when it has none to give.
    bool computeColors(const float* x, const float* y, const float* z, int count, float* r, float* g,
                       float* b) const;

    bool hasHighlights;
    HighlightTable highlights;
    float anisotropy, anisotropyExponent, anisotropyOrientation;

    // Videos that begin when the material is seen.
    std::vector<const QorPicture*> unseenVideos;

    bool needsTextureSpace; // something does not lie as the mesh says

    bool isTwoSided;
    bool isTransparent;
    bool isPlain; // one colour, or a picture that repeats itself on the mesh; no relief, grain or mirror
    float scale;  // of the space in which textures lie
};

} // namespace qorin
