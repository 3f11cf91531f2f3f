#include "scene/preparation.h"

#include "os/job_queue.h"
#include "platform/work_limit.h"
#include "scene/background.h"
#include "scene/lighting.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/picture_batch.h"
#include "scene/qor_animation.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

namespace qorin {

namespace {

QorObject& makeLightMarker(QorUniverse& universe)
{
    QorObject& marker = universe.objects.add(universe.objects.firstFreeName("light"));
    marker.setShape(buildSphereShape(universe, 0.5f, 15));
    return marker;
}

// What a frame needs of the scenes that it shows, and what can be made side by side.
class Batch {
public:
    explicit Batch(std::vector<QorUniverse*> scene) : pictures(std::move(scene)) {}

    PictureBatch pictures;

    void add(const QorShape& shape)
    {
        const bool isLarge = shape.getFaces().size() > 1000;
        (isLarge ? largeShapes_ : shapes_).push_back(&shape);
    }
    void add(const QorMaterial& material)
    {
        pictures.add(material.getSlot(QorMaterial::Texture).picture, true, false);
        pictures.add(material.getSlot(QorMaterial::BumpMap).picture, false, true);
        pictures.add(material.getSlot(QorMaterial::AnisotropyOrientationMap).picture, true, false);
        pictures.add(material.getReflectionMap(), true, false);
        materials_.push_back(&material);
    }

    void prepare()
    {
        pictures.load();
        constexpr std::size_t JobSize = 16;
        forEach(largeShapes_, 1, prepareShape);
        forEach(shapes_, JobSize, prepareShape);
        forEach(materials_, JobSize,
                [](const QorMaterial& material) { material.getDrawnLook(); }); // with its pictures
    }

private:
    template <class T, class Prepare>
    static void forEach(const std::vector<const T*>& items, std::size_t jobSize, Prepare prepare)
    {
        const std::size_t jobs = (items.size() + jobSize - 1) / jobSize;
        JobQueue::forEach(static_cast<int>(jobs), [&](int job, int) {
            const std::size_t first = static_cast<std::size_t>(job) * jobSize;
            for (std::size_t i = first; i < std::min(first + jobSize, items.size()); ++i)
                prepare(*items[i]);
        });
    }

