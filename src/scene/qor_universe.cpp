#include "scene/qor_universe.h"

#include "objects/qor_object.h"
#include "pictures/qor_picture.h"
#include "platform/digest.h"
#include "scene/qor_color_map.h"
#include "scene/qor_light_source.h"
#include "scene/qor_material.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_script.h"
#include "scene/qor_solid_texture.h"

#include <algorithm>

namespace qorin {

QorUniverse::QorUniverse(std::string_view name) : name_(name)
{
    defaultColors_.add({});
    defaultMaterials_.add({});
}

QorUniverse::~QorUniverse()
{
    // Nodes that all go need not tell each other of it.
    for (UniListBase* list : lists())
        list->releaseReferences();
}

std::vector<UniListBase*> QorUniverse::lists()
{
    return {&colors,    &scripts, &colorMaps,    &noiseGenerators, &solidTextures,  &pictures,
            &materials, &shapes,  &lightSources, &objects,         &defaultColors_, &defaultMaterials_};
}

QorColor& QorUniverse::getDefaultColor() const { return *defaultColors_.getFirst(); }

QorMaterial& QorUniverse::getDefaultMaterial() const { return *defaultMaterials_.getFirst(); }

QorObject* QorUniverse::findObjectByNumber(int number) const
{
    for (QorObject& object : objects)
        if (object.getNumber() == number)
            return &object;
    return nullptr;
}

QorColor* QorUniverse::findColorByRGB(const Vect3& rgb, float tolerance) const
{
    for (QorColor& color : colors)
        if (vectorsNear(color.getRGB(), rgb, tolerance))
            return &color;
    return nullptr;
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
        const std::vector<SO*> instances = object.getInstances();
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
    else
        savedChangeId_ = getChangeId();
}

void QorUniverse::setOwnerPassword(std::string_view password)
{
    set(ownerPasswordHash_, password.empty() ? Str() : sha256(password));
}

SO* QorUniverse::getCurrentSO() const { return currentSO_; }

void QorUniverse::setCurrentSO(SO* instance) { currentSO_ = instance; }

bool QorUniverse::hasMetadata() const
{
    return std::any_of(metadata_.begin(), metadata_.end(), [](const Str& text) { return !text.empty(); });
}

void QorUniverse::setScript(SceneEvent event, QorScript* script) { set(eventScripts_[event], script); }

void QorUniverse::noteWorn(QorMaterial& material)
{
    if (material.getUniverse() != this)
        foreignMaterials_[&material] = &material;
}

std::vector<QorMaterial*> QorUniverse::getForeignMaterials() const
{
    std::vector<QorMaterial*> present;
    for (const auto& [place, material] : foreignMaterials_)
        if (material)
            present.push_back(material);
    return present;
}

SelectionBox& QorUniverse::makeSelectionBox()
{
    if (!selectionBox_) {
        selectionBox_.emplace(*this);
        touch();
    }
    return *selectionBox_;
}

void QorUniverse::mergeFrom(QorUniverse& other)
{
    other.getDefaultColor().replaceBy(&getDefaultColor());
    other.getDefaultMaterial().replaceBy(&getDefaultMaterial());

    const std::vector<UniListBase*> from = other.lists(), to = lists();
    for (std::size_t i = 0; i + 2 < from.size(); ++i) // the last two are the default ones
        to[i]->adoptNodes(*from[i]);
    animation.adoptTracks(other.animation);
    multiverse.adoptFrom(other.multiverse);
    foreignMaterials_.merge(other.foreignMaterials_);
    treeViewVersion.touch();
    touch();
}

void QorUniverse::purgeUnused(UniListBase::Users users)
{
    UniListBase* const purged[] = {&colors,        &scripts,  &colorMaps, &noiseGenerators,
                                   &solidTextures, &pictures, &materials};
    for (bool changed = true; changed;) {
        changed = false;
        for (UniListBase* list : purged)
            changed |= list->deleteAllUnused(users);
    }
    // The scene around them shows what is theirs.
    for (const QorUniRef& inside : multiverse.getUniRefs())
        inside.universe->purgeUnused(UniListBase::Everywhere);
}

} // namespace qorin
