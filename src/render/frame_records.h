// What the stages of a frame hand to each other. All of it is plain data: the stages that run on many
// processors are compiled for each kind of them, and must not share code with anybody.
//
// The picture lies in a space of its own. x and y are pixels from the middle of the picture, upwards and to
// the right, and a point that the camera sees at (x, y) has the coordinates (x w, y w, z): w is z where there
// is perspective, and 1 in parallel views. So a line on the screen is a plane through the eye, nothing is
// ever cut at the near plane, and both kinds of view are drawn alike.
//
// How near something is, is told by its key, the greater the nearer: 1 / z in perspective, -z otherwise. Both
// are linear on the screen.
#pragma once

#include "scene/drawn_look.h"
#include "scene/mesh/drawn_mesh.h"

#include <cstdint>

namespace qorin {

class QorObject;

// Whose picture is drawn. Those of two eyes lie in one picture, for glasses with coloured filters: red for
// the left one, and green and blue for the right one.
enum class Eye { Only, LeftOfTwo, RightOfTwo };

// The picture and how the scene is projected into it.
struct FrameView {
    int width = 0, height = 0; // pixels
    // In pixels: x and y of the camera's space are multiplied by it. 1 in parallel views.
    float focalLength = 1;
    bool isParallel = false;

    // An eye may lie to the right of the camera. Then x is not 0 in the middle of its picture.
    float eyeOffset = 0, middleX = 0;

    float farthestKey = 0;    // what is not nearer than this is not seen
    float nearestKey = 1e30f; // and neither is what is not farther than this

    // Two keys are the same when they differ by less than this: a part of their size, and a length. The faces
    // of two things that touch have the same keys but for rounding.
    float keyTolerance = 4e-6f, keySlack = 0;
};

// The space in which projected and computed textures lie, as points and directions go there and back.
struct TextureSpace {
    float fromCamera[3][3], origin[3];
    float toCamera[3][3];
};

// One mesh on its place, or a part of a large one.
struct alignas(64) PlacedShape {
    // From the mesh to the picture's space: the images of the axes, and the origin.
    float axes[3][3], origin[3];

    const MeshArrays* mesh = nullptr;
    std::uint32_t firstCluster = 0, clusterCount = 0;

    const DrawnLook* look = nullptr;
    const TextureSpace* textureSpace = nullptr; // where the look needs one
    const QorObject* object = nullptr;          // whose mesh it is
    std::uint64_t order = 0;                    // see orderOf
    bool isMirrored = false;
    bool isTwoSided = false;
    bool isTransparent = false;
    bool isHighlighted = false;
    bool reachesNear = false; // some of it lies before the near plane, or behind the eye

    bool isSeenInParallel = false;

    // In the coordinates of the mesh: where the eye is, or in parallel views the direction to it. Only for
    // what has more than one cluster.
    float eye[3] = {};
};

// The part of the picture that something touches, both ends included, and the key of its nearest point.
struct PixelRectangle {
    std::int16_t left, bottom, right, top;
    float nearest;
    bool reachesNear, isTransparent;
};

// Shapes that follow each other in the scene, and their rectangles. Most lie side by side there, so a look at
// the bounds of all tells that none of them touches some part of the picture.
struct PlacedGroup {
    PixelRectangle bounds;
    const PixelRectangle* rectangles;
    const PlacedShape* shapes;
    std::uint32_t count;
};

// What may be seen in a frame, in the order of the scene.
struct PlacedList {
    const PlacedGroup* groups = nullptr;
    std::uint32_t groupCount = 0;
};

// So many pixels farther out lie the edges of opaque faces. Things that touch have the same edge but for the
// rounding, and nothing may be seen between them. Panes of glass would be seen twice where they overlap.
constexpr float EdgeOverlap = 0.001f;

// Where a face lies, seen from the middle of a tile.
struct alignas(32) FacePlanes {
    // Inside is where edgeX * x + edgeY * y + edgeC >= 0 for each edge: from the first corner to the second,
    // to the third, from the last to the first, and from the third to the last. The latter always holds for
    // triangles.
    float edgeX[4], edgeY[4], edgeC[4];
    float keyX, keyY, keyC; // the key is keyX * x + keyY * y + keyC
    float highestKey;       // of its corners
};

// One face in a tile.
struct FaceRun : FacePlanes {
    std::uint32_t face;       // in its mesh
    std::uint32_t firstPoint; // there, of the cluster that the face's corners count in
    const PlacedShape* shape;
    std::uint32_t shapeNumber; // in the tile
    bool isBack;               // seen from behind
    bool isSmall;              // at most two cells wide and high
    bool isLong : 1;           // for a face of a fine mesh
    bool isNarrow : 1; // and yet so narrow that it may lie between the first samples of a refined frame
    bool isSlim : 1;   // at most two cells wide, or high
    // Of the part in the tile: its size in pixels, and its middle in half pixels from the lower left corner.
    std::uint8_t size, middleX, middleY;
    // A bit for each of the first suns that does not reach it. Behind glass and in other places where that is
    // not so simple it has the last bit, and rays go to its samples when they get their colours. All of a
    // tile's faces of one shape that lie in the same shadows follow one another, as if they were a shape of
    // their own.
    static constexpr std::uint8_t IsUnclear = 0x80;
    std::uint8_t shadows;
};

} // namespace qorin
