// What shop tools hang by: dividers, shelf strips, displays. Most of them are known here; those that belong
// to one supplier's catalogue come from a file in the host's folder, "planogram_tools.txt", a line for each
// hook:
//
//     name  fixed  kind  class  x  y  z  tilt  free
//
// with tabs between them. The name is the tool's "propType" or, for a display, its "reference". A fixed tool
// (1, else 0) stays where it is when its neighbours are pushed. The kind is child for a hook by which the
// tool hangs, and parent for one that others hang on. A coordinate is a part of the tool's size, with so many
// millimetres added to it: 0.5-18 is 18 less than the middle. The tilt is in degrees. What hangs by a child
// hook can be moved sideways when it is free (1); only one can hang on a parent hook that is not.
#pragma once

#include "core/box3.h"
#include "core/encoding.h"

#include <map>
#include <optional>
#include <vector>

namespace qorin {

class QorObject;

struct ToolHook {
    // A part of the tool's size from its lower end on, and so many millimetres more.
    struct Coordinate {
        float part = 0, offset = 0;
        float in(float low, float high) const { return low + part * (high - low) + offset; }
    };

    enum Kind { Child, Parent } kind;
    int hookClass;
    Coordinate x, y, z;
    bool isFree = false;
    float tilt = 0, parameter = 0;

    void addTo(QorObject& stub, const Box3& tool) const;
};

struct ToolKind {
    bool isFixed = false;
    std::vector<ToolHook> hooks;
};

class ToolCatalogue {
public:
    ToolCatalogue() = default;
    // A text without a usable line gives an empty one.
    explicit ToolCatalogue(std::string_view text);

    // Nothing for a tool that hangs nowhere.
    std::optional<ToolKind> findKind(const QorObject& tool) const;

private:
    std::map<Str, ToolKind, LessIgnoringCase> kinds_; // by name
};

} // namespace qorin
