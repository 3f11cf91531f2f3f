#include "render/pick.h"

#include "platform/work_limit.h"
#include "render/back_plane.h"
#include "render/frame_view.h"
#include "render/kernels/kernels.h"
#include "scene/camera.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace qorin {

namespace {

// An object on the way from the one that is shown to a mesh.
struct Step {
    const Step* above;
    const PlacedInstance* placed; // that shows the object; null for the first step
    const QorObject* object;
    Mat4 toPicture;
    const QorMaterial* material;
    bool isStuckOn = false;
};

PlacedShape placeAt(const Mat4& toPicture)
{
    PlacedShape shape;
    for (int axis = 0; axis < 3; ++axis)
        std::copy_n(&toPicture.linear[axis].x, 3, shape.axes[axis]);
    std::copy_n(&toPicture.origin.x, 3, shape.origin);
    shape.isMirrored = determinant(toPicture.linear) > 0;
    return shape;
}

// Goes only to where something may lie under the pixel.
class PickWalk {
public:
    PickWalk(const PickRequest& request, const FrameView& view)
        : request_(request),
          view_(view),
          findRectangle_(getKernels().findRectangle)
    {
    }

    struct Found {
        PlacedShape shape;
        PixelRectangle rectangle;
        const Step* step;
    };

    // In the order of the scene.
    std::vector<Found>& walk(const Mat4& toPicture)
    {
        const QorObject& root = *request_.object;
        if (canBeMeant(root))
            addStep({nullptr, nullptr, &root, toPicture, &root.getUniverse()->getDefaultMaterial()});
        // The pointer asks many times a second. Scenes that take so long have more things at one place than
        // anybody can tell apart.
        constexpr int StepsPerLook = 1024;
        for (int steps = 1; !waiting_.empty() && (steps % StepsPerLook || !isOver()); ++steps) {
            const Step& step = *waiting_.back();
            waiting_.pop_back();
            const std::size_t count = waiting_.size();
            if (step.object->getShape())
                addMesh(step);
            else
                addInstances(step);
            std::reverse(waiting_.begin() + static_cast<std::ptrdiff_t>(count), waiting_.end());
        }
        return found_;
    }

private:
    bool isOver()
    {
        const std::size_t bytes = steps_.size() * sizeof(Step) + found_.size() * sizeof(Found);
        return !limit_.take(bytes - std::exchange(countedBytes_, bytes)) || limit_.isOver();
    }

    bool canBeMeant(const QorObject& object) const
    {
        if (!request_.showsLights && object.getLightSource())
            return false;
        return request_.filter.pickableOnly
                   ? object.hasFlag(QorObject::Pickable)
                   : !object.hasFlag(QorObject::Hidden) && !object.hasFlag(QorObject::LookedThrough);
    }

    void addStep(const Step& step) { waiting_.push_back(&steps_.emplace_back(step)); }

    void addInstances(const Step& step)
    {
        const PlacedShape place = placeAt(step.toPicture);
        step.object->visitInstanceGroups([&](const Box3& box, std::span<const PlacedInstance> instances) {
            if (mayCover(place, box))
                for (const PlacedInstance& placed : instances)
                    addInstance(step, placed);
        });
    }

    void addInstance(const Step& above, const PlacedInstance& placed)
    {
        const QorObject& object = *placed.object;
        const SO* const ignored = request_.filter.ignored;
        if (!canBeMeant(object) || (ignored && placed.instance->hangsOn(*ignored)) ||
            (object.hasFlag(QorObject::AlwaysHidden) && !request_.filter.pickableOnly))
            return;
        const Step step{&above,
                        &placed,
                        &object,
                        placed.matrix * above.toPicture,
                        placed.material ? placed.material : above.material,
                        above.isStuckOn || placed.isStuckOn};
        if (mayCover(placeAt(step.toPicture), object.getBoxWithLights()))
            addStep(step);
    }

    // Boxes leave out what is always hidden, and that may be pickable.
    bool mayCover(const PlacedShape& place, const Box3& box) const
    {
        PixelRectangle rectangle;
        return request_.filter.pickableOnly || covers(place, box, rectangle);
    }

    bool covers(const PlacedShape& place, const Box3& box, PixelRectangle& rectangle) const
    {
        const auto [x, y] = request_.pixel;
        return box.valid() && findRectangle_(view_, place, box, rectangle) && x >= rectangle.left &&
               x <= rectangle.right && y >= rectangle.bottom && y <= rectangle.top;
    }

