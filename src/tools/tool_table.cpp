#include "tools/tool_table.h"

#include "tools/aim.h"
#include "tools/camera_moves.h"
#include "tools/camera_turns.h"
#include "tools/clip_plane.h"
#include "tools/color_pipette.h"
#include "tools/eyes_separation.h"
#include "tools/fly.h"
#include "tools/font_size.h"
#include "tools/hook_tool.h"
#include "tools/instance_changes.h"
#include "tools/instance_drag_drop.h"
#include "tools/instance_move.h"
#include "tools/item_tool.h"
#include "tools/magnify.h"
#include "tools/measure.h"
#include "tools/natural_move.h"
#include "tools/orbit.h"
#include "tools/pan.h"
#include "tools/pick_tools.h"
#include "tools/planogram_tools.h"
#include "tools/selection_box_tool.h"
#include "tools/single_axis.h"
#include "tools/smart_perspective.h"
#include "tools/walk.h"
#include "tools/work_light_tools.h"

#include <algorithm>

namespace qorin {

namespace {

using Unit = TravelUnit;
using enum ToolEntry::Change;

constexpr auto PerspectiveOnly = ToolEntry::PerspectiveOnly;
constexpr auto ParallelOnly = ToolEntry::ParallelOnly;
constexpr auto Any = ToolEntry::Any;
constexpr bool OnInstance = true;
constexpr int CameraPlace = CameraOrientation | CameraPosition;

// clang-format off
constexpr ToolEntry Tools[] = {
    {"ObsMove", "CameraMove", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<false, false, true>, goHalfway>, PerspectiveOnly},
    {"ObsNaturalMove", "CameraNaturalMove", CameraPosition, makeNaturalMove},
    {"ObsPan", "CameraPan", CameraPosition, makePan},
    {"SmartPerspective", "CameraSmartPerspective", FocalLength | CameraPosition, makeSmartPerspective},
    {"ObsFrontMove", "CameraFrontalMove", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<true, true, false>, bringToMiddle<true, true>>},
    {"ObsWalk", "CameraWalk", CameraPlace, makeWalk},
    {"ObsFreeWalk", "CameraFreeWalk", CameraPlace, makeFreeWalk},
    {"ObsFly", "CameraFly", CameraPlace, makeFly},
    {"ObsHorizPlaneMove", "CameraPlaneMove", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<true, false, true>, goHalfway>, PerspectiveOnly},
    {"ObsHorizontalMove", "CameraHorizontalMove", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<true, false, false>, bringToMiddle<true, false>>},
    {"ObsVerticalMove", "CameraVerticalMove", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<false, true, false>, bringToMiddle<false, true>>},
    {"ObsOrbit", "CameraOrbit", CameraPlace, makeOrbit},
    {"ObsOrbitCenter", "CameraOrbitCenter", CameraPlace, makeOrbitCenter},
    {"ObsHTurn", "CameraLeftRight", CameraOrientation,
        cameraTool<Unit::Radians, turnCamera<true, false>, lookAt<true, false>>},
    {"ObsVTurn", "CameraUpDown", CameraOrientation,
        cameraTool<Unit::Radians, turnCamera<false, true>, lookAt<false, true>>},
    {"ObsTurn", "CameraLookAt", CameraOrientation,
        cameraTool<Unit::Radians, turnCamera<true, true>, lookAt<true, true>>},
    {"ObsTilt", "CameraRoll", CameraOrientation, cameraTool<Unit::Radians, rollCamera, levelCamera>},
    {"FocalDist", "CameraZoom", FocalLength, cameraTool<Unit::Exponents, zoom>},
    {"OrthoZoom", "CameraMagnify", Scale, makeMagnify, ParallelOnly},
    {"ClipPlane", "CameraClip", ClipDistance, makeClipPlane},
    {"EyesSeparationActivity", "CameraStereoStrength", EyesSeparation, makeEyesSeparation},
    {"PickingActivity", "PickPoint", 0, makePickPoint},
    {"PickObjectActivity", "PickObject", 0, makePickObject},
    {"OrthoMeasure", "Measure", 0, makeMeasure, ParallelOnly},
    {"SOMoveXY", "InstanceHorizontalPlaneMove", InstancePosition, instanceMove<0, 1>, Any, OnInstance},
    {"SOMoveYZ", "InstanceFrontalPlaneMove", InstancePosition, instanceMove<1, 2>, Any, OnInstance},
    {"SOMoveX", "InstanceDepthMove", InstancePosition, instanceMove<0>, Any, OnInstance},
    {"SOMoveY", "InstanceHorizontalMove", InstancePosition, instanceMove<1>, Any, OnInstance},
    {"SOMoveZ", "InstanceVerticalMove", InstancePosition, instanceMove<2>, Any, OnInstance},
    {"SOMove1Axis", "InstanceMoveSingleAxis", InstancePosition, axisMove<ChosenAxis>, Any, OnInstance},
    {"SODragAndDrop", "InstanceDragDrop", 0, makeInstanceDragDrop, Any, OnInstance},
    {"SOTurn", "InstanceHorizontalRotate", InstanceOrientation,
        instanceTool<Unit::Radians, turnInstance<true, false>>, Any, OnInstance},
    {"SOVerticalTurn", "InstanceVerticalRotate", InstanceOrientation,
        instanceTool<Unit::Radians, turnInstance<false, true>>, Any, OnInstance},
    {"SOTurn2Axes", "InstanceRotate", InstanceOrientation,
        instanceTool<Unit::Radians, turnInstance<true, true>>, Any, OnInstance},
    {"SOSpin", "InstanceRotateSingleAxis", InstanceOrientation, spin<ChosenAxis>, Any, OnInstance},
    {"SOSize", "InstanceSizing", InstanceSize, instanceTool<Unit::Exponents, resizeInstance>, Any, OnInstance},
    {"SOAimAt", "InstanceAimAt", InstanceOrientation, makeAim, Any, OnInstance},
    {"CreateParentHookActivity", "ParentHookCreate", 0, makeHookTool},
    {"WorkLightingSaturation", "WorkLightingSaturation", 0, makeWorkBrightness},
    {"WorkLightingOrbitLight", "WorkLightOrbit", 0, makeWorkLightOrbit},
    {"NullActivity", "ExperienceStory", 0, makeStory},

    {"SOMoveXAxis", "", InstancePosition, axisMove<0>, Any, OnInstance},
    {"SOMoveYAxis", "", InstancePosition, axisMove<1>, Any, OnInstance},
    {"SOMoveZAxis", "", InstancePosition, axisMove<2>, Any, OnInstance},
    {"SORotateXAxis", "", InstanceOrientation, spin<0>, Any, OnInstance},
    {"SORotateYAxis", "", InstanceOrientation, spin<1>, Any, OnInstance},
    {"SORotateZAxis", "", InstanceOrientation, spin<2>, Any, OnInstance},
    {"ViewWidthActivity", "", 0, cameraTool<Unit::Pixels, narrowView, resetViewWidth>},
    {"FontSizeActivity", "", 0, makeFontSize},
    {"PlanoPickActivity", "", 0, makeColorPipette},
    {"EditSelectionBox", "", 0, makeSelectionBoxTool},
    {"PlanoSODragYZ", "", InstancePosition, makeItemTool, Any, OnInstance},
    {"PlanoShelfMoveZ", "", InstancePosition, makeShelfMove, Any, OnInstance},
    {"PlanoBayMoveY", "", InstancePosition, makeBayMove, Any, OnInstance},
    {"PlanoBayMoveXY", "", InstancePosition, makeFreeBayMove, Any, OnInstance},
    {"PlanoBayRotate", "", InstanceOrientation, makeBayTurn, Any, OnInstance},
};
// clang-format on

} // namespace

std::span<const ToolEntry> allTools() { return Tools; }

const ToolEntry* findTool(std::string_view activity)
{
    const auto* const found = std::find_if(std::begin(Tools), std::end(Tools),
                                           [&](const ToolEntry& tool) { return tool.activity == activity; });
    return found == std::end(Tools) ? nullptr : found;
}

} // namespace qorin
