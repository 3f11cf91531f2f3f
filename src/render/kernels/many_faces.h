// Colours samples of one shape eight at a time, when each may show a face of its own. So fine meshes, most of
// whose faces are seen in a few pixels, cost by the pixel and not by the face.
//
//     ManyFaces faces(frame, place);
//     faces.choose(shape);
//     if (faces.arePlain())
//         colour = faces.colorAt(runs, numbers, x, y);
#pragma once

#include "render/kernels/plain_faces.h"

namespace qorin::QORIN_LEVEL {

class ManyFaces {
public:
    ManyFaces(const FrameData& frame, const TilePlace& tile) : frame_(frame), tile_(tile) {}

    void choose(const PlacedShape& shape);
    bool arePlain() const { return surface_.isPlain; }
    const PlainSurface& surface() const { return surface_; }

    // `numbers` are those of the faces among the runs, and x and y lie in the tile.
    Vector<F8> colorAt(const FaceRun* runs, I8 numbers, F8 x, F8 y) const;

private:
    struct Lanes;

    template <bool IsSmooth, bool HasPicture>
    Vector<F8> find(const FaceRun* runs, I8 numbers, F8 x, F8 y) const;
    Vector<F8> findNormals(const Lanes& lanes) const;
    Vector<F8> findTexels(const Lanes& lanes) const;
    I8 findLevels(const Lanes& lanes) const;

    const FrameData& frame_;
    const TilePlace tile_;
    const PlacedShape* shape_ = nullptr;
    PlainSurface surface_;
    bool isSmooth_ = false, hasPicture_ = false;
    // Turns what is at a right angle to a plane of the mesh into the camera's space. Has the length of an
    // area, and looks towards the eye only on what is mirrored.
    float across_[3][3];
    float inverseVolume_ = 0;
};

} // namespace qorin::QORIN_LEVEL
