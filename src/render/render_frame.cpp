#include "render/render_frame.h"

#include "core/angles.h"
#include "os/job_queue.h"
#include "render/frame_lights.h"
#include "render/frame_view.h"
#include "render/render_options.h"
#include "render/sample_grids.h"
#include "render/tile_memory.h"
#include "render/wireframe.h"
#include "scene/camera.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"
#include "scene/scene_reading.h"

#include <algorithm>

namespace qorin {

namespace {

void setAntialiasing(FrameData& frame, const Antialiasing& antialiasing)
{
    const RefinedSamples samples = refinedSamples(antialiasing.isAdaptive, antialiasing.jitter);
    frame.samples = samples.first;
    frame.refinement.isOn = antialiasing.isAdaptive;
    constexpr float Weights[] = {1.33f, 1, 2}; // the eye sees less of red and blue
    for (int channel = 0; channel < 3; ++channel)
        frame.refinement.thresholds[channel] = Weights[channel] * antialiasing.threshold;
    std::ranges::copy(samples.others, frame.refinement.samples);
    if (antialiasing.filter && antialiasing.filter->weights() != FilterKernel().weights()) {
        frame.filter = antialiasing.filter->weights().data();
        frame.tileBorder = 1;
        frame.tileStep = TileSize - 2;
    }
}

// Reflection maps show the surroundings as one sees them from inside, with their middle behind the scene.
Mat3 surroundings(const Mat3& toCamera) { return transposed(toCamera) * rotationZ(Pi / 2) * -1; }

} // namespace

void FrameRequest::setQuality(const RenderOptions& quality)
{
    options.reflections = quality.hasReflections();
    options.specularLighting = quality.hasSpecularLighting();
    options.smoothShading = quality.hasSmoothShading();
    options.bumpMapping = quality.hasBumpMapping();
    options.mipmapsScaling = quality.getMipmapsScaling();
    tones = &quality.getToneTable();
    antialiasing = {quality.getAntialiasingMethod() == RenderOptions::Adaptive,
                    quality.getRefinementThreshold(), quality.getAntialiasingJitter(),
                    &quality.getFilterKernel()};
}

std::vector<PlacedRoot> getRoots(const FrameRequest& request, const Mat4& toPicture)
{
    std::vector<PlacedRoot> roots{{request.object, toPicture}};
    for (const PlacedSymbol& symbol : request.symbols)
        roots.push_back({symbol.object, symbol.toScene * toPicture, symbol.isHighlighted});
    return roots;
}

struct Renderer::Memory {
    WireframeRenderer wireframe;
    ShapePlacer placer;
    RealLightCollector realLights;
};

Renderer::Renderer() = default;
Renderer::~Renderer() = default;

bool Renderer::draw(const FrameRequest& request, Picture24& target)
{
    const JobQueue::Vigil vigil;
    if (!memory_)
        memory_ = std::make_unique<Memory>();
    tiles_.begin(request.goesOn);
    wasLate_ = false;
    if (entryOf(request.shading).hasLines) {
        wasLate_ = !memory_->wireframe.draw(request, target);
    } else if (request.camera->getStereoMode() != VisuParamsAttributes::BothEyes) {
        drawEye(request, Eye::Only, target);
    } else {
        drawEye(request, Eye::LeftOfTwo, target);
        drawEye(request, Eye::RightOfTwo, target);
    }
    return tiles_.isAnyMissing();
}

void Renderer::releaseMemory()
{
    memory_.reset();
    tiles_.releaseMemory();
}

void Renderer::drawEye(const FrameRequest& request, Eye eye, Picture24& target)
{
    const VisuParamsAttributes& camera = *request.camera;
    const QorUniverse& universe = *request.object->getUniverse();
    const ShadingEntry& look = entryOf(request.shading);
    const double start = inputDevices().milliseconds();

    FrameData frame;
    frame.view = makeFrameView(camera, target.getSize(), request.object->getBoxWithLights(), eye);
    frame.eye = eye;
    frame.options = request.options;
    frame.hasFlatColors = look.hasFlatColors;
    if (look.hasFlatColors)
        frame.options.smoothShading = frame.options.bumpMapping = false;
    frame.centers = makePixelCenters();
    if (request.isRefined)
        setAntialiasing(frame, request.antialiasing);
    else
        frame.samples = frame.centers;
    const Mat4 toPicture = getPictureTransform(camera, frame.view);
    Mat4 toCamera = cameraTransform(camera);
    toCamera.origin.x -= frame.view.eyeOffset;
    std::vector<PlacedRoot> roots = getRoots(request, toPicture);
    background_.prepare(request, frame, roots);

    const SceneReading reading;
    const WorkLimit placingLimit(request.stepTime);
    PlacingOptions placing = request.placing;
    placing.limit = &placingLimit;
    frame.shapes = memory_->placer.place(frame.view, roots, placing);
    const WorkLimit lightingLimit(request.stepTime);
    if (look.hasSceneLights)
        memory_->realLights.collect(*request.object, toCamera, lightingLimit, frame);
    else
        frame.workLights = collectWorkLights(universe.workLighting, toCamera);
    frame.selection = request.selection;
    const Mat3 toSurroundings = surroundings(cameraEulerToMatrix(camera.getOrientation()));
    for (int axis = 0; axis < 3; ++axis)
        std::copy_n(&toSurroundings[axis].x, 3, frame.surroundings[axis]);
    static const GammaTable PlainTones;
    frame.tones = request.tones->bytes().data();
    frame.hasPlainTones = request.tones->bytes() == PlainTones.bytes();
    frame.hasPlainFaces = request.hasPlainFaces;
    if (target.getStamp() != drawnPicture_)
        tiles_.forgetColors();
    const PixelView pixels = target.pixels();
    frame.target = pixels.bytes;
    frame.stride = pixels.stride;
    wasLate_ |= placingLimit.hasStopped() || lightingLimit.hasStopped();
    if (!wasLate_ || request.stepTime < WorkLimit::AnyTime) {
        // When only slow tiles are left, they get what the first two steps have not used.
        const double time = tiles_.areSlow() ? 3 * request.stepTime - (inputDevices().milliseconds() - start)
                                             : request.stepTime;
        const WorkLimit drawingLimit(time);
        frame.limit = &drawingLimit;
        tiles_.draw(frame, time);
        wasLate_ |= drawingLimit.hasStopped() || tiles_.isMemoryFull();
    }
    drawnPicture_ = target.getStamp();
    background_.release();
}

} // namespace qorin
