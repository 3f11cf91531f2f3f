#include "render/render_frame.h"

#include "core/angles.h"
#include "core/attempt.h"
#include "os/job_queue.h"
#include "render/frame_lights.h"
#include "render/frame_view.h"
#include "render/kernels/kernels.h"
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
#include <atomic>
#include <numeric>
#include <optional>

namespace qorin {

namespace {

// So many tiles side by side are one job: they look for their shapes in the whole list together. In small
// windows there are fewer, or some workers would have nothing to do.
constexpr int MostTilesPerJob = 4, JobsPerWorker = 4;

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

// What a failed tile shows: the background. Tiles count from the lower left corner.
void clearTile(const FrameData& frame, int row, int column)
{
    const auto toByte = [&](float light) {
        return frame.tones[static_cast<int>(Range{0, 1}.clamp(light) * 4095)];
    };
    const std::uint8_t pixel[] = {toByte(frame.background[2]), toByte(frame.background[1]),
                                  toByte(frame.background[0]), 255};
    const int left = column * frame.tileStep, bottom = row * frame.tileStep;
    for (int y = bottom; y < std::min(bottom + frame.tileStep, frame.view.height); ++y)
        for (int x = left; x < std::min(left + frame.tileStep, frame.view.width); ++x)
            std::ranges::copy(pixel, frame.target + frame.stride * y + std::ptrdiff_t{4} * x);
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

    // Each worker may have the same millions of things in its tiles.
    const WorkLimit tileLimit{WorkLimit::AnyTime,
                              WorkLimit::UsualMemory / 4 * static_cast<std::size_t>(JobQueue::workerCount())};
    std::vector<std::unique_ptr<TileMemory>> workers[2]; // for plain and for refined frames
};

Renderer::Renderer() = default;
Renderer::~Renderer() = default;

bool Renderer::draw(const FrameRequest& request, Picture24& target)
{
    const JobQueue::Vigil vigil;
    if (!memory_)
        memory_ = std::make_unique<Memory>();
    MissingTiles wanted = std::exchange(missing_, {});
    if (!request.goesOn)
        wanted.clear();
    wasLate_ = false;
    if (entryOf(request.shading).hasLines) {
        wasLate_ = !memory_->wireframe.draw(request, target);
    } else if (request.camera->getStereoMode() != VisuParamsAttributes::BothEyes) {
        drawEye(request, Eye::Only, wanted, target);
    } else {
        drawEye(request, Eye::LeftOfTwo, wanted, target);
        drawEye(request, Eye::RightOfTwo, wanted, target);
    }
    return std::ranges::any_of(missing_, [](Missing reason) { return reason != Missing::No; });
}

void Renderer::releaseMemory() { memory_.reset(); }

void Renderer::drawEye(const FrameRequest& request, Eye eye, const MissingTiles& wanted, Picture24& target)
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
        tileColors_.clear();
    const PixelView pixels = target.pixels();
    frame.target = pixels.bytes;
    frame.stride = pixels.stride;
    wasLate_ |= placingLimit.hasStopped() || lightingLimit.hasStopped();
    if (!wasLate_ || request.stepTime < WorkLimit::AnyTime) {
        // When only slow tiles are left, they get what the first two steps have not used.
        const bool areSlow = !wanted.empty() && std::ranges::find(wanted, Missing::Waits) == wanted.end();
        const double time =
            areSlow ? 3 * request.stepTime - (inputDevices().milliseconds() - start) : request.stepTime;
        const WorkLimit drawingLimit(time);
        frame.limit = &drawingLimit;
        drawTiles(frame, wanted, areSlow ? Missing::IsSlow : Missing::Waits, time);
        wasLate_ |= drawingLimit.hasStopped() || memory_->tileLimit.hasStopped();
    }
    drawnPicture_ = target.getStamp();
    background_.release();
}

void lookAtTime(const FrameData& frame)
{
    if (frame.limit && frame.limit->isOver())
        throw OutOfTime();
}

void Renderer::drawTiles(const FrameData& frame, const MissingTiles& wanted, Missing reason, double time)
{
    const bool isRefined = frame.samples.groups == SampleGrid::RefinedGroups;
    auto& workers = memory_->workers[isRefined];
    workers.resize(static_cast<std::size_t>(JobQueue::workerCount()));
    const auto tilesAcross = [&](int pixels) { return (pixels + frame.tileStep - 1) / frame.tileStep; };
    const int columns = tilesAcross(frame.view.width), rows = tilesAcross(frame.view.height);
    const auto tileCount = static_cast<std::size_t>(columns * rows);
    const bool goesOn = wanted.size() == tileCount;
    const int tilesPerJob =
        goesOn ? 1
               : std::clamp(columns * rows / (JobsPerWorker * JobQueue::workerCount()), 1, MostTilesPerJob);
    if (tileColors_.size() != tileCount)
        tileColors_.assign(tileCount, 0);
    missing_.resize(tileCount);
    const int jobsAcross = (columns + tilesPerJob - 1) / tilesPerJob;
    std::atomic_flag hasFailed;

    const auto drawTiles = [&](int row, int first, int count, int worker) {
        std::unique_ptr<TileMemory>& memory = workers[static_cast<std::size_t>(worker)];
        try {
            if (!memory)
                memory = std::make_unique<TileMemory>(isRefined ? 4 : 1, memory_->tileLimit);
            getKernels().drawTiles(frame, row, first, count, tileColors_.data() + row * columns + first,
                                   *memory);
            return true;
        } catch (const OutOfTime&) {
            throw;
        } catch (...) {
            memory.reset(); // others may need it
            if (!hasFailed.test_and_set())
                traceFailure("A part of the picture");
            return false;
        }
    };
    const auto drawStrip = [&](int row, int first, int count, int worker) {
        if (drawTiles(row, first, count, worker))
            return;
        for (int column = first; column < first + count; ++column)
            if (!drawTiles(row, column, 1, worker))
                clearTile(frame, row, column);
    };

    // A frame takes its time where the one before did. What takes long comes first, so that no worker begins
    // with it when the others are done.
    std::vector<double> timesOfRest;
    std::vector<double>& times = goesOn ? timesOfRest : jobTimes_[isRefined];
    times.resize(static_cast<std::size_t>(jobsAcross * rows));
    std::vector<std::size_t> order(times.size());
    std::iota(order.begin(), order.end(), 0);
    if (goesOn) {
        std::erase_if(order, [&](std::size_t tile) { return wanted[tile] != reason; });
        for (std::size_t tile = 0; tile < tileCount; ++tile)
            if (wanted[tile] != reason)
                missing_[tile] = wanted[tile];
    }
    std::ranges::sort(order, std::greater(), [&](std::size_t job) { return times[job]; });
    const auto now = [] { return inputDevices().milliseconds(); };
    JobQueue::forEach(static_cast<int>(order.size()), [&](int number, int worker) {
        const std::size_t job = order[static_cast<std::size_t>(number)];
        const int row = static_cast<int>(job) / jobsAcross,
                  first = static_cast<int>(job) % jobsAcross * tilesPerJob,
                  count = std::min(tilesPerJob, columns - first);
        std::optional<double> start;
        try {
            lookAtTime(frame);
            start = now();
            drawStrip(row, first, count, worker);
            times[job] = now() - *start;
        } catch (const OutOfTime&) {
            const double taken = start ? now() - *start : 0;
            // The next frame begins with these, and first of all with those that this one has not begun.
            times[job] = 2 * time - taken;
            // A single tile that has had most of the time is slow, and a slow one would never be done.
            const bool hadItsTime = goesOn && taken >= time / 2;
            if (!hadItsTime || reason != Missing::IsSlow)
                std::fill_n(missing_.begin() + row * columns + first, count,
                            hadItsTime ? Missing::IsSlow : reason);
        }
    });
}

} // namespace qorin