    void addMesh(const Step& step)
    {
        const QorShape& mesh = *step.object->getShape();
        Found found{placeAt(step.toPicture), {}, &step};
        found.shape.object = step.object;
        found.shape.mesh = &mesh.getDrawnMesh().getArrays();
        found.shape.isTwoSided = mesh.isTwoSided() || step.material->values().twoSided;
        found.shape.clusterCount = 1;
        for (std::uint32_t i = 0; i < found.shape.mesh->clusterCount; ++i) {
            if (!covers(found.shape, found.shape.mesh->clusters[i].box, found.rectangle))
                continue;
            found.shape.firstCluster = i;
            found.shape.order = orderOf(found_.size(), step.isStuckOn);
            found.shape.reachesNear = found.rectangle.reachesNear;
            found_.push_back(found);
        }
    }

    const PickRequest& request_;
    const FrameView& view_;
    const decltype(Kernels::findRectangle) findRectangle_;
    std::deque<Step> steps_;
    std::vector<const Step*> waiting_;
    std::vector<Found> found_;
    const WorkLimit limit_{200};
    std::size_t countedBytes_ = 0;
};

bool isAskedFor(const PickRequest& request, const PlacedInstance& placed)
{
    const PickFilter& filter = request.filter;
    const SO& instance = *placed.instance;
    const bool catches = filter.catchMaterial ||
                         (filter.ownMaterial && instance.getUniverse() == request.object->getUniverse());
    return (catches && instance.catchesMaterial()) || (filter.tooltips && placed.hasTooltip) ||
           instance.getScripts().hasAny(filter.scripts);
}

// From the mesh outwards, the first instance that can be meant.
const Step* findMeant(const PickRequest& request, const Step* step)
{
    while (step->placed && step->above->placed && !isAskedFor(request, *step->placed))
        step = step->above;
    return step->placed ? step : nullptr;
}

// The picture's space is the camera's, with x and y stretched by the focal length.
Mat4 toCameraSpace(const Mat4& toPicture, const FrameView& view)
{
    const Vect3 scales{1 / view.focalLength, 1 / view.focalLength, 1};
    const Mat3& linear = toPicture.linear;
    return {{linear.x * scales, linear.y * scales, linear.z * scales}, toPicture.origin * scales};
}

} // namespace

std::optional<Pick> pickAt(const PickRequest& request)
{
    const auto [x, y] = request.pixel;
    if (x < 0 || y < 0 || x >= request.size.width || y >= request.size.height)
        return {};

    FrameData frame;
    frame.view = makeFrameView(*request.camera, request.size, request.object->getBoxWithLights());
    frame.samples = makePixelCenters();
    PickWalk walk(request, frame.view);
    std::vector<PickWalk::Found>& found = walk.walk(getPictureTransform(*request.camera, frame.view));
    std::stable_sort(found.begin(), found.end(),
                     [](const auto& a, const auto& b) { return a.rectangle.nearest > b.rectangle.nearest; });
    std::vector<PlacedShape> shapes;
    std::vector<PixelRectangle> rectangles;
    for (const PickWalk::Found& each : found) {
        shapes.push_back(each.shape);
        rectangles.push_back(each.rectangle);
    }
    const PlacedGroup group{{}, rectangles.data(), shapes.data(), static_cast<std::uint32_t>(found.size())};
    frame.shapes = {&group, 1};

    const WorkLimit tileLimit(WorkLimit::AnyTime);
    TileMemory memory(1, tileLimit);
    PickedSurface surface;
    if (found.empty() || !getKernels().pickSurface(frame, x, y, memory, surface))
        return {};
    const std::ptrdiff_t hit = surface.shape - shapes.data();
    const Step& mesh = *found[static_cast<std::size_t>(hit)].step;
    const Step* const meant = findMeant(request, &mesh);

    Pick pick{meant ? meant->placed->instance : nullptr,
              mesh.object,
              {surface.point[0], surface.point[1], surface.point[2]},
              {surface.normal[0], surface.normal[1], surface.normal[2]},
              toCameraSpace((meant ? meant : &mesh)->toPicture, frame.view)};
    if (frame.view.isParallel) {
        // The scale of the camera enlarges the picture, and nothing in the scene.
        const float unit = 1 / request.camera->getScale();
        pick.point *= unit;
        pick.toCamera = {pick.toCamera.linear * unit, pick.toCamera.origin * unit};
    }
    if (request.shading &&
        isBehindBackPlane(*request.object, *request.shading, *request.camera, pick.point.z))
        return {};
    return pick;
}

} // namespace qorin
