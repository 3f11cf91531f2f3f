// Draws what a camera sees of an object and of all that it holds.
//
// The scene must be ready (finishUniverseLoad), and stays as it is until the call returns.
#pragma once

#include "pictures/picture24.h"
#include "platform/work_limit.h"
#include "render/frame_background.h"
#include "render/place_shapes.h"
#include "render/shading.h"
#include "render/tile_jobs.h"

namespace qorin {

class FilterKernel;
class GammaTable;
class RenderOptions;
class TruePicture;
class VisuParamsAttributes;

// Something of another universe that is drawn in the scene as if it stood there.
struct PlacedSymbol {
    const QorObject* object;
    Mat4 toScene;
    bool isHighlighted = false;
};

// How refined frames smooth their edges.
struct Antialiasing {
    bool isAdaptive = false;
    float threshold = 1; // how much light makes an edge worth more than four samples a pixel
    float jitter = 0;
    const FilterKernel* filter = nullptr; // null for the box
};

struct FrameRequest {
    const QorObject* object = nullptr;
    const VisuParamsAttributes* camera = nullptr;
    PlacingOptions placing;
    std::vector<PlacedSymbol> symbols;
    Shading shading = Shading::Textured;
    ShadingOptions options;
    SelectionTint selection;
    Vect3 background;
    bool showsPictures = true;             // behind the scene: what its universe says, else the colour alone
    bool showsPanoramas = true;            // among these, those that lie all around
    const TruePicture* panorama = nullptr; // in place of the scene, see renderPanorama
    const GammaTable* tones = nullptr;
    bool isRefined = false; // four samples a pixel and more
    Antialiasing antialiasing;
    bool hasPlainFaces = true; // a fast way for most faces, without which pictures differ only by rounding

    // Milliseconds for each of the three steps: finding what is seen, the lights, and the tiles. The first
    // two go on with what they have found by then. With any time at all, the picture is to be whole: it is
    // given up when the user presses Escape, or when the scene has more to see than there is memory for.
    // Tiles that take longer come last, and get what is left of all three steps.
    double stepTime = WorkLimit::AnyTime;
    bool goesOn = false; // the frame before was not finished, and only its missing tiles are to be drawn

    // Sets all that the user can choose: the switches of the shading, the tones and the antialiasing. The
    // options must live until the frame is drawn.
    void setQuality(const RenderOptions& quality);
};

// All that is to be placed, from its own coordinates into the picture's space.
std::vector<PlacedRoot> getRoots(const FrameRequest& request, const Mat4& toPicture);

class Renderer {
public:
    Renderer();
    ~Renderer();

    // A part of the picture that could not be drawn shows the background, and is told to the trace. Tiles for
    // which there was no time stay as they are, and come first in the next frame. Answers whether it is worth
    // while to go on with them: some cannot be drawn in the time at all.
    bool draw(const FrameRequest& request, Picture24& target);

    // Whether the limit was over in any step of the latest frame.
    bool wasLate() const { return wasLate_; }

    // Until the next frame, which then takes a little longer.
    void releaseMemory();

private:
    struct Memory;

    void drawEye(const FrameRequest& request, Eye eye, Picture24& target);

    std::unique_ptr<Memory> memory_; // what frames fill anew, and keep for the next one
    FrameBackground background_;

    TileJobs tiles_;
    std::uint64_t drawnPicture_ = 0; // the one that was drawn last
    bool wasLate_ = false;
};

} // namespace qorin
