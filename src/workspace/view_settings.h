// What a view shows besides the scene, and how. A view keeps one of these; the statements of the class "View"
// set it, and every picture of the view follows it.
#pragma once

#include "core/range.h"
#include "core/vect_math.h"
#include "render/frame_data.h"

namespace qorin {

// The symbols that stand in the scene: see scene_symbols.h.
struct ShownSymbols {
    // Of the axes of the scene or of an instance, as a part of how far that reaches from its origin.
    static constexpr float AxesSize = 1.5f;

    bool axes = false;
    bool parentHooks = false, childHooks = false;
    bool hotSpots = false, hotSegments = false;
    bool operator==(const ShownSymbols&) const = default;
};

// What an object has of marked places: see scene/hooks.h.
enum class HookKind { None, ParentHooks, ChildHooks, HotSpots, HotSegments };

struct ViewSettings {
    ShownSymbols symbols;
    HookKind hookKind = HookKind::None; // being edited: no others are shown
    ShownSymbols getShownSymbols() const
    {
        if (hookKind == HookKind::None)
            return symbols;
        return {symbols.axes, hookKind == HookKind::ParentHooks, hookKind == HookKind::ChildHooks,
                hookKind == HookKind::HotSpots, hookKind == HookKind::HotSegments};
    }

    bool showsLights = false; // the objects that stand for lights

    // The current instance, while a tool works on it. Selected ones are highlighted anyway.
    bool highlightsCurrent = true;
    SelectionTint highlight;

    Vect3 background{1, 1, 1}; // of scenes that have no colour behind them

    // Planograms: products as boxes or with labels, and how large their letters are.
    bool isSchematic = false;
    static constexpr Range FontScales{0.2f, 5};
    float fontScale = 1;
    bool antiCollision = true; // neighbours give way while something is still dragged

    bool operator==(const ViewSettings&) const = default;
};

} // namespace qorin