    std::vector<const QorShape*> shapes_, largeShapes_;
    std::vector<const QorMaterial*> materials_;
};

// Numbers of changes only rise, until they begin anew.
bool isLaterChange(std::uint32_t id, std::uint32_t other)
{
    return static_cast<std::int32_t>(id - other) > 0;
}

// Mostly an instance has changed and nothing else, so lists without a change are not gone through.
void prepareChangedLists(QorUniverse& universe, Batch& batch)
{
    const std::uint32_t last = universe.getPreparedChangeId();
    const auto hasChanged = [last](const UniListBase& list) {
        return isLaterChange(list.getChangeId(), last);
    };
    if (!universe.takeChange())
        return;
    if (hasChanged(universe.shapes))
        for (const QorShape& shape : universe.shapes)
            batch.add(shape);
    if (hasChanged(universe.pictures))
        for (QorPicture& picture : universe.pictures)
            batch.pictures.add(&picture, true, false);
    // All that follows may be another player's, who has perhaps never drawn it.
    if (hasChanged(universe.materials))
        for (const QorMaterial& material : universe.materials)
            batch.add(material);
    batch.add(universe.getDefaultMaterial());
    for (const QorMaterial* material : universe.getForeignMaterials())
        batch.add(*material);
    batch.pictures.add(universe.background.getPicture(), true, false);
}

void prepareUniverseData(QorUniverse& universe, Batch& batch)
{
    prepareChangedLists(universe, batch);
    QorObject::prepareChanged(universe);
}

using PictureTest = bool (QorPicture::*)() const;

bool hasOwnPicture(const QorUniverse& universe, PictureTest isSo)
{
    return std::any_of(universe.pictures.begin(), universe.pictures.end(),
                       [isSo](const QorPicture& picture) { return (picture.*isSo)(); });
}

// Whether any picture is so, of those that the scene may show.
bool hasPicture(QorUniverse& universe, PictureTest isSo)
{
    for (QorUniverse* each : universe.withAllInside()) {
        const QorPicture* const behind = each->background.getPicture(); // perhaps another player's
        if (hasOwnPicture(*each, isSo) || (behind && (behind->*isSo)()))
            return true;
        for (const QorMaterial* material : each->getForeignMaterials())
            if (hasOwnPicture(*material->getUniverse(), isSo))
                return true;
    }
    return false;
}

template <class Condition>
PictureWait waitUntil(const Condition& areThere, double milliseconds)
{
    const WorkLimit limit(milliseconds);
    while (!areThere()) {
        if (limit.isOver() || QorPicture::getSilence() > milliseconds)
            return limit.isCancelled() ? PictureWait::Cancelled : PictureWait::TooLong;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return PictureWait::Finished;
}

} // namespace

void moveMeshIntoPart(QorObject& object)
{
    UniList<QorObject>& objects = object.getUniverse()->objects;
    QorObject& part = objects.add(objects.firstFreeName(object.getName()));
    part.setShape(object.getShape());
    part.setFlag(QorObject::MeshPart, true);
    for (const QorObject::Flag flag : {QorObject::NoShadows, QorObject::Pickable})
        part.setFlag(flag, object.hasFlag(flag));
    object.setShape(nullptr);
    object.createSO(&part);
}

void prepareUniverseShapes(QorUniverse& universe)
{
    normalizeObjectsAndMarkLights(universe);
    Batch batch({&universe});
    for (const QorShape& shape : universe.shapes)
        batch.add(shape);
    batch.prepare();
    if (const WorkLighting& lighting = universe.workLighting; lighting.getLights().isEmpty())
        addDefaultDirLight(universe, lighting.getDefaultIntensity());
    universe.animation.refreshAll();
}

void normalizeObjectsAndMarkLights(QorUniverse& universe)
{
    QorObject* marker = nullptr;
    for (QorObject& object : universe.objects) {
        if (object.getShape()) {
            if (!object.getSOs().isEmpty())
                moveMeshIntoPart(object);
        } else if (object.getLightSource() && object.getSOs().isEmpty()) {
            if (!marker)
                marker = &makeLightMarker(universe);
            object.createSO(marker)->setMaterial(
                &makeUnlitMaterial(universe, object.getLightSource()->getColor()));
        }
    }
}

void prepareShape(const QorShape& shape)
{
    shape.getBox();
    shape.countFaces(0);
    shape.getDrawnMesh();
}

void finishUniverseLoad(QorUniverse& universe)
{
    QorPicture::takeArrivals();
    const std::vector<QorUniverse*> scene = universe.withAllInside();
    Batch batch(scene);
    for (QorUniverse* const each : scene)
        prepareUniverseData(*each, batch);
    batch.prepare();
}

void fetchPictures(QorUniverse& universe)
{
    for (QorUniverse* const each : universe.withAllInside())
        for (QorPicture& picture : each->pictures)
            picture.fetch();
}

bool finishWithPictures(QorUniverse& universe)
{
    finishUniverseLoad(universe);
    return !hasPicture(universe, &QorPicture::isOnItsWay);
}

PictureWait waitForPictures(QorUniverse& universe, double milliseconds)
{
    return waitUntil([&] { return finishWithPictures(universe); }, milliseconds);
}

PictureWait waitForOwnPictures(QorUniverse& universe, double milliseconds)
{
    for (QorPicture& picture : universe.pictures)
        picture.findFile();
    const auto areThere = [&] {
        QorPicture::takeArrivals();
        return !hasOwnPicture(universe, &QorPicture::isOnItsWay);
    };
    return waitUntil(areThere, milliseconds);
}

bool awaitsVideos(QorUniverse& universe) { return hasPicture(universe, &QorPicture::awaitsVideo); }

PictureWait waitForVideos(QorUniverse& universe)
{
    const WorkLimit limit(5000);
    do {
        if (limit.isOver())
            return limit.isCancelled() ? PictureWait::Cancelled : PictureWait::TooLong;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        finishUniverseLoad(universe); // takes the frames that have come
    } while (awaitsVideos(universe));
    return PictureWait::Finished;
}

void addDefaultDirLight(QorUniverse& universe, float intensity)
{
    QorDirLight& light = universe.workLighting.addLight();
    light.setSunDirection(WorkLighting::DefaultSunDirection);
    light.setIntensity(intensity);
}

QorMaterial& makeUnlitMaterial(QorUniverse& universe, QorColor* color)
{
    QorMaterial& material = universe.materials.add("MAT");
    material.setEmissive(1);
    material.setAmbient(0);
    material.setDiffuse(0);
    material.setSpecular(0);
    material.setColor(QorMaterial::Diffuse, color);
    return material;
}

} // namespace qorin
