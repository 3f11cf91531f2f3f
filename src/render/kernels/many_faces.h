// Colours samples of one shape eight at a time, when each may show a face of its own. So fine meshes, most of
// whose faces are seen in a few pixels, cost by the pixel and not by the face.
//
//     ManyFaces faces(frame, place, memory);
//     if (faces.include(run)) {                  // the face goes with the others of its shape
//         faces.choose(run);
//         if (faces.arePlain())
//             colour = faces.colorAt(numbers, lanes, x, y);
//     }
#pragma once

#include "render/kernels/face_corners.h"
#include "render/kernels/plain_faces.h"

namespace qorin::QORIN_LEVEL {

class ManyFaces {
public:
    ManyFaces(const FrameData& frame, const TilePlace& tile, ColorMemory& memory)
        : frame_(frame),
          tile_(tile),
          memory_(memory)
    {
    }

    // Whether a face is coloured together with the others of its shape, since each has only a few samples, or
    // since they are round.
    bool include(const FaceRun& run) const;

    // The shape of this face. All that follows is about its faces, as far as they lie in the same shadows.
    void choose(const FaceRun& run);
    bool arePlain() const { return surface_.isPlain; }
    bool areSmooth() const { return isSmooth_; }

    // Which of eight faces are the shape's.
    I8 findOwn(I8 numbers) const
    {
        return (numbers >= static_cast<std::int32_t>(firstRun_)) &
               (numbers < static_cast<std::int32_t>(endRun_));
    }

    // Of the shape's faces with these numbers, at places in the tile. Only some lanes count.
    Vector<F8> colorAt(I8 numbers, I8 lanes, F8 x, F8 y) const;

    // Works out the colours of all small faces at once. On most of them the light hardly changes.
    void findSmallColors() const;

    // A row of pixels with four samples each, of flat faces. Every one is coloured once for a pixel, in the
    // middle of its samples there. `place` is that of the cell, and the samples' places lie in it.
    void colorRow(int firstGroup, const Columns& samplesX, const Columns& samplesY, CellPlace place) const;

private:
    struct Lanes;

    template <bool IsSmooth, bool HasPicture, bool HasSuns>
    Vector<F8> find(I8 numbers, F8 x, F8 y) const;
    Vector<F8> findNormals(const Lanes& lanes) const;
    Vector<F8> findTexels(const Lanes& lanes) const;
    F8 findScales(const Lanes& lanes) const;
    F8 findLevels(const Lanes& lanes) const;
    template <bool HasSuns>
    Vector<F8> findFor(I8 numbers, F8 x, F8 y) const;

    // The most that the colour of a flat face may change: on a pixel, as the eye looks from elsewhere, and on
    // so much of the scene as a pixel shows where the key is 1.
    struct Slope {
        float ofView = 0, ofPlace = 0;
    };
    Slope findSlope() const;

    const FrameData& frame_;
    const TilePlace tile_;
    ColorMemory& memory_;

    const PlacedShape* shape_ = nullptr;
    std::uint32_t shapeNumber_ = 0, firstRun_ = 0, endRun_ = 0;
    unsigned shadows_ = 0; // in which all of them lie
    PlainSurface surface_;
    bool isSmooth_ = false, hasPicture_ = false;
    UprightAxes upright_;
    RoundScale round_;
    float roundLevel_ = 0; // where only that scale counts
};

} // namespace qorin::QORIN_LEVEL
