#include "render/render_frame.h"

#include "objects/qor_object.h"
#include "os/job_queue.h"
#include "render/gamma_table.h"
#include "render/kernels/kernels.h"
#include "scene/camera.h"
#include "scene/lighting.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"
#include "scene/scene_reading.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr float EndlessDistance = 1e20f;

// So many tiles side by side are one job: they look for their shapes in the whole list together.
constexpr int TilesPerJob = 4;

int tilesAcross(int pixels) { return (pixels + TileSize - 1) / TileSize; }

// From the scene into the picture's space.
Mat4 pictureTransform(const VisuParamsAttributes& camera, const FrameView& view)
{
    Mat4 transform = camera.viewTransform();
    const float depth = view.isParallel ? camera.getScale() : 1,
                across = view.isParallel ? depth : view.focalLength;
    for (Vect3* const row :
         {&transform.linear.x, &transform.linear.y, &transform.linear.z, &transform.origin})
        *row = *row * Vect3{across, across, depth};
    return transform;
}

FrameView frameView(const VisuParamsAttributes& camera, PictureSize size, const Box3& scene)
{
    const float near = std::max(camera.nearDistance(length(scene.size())), 1e-20f);
    FrameView view;
    view.width = size.width;
    view.height = size.height;
    view.isParallel = !camera.hasPerspective();
    view.focalLength = view.isParallel ? 1 : camera.scaledFocalLength(static_cast<float>(size.width));
    view.nearestKey = view.isParallel ? -near * camera.getScale() : 1 / near;
    view.farthestKey = view.isParallel ? -EndlessDistance : 1 / EndlessDistance;
    if (view.isParallel)
        view.keySlack = 1e-6f * length(scene.size()) * camera.getScale();
    return view;
}

SampleGrid plainSamples()
{
    SampleGrid samples;
    for (int row = 0; row < SampleGrid::PlainGroups; ++row) {
        for (int lane = 0; lane < 8; ++lane) {
            samples.x[row][lane] = static_cast<float>(lane) + 0.5f;
            samples.y[row][lane] = static_cast<float>(row) + 0.5f;
        }
    }
    return samples;
}

// Four samples a pixel, no two of which share a row or a column of sixteenths: edges of any slope come out
// even.
SampleGrid refinedSamples()
{
    constexpr Vect2 Places[] = {
        {0.40625f, 0.15625f}, {0.90625f, 0.40625f}, {0.15625f, 0.65625f}, {0.65625f, 0.90625f}};
    SampleGrid samples;
    samples.groups = SampleGrid::RefinedGroups;
    for (int group = 0; group < SampleGrid::RefinedGroups; ++group) {
        for (int lane = 0; lane < 8; ++lane) {
            const int row = group / 4, column = group % 4 * 2 + lane / 4;
            samples.x[group][lane] = static_cast<float>(column) + Places[lane % 4].x;
            samples.y[group][lane] = static_cast<float>(row) + Places[lane % 4].y;
        }
    }
    return samples;
}

WorkLights workLights(const WorkLighting& lighting, const Mat3& toCamera)
{
    WorkLights lights;
    lights.ambient = lighting.getAmbientIntensity() / lighting.getSaturation();
    for (const QorDirLight& light : lighting.getLights()) {
        if (lights.count == WorkLights::Most)
            break;
        const Vect3 vector = light.lightVector() * toCamera / lighting.getSaturation();
        std::copy_n(&vector.x, 3, lights.vectors[lights.count++]);
    }
    return lights;
}

} // namespace

Renderer::Renderer() = default;
Renderer::~Renderer() = default;

void Renderer::draw(const FrameRequest& request, Picture24& target)
{
    const VisuParamsAttributes& camera = *request.camera;
    const QorUniverse& universe = *request.object->getUniverse();
    const SceneReading reading;

    FrameData frame;
    frame.view = frameView(camera, target.getSize(), request.object->getBox());
    frame.options = request.options;
    frame.samples = request.isRefined ? refinedSamples() : plainSamples();
    frame.shapes =
        placer_.place(frame.view, *request.object, pictureTransform(camera, frame.view), request.placing);
    frame.workLights = workLights(universe.workLighting, cameraEulerToMatrix(camera.getOrientation()));
    std::copy_n(&request.background.x, 3, frame.background);
    frame.tones = request.tones->bytes().data();
    const PixelView pixels = target.pixels();
    frame.target = pixels.bytes;
    frame.stride = pixels.stride;

    auto& workers = workers_[request.isRefined];
    workers.resize(static_cast<std::size_t>(JobQueue::workerCount()));
    const int columns = tilesAcross(frame.view.width), rows = tilesAcross(frame.view.height);
    const int jobsAcross = (columns + TilesPerJob - 1) / TilesPerJob;
    const Kernels& kernels = getKernels();
    JobQueue::forEach(jobsAcross * rows, [&](int job, int worker) {
        std::unique_ptr<TileMemory>& memory = workers[static_cast<std::size_t>(worker)];
        if (!memory)
            memory = std::make_unique<TileMemory>(request.isRefined ? 4 : 1);
        const int first = job % jobsAcross * TilesPerJob;
        kernels.drawTiles(frame, job / jobsAcross, first, std::min(TilesPerJob, columns - first), *memory);
    });
}

} // namespace qorin
