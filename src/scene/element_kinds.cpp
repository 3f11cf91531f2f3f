#include "scene/element_kinds.h"

#include <algorithm>

namespace qorin {

namespace {

using enum ElementKind;
using Role = ElementRole;

constexpr bool BuiltIn = true;

constexpr ElementEntry Elements[] = {
    {Other, ""},
    {Column, "ProductColumn", Role::Item, Product},
    {TesterStub, "TesterStub", Role::Item, Tester},
    {ToolStub, "ToolStub", Role::Item},
    {Shelf, "shelf", Role::Shelf},
    {Base, "BayBase", Role::Shelf, Other, BuiltIn},
    {Bay, "BayBack", Role::Bay},
    {Side, "BaySide", Role::Side},
    {Showcase, "Showcase", Role::Cover},
    {Product, "product", Role::Product},
    {Tester, "tester", Role::Product},
    {Tool, "tool", Role::Item}, // one that no catalogue of tools knows hangs as it is
    {Label, "label"},
};

static_assert(ElementKind(std::size(Elements)) == ElementKind::Count,
              "Each ElementKind has a line in the table");
static_assert(std::all_of(std::begin(Elements), std::end(Elements),
                          [](const ElementEntry& entry) {
                              return entry.kind == ElementKind(&entry - Elements);
                          }),
              "They stand there in the same order");

} // namespace

const ElementEntry& entryOf(ElementKind kind) { return Elements[static_cast<std::size_t>(kind)]; }

const ElementEntry& findElement(std::string_view type)
{
    const auto* const found = std::ranges::find(Elements, type, &ElementEntry::type);
    return found == std::end(Elements) ? Elements[0] : *found;
}

Str typeProperty(ElementKind kind) { return "type=" + Str(entryOf(kind).type); }

} // namespace qorin
