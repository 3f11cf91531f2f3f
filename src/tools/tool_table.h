// All mouse tools in one table: their names, and what makes them.
#pragma once

#include "tools/activity.h"

#include <span>
#include <string_view>

namespace qorin {

struct ToolEntry {
    // Menus, keys and the former names of tools lead to this one.
    std::string_view activity;

    // By which statements choose the tool. Empty for those that are chosen in other ways only.
    std::string_view name;

    // What it changes, as a sum that hosts know.
    enum Change {
        FocalLength = 1,
        ClipDistance = 2,
        CameraOrientation = 4,
        CameraPosition = 8,
        Scale = 16,
        InstanceOrientation = 32,
        InstancePosition = 64,
        InstanceSize = 128,
        EyesSeparation = 256,
    };
    int changes = 0;

    std::unique_ptr<Activity> (*make)() = nullptr;

    // A view that changes its projection gives up a tool that does not fit.
    enum Projection { Any, PerspectiveOnly, ParallelOnly };
    Projection projection = Any;

    // Other tools leave the view without a current instance.
    bool worksOnSceneObjects = false;

    bool onlyTurnsCamera() const { return changes == CameraOrientation; }
};

// Those with a name are in the order in which statements count them.
std::span<const ToolEntry> allTools();

// By its activity, in exactly these letters. Null when there is none.
const ToolEntry* findTool(std::string_view activity);

} // namespace qorin
