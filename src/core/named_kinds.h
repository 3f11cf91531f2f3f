// Kinds of something that files and statements choose by name: fall-offs, texture projections, waveforms.
// Each family is one constant table; whoever uses a kind keeps a pointer to its entry.
#pragma once

#include "core/str.h"

#include <span>

namespace qorin {

// The first entry of this name, letters of either case being the same. An unknown name gives the first entry.
template <class Kind>
const Kind& findKind(std::span<const Kind> kinds, std::string_view name)
{
    for (const Kind& kind : kinds)
        if (equalsIgnoringCase(kind.name, name))
            return kind;
    return kinds.front();
}

} // namespace qorin
