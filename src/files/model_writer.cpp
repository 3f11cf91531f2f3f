#include "files/model_writer.h"

#include "objects/qor_object.h"

namespace qorin {

void ModelWriter::number(const UniNode& node) { numbers_[&node] = counts_[node.getList()]++; }

std::optional<std::int32_t> ModelWriter::numberOf(const UniNode* node) const
{
    const auto found = numbers_.find(node);
    return found == numbers_.end() ? std::nullopt : std::optional(found->second);
}

bool ModelWriter::isStored(const QorObject& shown) const
{
    return numberOf(&shown) || modelPlaces.contains(shown.getUniverse());
}

} // namespace qorin
