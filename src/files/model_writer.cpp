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

void ModelWriter::number(const UniNode& node) { numbers_[&node] = counts_[&node.listIn(universe)]++; }

std::optional<std::int32_t> ModelWriter::numberOf(const UniNode* node) const
{
    if (!node) // as most references are
        return {};
    if (form == ModelForm::Snapshot)
        return node->getUniverse() == &universe ? piece.addItem(*node)
                                                : piece.addStranger(*const_cast<UniNode*>(node));
    const auto found = numbers_.find(node);
    return found == numbers_.end() ? std::nullopt : std::optional(found->second);
}

void ModelWriter::objectInside(const QorObject& inside)
{
    value<ModelPlace>(modelPlaces.at(inside.getUniverse()));
    value<NumberInModel>(std::int32_t{inside.getNumber()});
}

bool ModelWriter::isStored(const QorObject* target) const
{
    return target && (numberOf(target) || modelPlaces.contains(target->getUniverse()));
}

} // namespace qorin
