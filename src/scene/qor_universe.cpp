#include "scene/qor_universe.h"

#include "scene/qor_color_map.h"

namespace qorin {

QorUniverse::QorUniverse(std::string_view name)
    : name_(name)
{
}

QorUniverse::~QorUniverse()
{
    // Nodes that all go need not tell each other of it.
    for (UniListBase* list : lists())
        list->visitReferences([](NodeLink& link) { link.relink(nullptr); });
}

std::vector<UniListBase*> QorUniverse::lists() { return {&colors, &colorMaps}; }

} // namespace qorin
