// The parts of the renderer that are compiled for each level of processor, as functions to call.
//
// Where each effect is made:
//
//     pictures, glass       color_surface.cpp, picture_lookup.cpp
//     bumps, brushed metal  surface_detail.cpp
//     mirrors               surface_detail.cpp
//     highlights            highlights.h
//     lamps, suns           real_light.cpp; those of the quick looks: light_block.cpp
//     shadows               of suns: tile_shadows.h; of lamps, and behind glass: shadow_finder.cpp
//     selection, fog        light_block.cpp
//     stereo                write_pixels.h
//
// What plain faces have of these, which is pictures, quick light, that of suns, highlights and selection,
// plain_faces.cpp, plain_rows.h and many_faces.cpp do once more, and faster.
#pragma once

#include "render/frame_data.h"
#include "render/tile_memory.h"

namespace qorin {

// What is seen at one pixel, in the camera's space.
struct PickedSurface {
    const PlacedShape* shape;
    float point[3], normal[3];
};

struct Kernels {
    // Where a box is seen that lies in the shape's own coordinates. False when it is out of sight.
    bool (*findRectangle)(const FrameView& view, const PlacedShape& shape, const Box3& box,
                          PixelRectangle& rectangle);

    // Whether no face of the cluster is seen from its front.
    bool (*looksAway)(const PlacedShape& shape, const MeshCluster& cluster);

    // Draws some tiles of one row, side by side. Tiles count from the lower left corner of the picture.
    // `colours` are theirs: what each of them shows in the picture if that is only one, else 0.
    void (*drawTiles)(const FrameData& frame, int row, int firstColumn, int count, std::uint32_t* colors,
                      TileMemory& memory);

    // What a plain frame would show at a pixel. Its shapes are one group, they all must touch the pixel, and
    // the nearest come first. False when nothing is there.
    bool (*pickSurface)(const FrameData& frame, int x, int y, TileMemory& memory, PickedSurface& surface);
};

// The best for this processor. Without vector extensions they are those for all: so tests see that both draw
// the same.
const Kernels& getKernels();
void allowVectorExtensions(bool allowed);

namespace baseline {
extern const Kernels kernels;
}
namespace avx2 {
extern const Kernels kernels;
}

} // namespace qorin
