#include "view/screen_extent.h"

#include "platform/work_limit.h"
#include "scene/qor_object.h"

#include <algorithm>
#include <vector>

namespace qorin {

namespace {

class ExtentWalk {
public:
    ExtentWalk(bool isParallel, bool withLights, const WorkLimit& limit)
        : isParallel_(isParallel),
          withLights_(withLights),
          limit_(limit)
    {
    }

    ScreenExtent measure(const QorObject& root, const Mat4& toPicture)
    {
        if (isCounted(root))
            places_.push_back({boxOf(root), toPicture, &root, {}});
        constexpr int PlacesPerLook = 64;
        bool isOver = limit_.isOver();
        for (int count = 1; !places_.empty(); ++count) {
            const Place place = places_.back();
            places_.pop_back();
            if (count % PlacesPerLook == 0)
                isOver = limit_.isOver();
            if (!addsNothing(place) && !(isOver ? addBox(place) : enter(place)))
                return {{-ScreenExtent::Far, -ScreenExtent::Far}, {ScreenExtent::Far, ScreenExtent::Far}};
        }
        return extent_;
    }

private:
    // An object, or some instances in one.
    struct Place {
        Box3 box;
        Mat4 toPicture;
        const QorObject* object;
        std::span<const PlacedInstance> instances;
    };

    bool isCounted(const QorObject& object) const
    {
        return !object.hasFlag(QorObject::Hidden) && (withLights_ || !object.getLightSource());
    }

    const Box3& boxOf(const QorObject& object) const
    {
        return withLights_ ? object.getBoxWithLights() : object.getBox();
    }

    // Most of a scene lies between what has been seen of it before.
    bool addsNothing(const Place& place) const
    {
        if (!place.box.valid())
            return false;
        const auto corners = place.box.corners();
        return std::all_of(corners.begin(), corners.end(), [&](const Vect3& corner) {
            const Vect3 point = corner * place.toPicture;
            const Vect2 seen = project(point);
            return isBeforeEye(point) && seen.x >= extent_.min.x && seen.x <= extent_.max.x &&
                   seen.y >= extent_.min.y && seen.y <= extent_.max.y;
        });
    }

    // False when something lies behind the eye.
    bool enter(const Place& place)
    {
        if (!place.object) {
            for (const PlacedInstance& placed : place.instances)
                if (isCounted(*placed.object) && !placed.object->hasFlag(QorObject::AlwaysHidden))
                    places_.push_back(
                        {boxOf(*placed.object), placed.matrix * place.toPicture, placed.object, {}});
            return true;
        }
        if (const QorShape* const mesh = place.object->getShape())
            return std::all_of(
                mesh->getVertices().begin(), mesh->getVertices().end(),
                [&](const ShapeVertex& vertex) { return add(vertex.position * place.toPicture); });
        place.object->visitInstanceGroups([&](const Box3& box, std::span<const PlacedInstance> instances) {
            places_.push_back({box, place.toPicture, nullptr, instances});
        });
        return true;
    }

    bool addBox(const Place& place)
    {
        if (!place.box.valid())
            return true;
        const auto corners = place.box.corners();
        return std::all_of(corners.begin(), corners.end(),
                           [&](const Vect3& corner) { return add(corner * place.toPicture); });
    }

    bool add(const Vect3& point)
    {
        const Vect2 seen = project(point);
        extent_.min = {std::min(extent_.min.x, seen.x), std::min(extent_.min.y, seen.y)};
        extent_.max = {std::max(extent_.max.x, seen.x), std::max(extent_.max.y, seen.y)};
        return isBeforeEye(point);
    }

    bool isBeforeEye(const Vect3& point) const { return isParallel_ || point.z > 0; }
    Vect2 project(const Vect3& point) const
    {
        return isParallel_ ? Vect2{point.x, point.y} : Vect2{point.x, point.y} / point.z;
    }

    const bool isParallel_, withLights_;
    const WorkLimit& limit_;
    std::vector<Place> places_;
    ScreenExtent extent_;
};

} // namespace

ScreenExtent measureOnScreen(const QorObject& object, const Mat4& toPicture, bool isParallel, bool withLights,
                             const WorkLimit& limit)
{
    return ExtentWalk(isParallel, withLights, limit).measure(object, toPicture);
}

} // namespace qorin
