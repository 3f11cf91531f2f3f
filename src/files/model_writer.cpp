#include "files/model_writer.h"

#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

ModelWriter::ModelWriter(QorUniverse& writtenUniverse, QorObject* singleObject, ModelForm modelForm)
    : universe(writtenUniverse),
      object(singleObject),
      form(modelForm),
      folder(writtenUniverse.getName())
{
}

void ModelWriter::number(const UniNode& node)
{
    numbers_[&node] = counts_[&node.listIn(universe)]++;
    if (form == ModelForm::Snapshot)
        kept.identities.push_back(node.getIdentity());
}

std::optional<std::int32_t> ModelWriter::numberOf(const UniNode* node) const
{
    if (!node) // as most references are
        return {};
    if (const auto found = numbers_.find(node); found != numbers_.end())
        return found->second;
    if (form == ModelForm::File || node->getUniverse() == &universe)
        return {};
    const auto stranger = static_cast<std::int32_t>(kept.strangers.size());
    kept.strangers.emplace_back(*const_cast<UniNode*>(node)); // to refer to it again, as the scene does
    return numbers_[node] = SnapshotParts::FirstStranger - stranger;
}

void ModelWriter::objectInside(const QorObject& inside)
{
    value<ModelPlace>(modelPlaces.at(inside.getUniverse()));
    value<NumberInModel>(std::int32_t{inside.getNumber()});
}

bool ModelWriter::isStored(const QorObject* target) const
{
    return form == ModelForm::Snapshot ||
           (target && (numberOf(target) || modelPlaces.contains(target->getUniverse())));
}

} // namespace qorin
