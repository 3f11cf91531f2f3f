#include "view/screen_extent.h"

#include "platform/work_limit.h"
#include "scene/qor_object.h"

#include <algorithm>
#include <array>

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

    void addRoot(const QorObject& root, const Mat4& toPicture)
    {
        if (isCounted(root))
            places_.push_back({boxOf(root), toPicture, &root, {}, nullptr});
    }

    void addPart(const PlacedInstance& part, const Mat4& toPicture)
    {
        places_.push_back({boxOf(*part.object), part.matrix * toPicture, part.object, {}, &part});
    }

    ScreenExtent measure()
    {
        constexpr int PlacesPerLook = 64;
        bool isOver = limit_.isOver();
        for (int count = 1; !places_.empty(); ++count) {
            const Place place = places_.back();
            places_.pop_back();
            part_ = place.part;
            if (count % PlacesPerLook == 0)
                isOver = limit_.isOver();
            if (!addsNothing(place) && !(isOver ? addBox(place) : enter(place))) {
                outermost_.fill(part_);
                return {{-ScreenExtent::Far, -ScreenExtent::Far}, {ScreenExtent::Far, ScreenExtent::Far}};
            }
        }
        return extent_;
    }

    // On each side; null for what is no part.
    const std::array<const PlacedInstance*, 4>& getOutermost() const { return outermost_; }

private:
    // An object, or some instances in one.
    struct Place {
        Box3 box;
        Mat4 toPicture;
        const QorObject* object;
        std::span<const PlacedInstance> instances;
        const PlacedInstance* part; // the instance in the root to which it belongs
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
                    places_.push_back({boxOf(*placed.object),
                                       placed.matrix * place.toPicture,
                                       placed.object,
                                       {},
                                       place.part ? place.part : &placed});
            return true;
        }
        if (const QorShape* const mesh = place.object->getShape())
            return std::all_of(
                mesh->getVertices().begin(), mesh->getVertices().end(),
                [&](const ShapeVertex& vertex) { return add(vertex.position * place.toPicture); });
        place.object->visitInstanceGroups([&](const Box3& box, std::span<const PlacedInstance> instances) {
            places_.push_back({box, place.toPicture, nullptr, instances, place.part});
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
        const auto reach = [&](float& end, float place, bool isFarther, int side) {
            if (!isFarther)
                return;
            end = place;
            outermost_[side] = part_;
        };
        reach(extent_.min.x, seen.x, seen.x < extent_.min.x, 0);
        reach(extent_.min.y, seen.y, seen.y < extent_.min.y, 1);
        reach(extent_.max.x, seen.x, seen.x > extent_.max.x, 2);
        reach(extent_.max.y, seen.y, seen.y > extent_.max.y, 3);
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
    const PlacedInstance* part_ = nullptr; // of the place that is looked at
    std::array<const PlacedInstance*, 4> outermost_{};
};

} // namespace

ScreenExtent ScreenMeasure::measure(const Mat4& toPicture, bool isParallel)
{
    ExtentWalk walk(isParallel, withLights_, limit_);
    walk.addRoot(object_, toPicture);
    const ScreenExtent extent = walk.measure();
    for (const PlacedInstance* const part : walk.getOutermost())
        if (part && std::ranges::find(outermost_, part) == outermost_.end())
            outermost_.push_back(part);
    return extent;
}

ScreenExtent ScreenMeasure::measureOutermost(const Mat4& toPicture, bool isParallel) const
{
    ExtentWalk walk(isParallel, withLights_, limit_);
    for (const PlacedInstance* const part : outermost_)
        walk.addPart(*part, toPicture);
    return walk.measure();
}

} // namespace qorin
