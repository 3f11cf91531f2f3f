#include "files/models_inside.h"

#include "core/hash.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <functional>

namespace qorin {

std::shared_ptr<const ModelsInside> ModelsInside::of(QorUniverse& universe,
                                                     const std::shared_ptr<const ModelsInside>& latest)
{
    std::vector<QorUniverse*> models = universe.withAllInside();
    models.erase(models.begin());
    std::size_t changes = 0;
    for (const QorUniverse* const model : models)
        changes = hashTogether(hashTogether(changes, std::hash<const void*>()(model)), model->getChangeId());
    if (latest && latest->changes_ == changes)
        return latest;
    auto now = std::make_shared<ModelsInside>();
    now->changes_ = changes;
    now->models_ = universe.multiverse.getUniRefs();
    for (QorUniverse* const model : models)
        for (QorColor& color : model->colors)
            now->colors_.push_back({NodeWatch(&color), color.getRGB()});
    return now;
}

void ModelsInside::bringBack(QorUniverse& universe) const
{
    universe.multiverse.bringBack(models_);
    for (const Color& before : colors_)
        if (before.color)
            before.color->setRGB(before.rgb);
}

void ModelsInside::removeOthers(QorUniverse& universe) const { universe.multiverse.removeAllBut(models_); }

ModelsInside ModelsInside::withLabelsOf(const ModelsInside& other) const
{
    ModelsInside both = *this;
    std::ranges::copy_if(other.models_, std::back_inserter(both.models_), [this](const QorUniRef& model) {
        return model.name.empty() &&
               std::ranges::find(models_, model.universe, &QorUniRef::universe) == models_.end();
    });
    return both;
}

bool ModelsInside::operator==(const ModelsInside& other) const
{
    return changes_ == other.changes_ ||
           (std::ranges::equal(models_, other.models_, {}, &QorUniRef::universe, &QorUniRef::universe) &&
            std::ranges::equal(colors_, other.colors_, [](const Color& a, const Color& b) {
                return a.color.get() == b.color.get() && a.rgb == b.rgb;
            }));
}

} // namespace qorin
