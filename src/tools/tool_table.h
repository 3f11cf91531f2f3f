// All mouse tools in one table: how the program calls them, by which names hosts and the scripts of stored
// models choose them, and what makes them.
#pragma once

#include "tools/activity.h"

#include <span>
#include <string_view>

namespace qorin {

// Each is called as hosts call it.
enum class ToolId {
    // Statements count these from 0, so a new one comes behind ExperienceStory.
    CameraMove,
    CameraNaturalMove,
    CameraPan,
    CameraSmartPerspective,
    CameraFrontalMove,
    CameraWalk,
    CameraFreeWalk,
    CameraFly,
    CameraPlaneMove,
    CameraHorizontalMove,
    CameraVerticalMove,
    CameraOrbit,
    CameraOrbitCenter,
    CameraLeftRight,
    CameraUpDown,
    CameraLookAt,
    CameraRoll,
    CameraZoom,
    CameraMagnify,
    CameraClip,
    CameraStereoStrength,
    PickPoint,
    PickObject,
    Measure,
    InstanceHorizontalPlaneMove,
    InstanceFrontalPlaneMove,
    InstanceDepthMove,
    InstanceHorizontalMove,
    InstanceVerticalMove,
    InstanceMoveSingleAxis,
    InstanceDragDrop,
    InstanceHorizontalRotate,
    InstanceVerticalRotate,
    InstanceRotate,
    InstanceRotateSingleAxis,
    InstanceSizing,
    InstanceAimAt,
    ParentHookCreate,
    WorkLightingSaturation,
    WorkLightOrbit,
    ExperienceStory,

    // Only a former name chooses these.
    SOMoveLocalX,
    SOMoveLocalY,
    SOMoveLocalZ,
    SORotateLocalX,
    SORotateLocalY,
    SORotateLocalZ,
    CameraViewWidthActivity,
    PlanoFontSize,
    PlanoPick,
    PlanoEditSelBox,
    PlanoSODragWorldYZ,
    PlanoMoveShelfWorldZ,
    PlanoMoveBay,
    PlanoPlaneMoveBay,
    PlanoRotateBay,

    Count
};

struct ToolEntry {
    ToolId id{};

    // By which the statements of the class "Tool" choose it, and the older "UI SetActivity". Empty for a tool
    // that cannot be chosen so.
    std::string_view name, formerName;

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

    bool changesShown() const { return worksOnSceneObjects || id == ToolId::ParentHookCreate; }
    bool onlyTurnsCamera() const { return changes == CameraOrientation; }
    bool changesCamera() const
    {
        return changes &
               (FocalLength | ClipDistance | CameraOrientation | CameraPosition | Scale | EyesSeparation);
    }
};

std::span<const ToolEntry> allTools();
const ToolEntry& entryOf(ToolId id);

} // namespace qorin
