#include "scene/qor_universe.h"

#include "core/addresses.h"
#include "core/file_names.h"
#include "core/hash.h"
#include "platform/digest.h"
#include "scene/background.h"
#include "scene/event_scripts.h"
#include "scene/item_names.h"
#include "scene/lighting.h"
#include "scene/multiverse.h"
#include "scene/qor_animation.h"
#include "scene/qor_color_map.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_script.h"
#include "scene/qor_solid_texture.h"
#include "scene/selection_box.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>

namespace qorin {

namespace {

template <class Universe>
std::vector<Universe*> collectWithAllInside(Universe& universe)
{
    std::vector<Universe*> all{&universe};
    std::unordered_set<const QorUniverse*> met{&universe};
    for (std::size_t i = 0; i < all.size(); ++i)
        for (const QorUniRef& inside : all[i]->multiverse.getUniRefs())
            if (met.insert(inside.universe.get()).second)
                all.push_back(inside.universe.get());
    return all;
}

} // namespace

struct QorUniverse::Parts {
    explicit Parts(QorUniverse& universe)
        : animation(universe),
          workLighting(universe),
          realLighting(universe),
          background(universe),
          multiverse(universe),
          eventScripts(universe)
    {
    }

    SceneChanges changes; // first, since all others tell it of theirs
    QorAnimation animation;
    WorkLighting workLighting;
    RealLighting realLighting;
    QorBackgroundSettings background;
    QorMultiverse multiverse;
    ItemNames itemNames;
    EventScripts eventScripts;
    std::optional<SelectionBox> selectionBox;
    std::unordered_map<const QorMaterial*, NodeWatch<QorMaterial>> foreignMaterials;
    bool areAllWornNoted = true; // false once there was no memory for one
};

QorUniverse::QorUniverse(std::string_view name)
    : parts_(std::make_unique<Parts>(*this)),
      animation(parts_->animation),
      workLighting(parts_->workLighting),
      realLighting(parts_->realLighting),
      background(parts_->background),
      multiverse(parts_->multiverse),
      itemNames(parts_->itemNames),
      changes(parts_->changes),
      name_(name)
{
    defaultColors_.add({});
    defaultMaterials_.add({});
}

QorUniverse::~QorUniverse()
{
    changes.end();
    // Nodes that all go need not tell each other of it.
    for (UniListBase* list : lists())
        list->releaseReferences();
}

std::array<UniListBase*, QorUniverse::ListCount> QorUniverse::lists()
{
    return {&colors,    &scripts, &colorMaps,    &noiseGenerators, &solidTextures,  &pictures,
            &materials, &shapes,  &lightSources, &objects,         &defaultColors_, &defaultMaterials_};
}

QorColor& QorUniverse::getDefaultColor() const { return *defaultColors_.getFirst(); }

QorMaterial& QorUniverse::getDefaultMaterial() const { return *defaultMaterials_.getFirst(); }

void QorUniverse::numberObjects()
{
    objectCounter_ = 0;
    for (const QorObject& object : objects)
        objectCounter_ = std::max(objectCounter_, object.getNumber());
    for (QorObject& object : objects)
        if (object.getNumber() == 0)
            object.setNumber(nextObjectNumber());
}

QorPicture* QorUniverse::findPictureByFile(std::string_view fileName) const
{
    for (QorPicture& picture : pictures)
        if (!fileName.empty() && picture.getFileName() == fileName)
            return &picture;
    return nullptr;
}

QorObject* QorUniverse::firstTopObject() const
{
    for (QorObject& object : objects) {
        const std::vector<SO*> instances = object.getSOsShowingThis();
        if (std::none_of(instances.begin(), instances.end(),
                         [this](const SO* instance) { return instance->getUniverse() == this; }))
            return &object;
    }
    return nullptr;
}

void QorUniverse::setModified(bool modified)
{
    if (modified)
        touch();
    isModified_ = modified;
}

void QorUniverse::refresh(std::uint32_t) { isModified_ = isModified_ || !OnlyShown::isThere(); }

void QorUniverse::setRemoteFileName(const Str& name) { remoteFileName_ = withoutUser(name); }

bool QorUniverse::hasFile(const SoughtFile& file, const QorObject* object) const
{
    return std::any_of(files_.begin(), files_.end(), [&](const auto& known) {
        const bool isOfThis = known.second == 0 || (object && object->getIdentity() == known.second);
        return isOfThis && file.isAt(known.first);
    });
}

void QorUniverse::addFile(const Str& path, const QorObject* object)
{
    if (!hasFile(path, object))
        files_.emplace_back(path, object ? object->getIdentity() : 0);
}

std::vector<Str> QorUniverse::findFolders() const
{
    std::vector<Str> folders;
    for (const auto& [file, object] : files_)
        if (object == 0)
            folders.emplace_back(directoryOf(file));
    folders.push_back(name_);
    return folders;
}

void QorUniverse::setOwnerPassword(std::string_view password)
{
    if (password.empty())
        setOwnerPasswordHash({});
    else if (!isHashOf(ownerPasswordHash_, password)) // the same again would look like a change
        setOwnerPasswordHash(hashPassword(password));
}

SO* QorUniverse::getCurrentSO() const { return currentSO_; }

void QorUniverse::setCurrentSO(SO* instance) { currentSO_ = instance; }

bool QorUniverse::isPointedInside() const
{
    return pointed.instance && pointed.instance->getUniverse() != this;
}

bool QorUniverse::hasMetadata() const
{
    return std::any_of(metadata_.begin(), metadata_.end(), [](const Str& text) { return !text.empty(); });
}

void QorUniverse::leaveOutsiders(QorUniverse* successor)
{
    const auto lists = lentLists();
    for (std::size_t i = 0; i < lists.size(); ++i)
        lists[i]->leaveOutsiders(successor ? successor->lentLists()[i] : nullptr);
}

void QorUniverse::leaveToOutsiders(UniNode& node)
{
    if (std::ranges::count(lentLists(), node.getList()) > 0)
        node.getList()->leaveToOutsiders(node, nullptr);
}

void QorUniverse::takeSettings(QorUniverse& former)
{
    metadata_ = former.metadata_;
    ownerPasswordHash_ = former.ownerPasswordHash_;
    savePictures_ = former.savePictures_;
    picturesQuality_ = former.picturesQuality_;
    files_ = former.files_;
    animation.takeMode(former.animation);
    if (!pointed.instance && former.isPointedInside()) // where all looks as it does now
        pointed = former.pointed;
    const auto from = former.lists(), to = lists();
    for (std::size_t i = 0; i < from.size(); ++i)
        if (const UniNode* const current = from[i]->getCurrentNode())
            if (UniNode* const counterpart = to[i]->findCounterpart(*current))
                to[i]->setCurrentNode(counterpart);
}

const EventScripts& QorUniverse::getScripts() const { return parts_->eventScripts; }

void QorUniverse::setScript(SceneEvent event, QorScript* script) { set(parts_->eventScripts[event], script); }

SelectionBox* QorUniverse::getSelectionBox()
{
    return parts_->selectionBox ? &*parts_->selectionBox : nullptr;
}

void QorUniverse::noteWorn(QorMaterial& material)
{
    if (material.getUniverse() == this)
        return;
    try {
        parts_->foreignMaterials[&material] = &material;
    } catch (const std::bad_alloc&) {
        parts_->areAllWornNoted = false;
    }
}

std::vector<QorMaterial*> QorUniverse::getForeignMaterials()
{
    if (!std::exchange(parts_->areAllWornNoted, true))
        for (const QorObject& object : objects)
            for (const SO& instance : object.getSOs())
                if (QorMaterial* const material = instance.getMaterial())
                    noteWorn(*material);
    // Frames ask again and again, and should not look at what has long gone.
    std::erase_if(parts_->foreignMaterials, [](const auto& worn) { return !worn.second; });
    std::vector<QorMaterial*> present;
    for (const auto& [place, material] : parts_->foreignMaterials)
        present.push_back(material);
    return present;
}

std::vector<QorUniverse*> QorUniverse::withAllInside() { return collectWithAllInside(*this); }
std::vector<const QorUniverse*> QorUniverse::withAllInside() const { return collectWithAllInside(*this); }

std::size_t QorUniverse::findChanges() const
{
    std::size_t all = 0;
    for (const QorUniverse* each : withAllInside())
        all = hashTogether(all, each->getChangeId());
    return all;
}

bool QorUniverse::needs(const SoughtFile& file)
{
    const std::vector<QorUniverse*> all = withAllInside();
    return std::any_of(all.begin(), all.end(),
                       [&](const QorUniverse* universe) { return file.isAt(universe->getRemoteFileName()); });
}

bool QorUniverse::shows(const SoughtFile& file) const
{
    std::unordered_set<QorUniverse*> models;
    for (const QorObject& object : objects)
        for (const SO& instance : object.getSOs())
            if (instance.getObject() && instance.getObject()->getUniverse() != this)
                models.insert(instance.getObject()->getUniverse());
    return std::any_of(models.begin(), models.end(), [&](QorUniverse* model) { return model->needs(file); });
}

SelectionBox& QorUniverse::makeSelectionBox()
{
    if (!parts_->selectionBox) {
        parts_->selectionBox.emplace(*this);
        touch();
    }
    return *parts_->selectionBox;
}

void QorUniverse::removeSelectionBox()
{
    if (!parts_->selectionBox)
        return;
    parts_->selectionBox.reset();
    touch();
}

void QorUniverse::mergeFrom(QorUniverse& other)
{
    other.getDefaultColor().replaceBy(&getDefaultColor());
    other.getDefaultMaterial().replaceBy(&getDefaultMaterial());

    const auto from = other.lists(), to = lists();
    for (std::size_t i = 0; i + 2 < from.size(); ++i) // the last two are the default ones
        to[i]->adoptNodes(*from[i]);
    animation.adoptTracks(other.animation);
    multiverse.adoptFrom(other.multiverse);
    for (QorMaterial* material : other.getForeignMaterials())
        noteWorn(*material);
    treeViewVersion.touch();
    touch();
}

void QorUniverse::purgeUnused()
{
    for (QorUniverse* universe : withAllInside())
        universe->purgeLists();
}

void QorUniverse::purgeLists()
{
    UniListBase* const purged[] = {&colors,        &scripts,  &colorMaps, &noiseGenerators,
                                   &solidTextures, &pictures, &materials};
    for (bool changed = true; changed;) {
        changed = false;
        for (UniListBase* list : purged)
            changed |= list->deleteAllUnused();
    }
}

} // namespace qorin
