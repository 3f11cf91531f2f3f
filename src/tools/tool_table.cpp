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
using enum ToolId;

constexpr auto PerspectiveOnly = ToolEntry::PerspectiveOnly;
constexpr auto ParallelOnly = ToolEntry::ParallelOnly;
constexpr auto Any = ToolEntry::Any;
constexpr bool OnInstance = true;
constexpr int CameraPlace = CameraOrientation | CameraPosition;

// clang-format off
constexpr ToolEntry Tools[] = {
    {CameraMove, "CameraMove", "CameraMoveFB", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<false, false, true>, goHalfway>, PerspectiveOnly},
    {CameraNaturalMove, "CameraNaturalMove", "CameraNaturalMoveFB", CameraPosition, makeNaturalMove},
    {CameraPan, "CameraPan", "CameraNaturalMoveLRUD", CameraPosition, makePan},
    {CameraSmartPerspective, "CameraSmartPerspective", "CameraSmartPerspective", FocalLength | CameraPosition,
        makeSmartPerspective},
    {CameraFrontalMove, "CameraFrontalMove", "CameraMoveLRUD", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<true, true, false>, bringToMiddle<true, true>>},
    {CameraWalk, "CameraWalk", "CameraWalk", CameraPlace, makeWalk},
    {CameraFreeWalk, "CameraFreeWalk", "CameraFreeWalk", CameraPlace, makeFreeWalk},
    {CameraFly, "CameraFly", "", CameraPlace, makeFly},
    {CameraPlaneMove, "CameraPlaneMove", "CameraMoveLRFB", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<true, false, true>, goHalfway>, PerspectiveOnly},
    {CameraHorizontalMove, "CameraHorizontalMove", "CameraMoveLR", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<true, false, false>, bringToMiddle<true, false>>},
    {CameraVerticalMove, "CameraVerticalMove", "CameraMoveUD", CameraPosition,
        cameraTool<Unit::SceneSize, moveCameraAlong<false, true, false>, bringToMiddle<false, true>>},
    {CameraOrbit, "CameraOrbit", "CameraOrbit", CameraPlace, makeOrbit},
    {CameraOrbitCenter, "CameraOrbitCenter", "CameraOrbitCenter", CameraPlace, makeOrbitCenter},
    {CameraLeftRight, "CameraLeftRight", "CameraRotateLR", CameraOrientation,
        cameraTool<Unit::Radians, turnCamera<true, false>, lookAt<true, false>>},
    {CameraUpDown, "CameraUpDown", "CameraRotateUD", CameraOrientation,
        cameraTool<Unit::Radians, turnCamera<false, true>, lookAt<false, true>>},
    {CameraLookAt, "CameraLookAt", "CameraRotateLRUD", CameraOrientation,
        cameraTool<Unit::Radians, turnCamera<true, true>, lookAt<true, true>>},
    {CameraRoll, "CameraRoll", "CameraRoll", CameraOrientation,
        cameraTool<Unit::Radians, rollCamera, levelCamera>},
    {CameraZoom, "CameraZoom", "CameraFocalLength", FocalLength, cameraTool<Unit::Exponents, zoom>},
    {CameraMagnify, "CameraMagnify", "", Scale, makeMagnify, ParallelOnly},
    {CameraClip, "CameraClip", "CameraClipPlane", ClipDistance, makeClipPlane},
    {CameraStereoStrength, "CameraStereoStrength", "CameraEyesSeparationActivity", EyesSeparation,
        makeEyesSeparation},
    {PickPoint, "PickPoint", "PickPoint", 0, makePickPoint},
    {PickObject, "PickObject", "", 0, makePickObject},
    {Measure, "Measure", "", 0, makeMeasure, ParallelOnly},
    {InstanceHorizontalPlaneMove, "InstanceHorizontalPlaneMove", "SOMoveWorldXY", InstancePosition,
        instanceMove<0, 1>, Any, OnInstance},
    {InstanceFrontalPlaneMove, "InstanceFrontalPlaneMove", "SOMoveWorldYZ", InstancePosition,
        instanceMove<1, 2>, Any, OnInstance},
    {InstanceDepthMove, "InstanceDepthMove", "SOMoveWorldX", InstancePosition,
        instanceMove<0>, Any, OnInstance},
    {InstanceHorizontalMove, "InstanceHorizontalMove", "SOMoveWorldY", InstancePosition,
        instanceMove<1>, Any, OnInstance},
    {InstanceVerticalMove, "InstanceVerticalMove", "SOMoveWorldZ", InstancePosition,
        instanceMove<2>, Any, OnInstance},
    {InstanceMoveSingleAxis, "InstanceMoveSingleAxis", "", InstancePosition,
        axisMove<ChosenAxis>, Any, OnInstance},
    {InstanceDragDrop, "InstanceDragDrop", "SODragAndDrop", 0, makeInstanceDragDrop, Any, OnInstance},
    {InstanceHorizontalRotate, "InstanceHorizontalRotate", "SORotateLR", InstanceOrientation,
        instanceTool<Unit::Radians, turnInstance<true, false>>, Any, OnInstance},
    {InstanceVerticalRotate, "InstanceVerticalRotate", "SORotateUD", InstanceOrientation,
        instanceTool<Unit::Radians, turnInstance<false, true>>, Any, OnInstance},
    {InstanceRotate, "InstanceRotate", "SORotateLRUD", InstanceOrientation,
        instanceTool<Unit::Radians, turnInstance<true, true>>, Any, OnInstance},
    {InstanceRotateSingleAxis, "InstanceRotateSingleAxis", "", InstanceOrientation,
        axisTurn<ChosenAxis>, Any, OnInstance},
    {InstanceSizing, "InstanceSizing", "PlanoItemSize", InstanceSize,
        makeSizing, Any, OnInstance},
    {InstanceAimAt, "InstanceAimAt", "", InstanceOrientation, makeAim, Any, OnInstance},
    {ParentHookCreate, "ParentHookCreate", "", 0, makeHookTool},
    {WorkLightingSaturation, "WorkLightingSaturation", "LightingIntensity", 0, makeWorkBrightness},
    {WorkLightOrbit, "WorkLightOrbit", "LightingDirection", 0, makeWorkLightOrbit},
    {ExperienceStory, "ExperienceStory", "", 0, makeStory},

    {SOMoveLocalX, "", "SOMoveLocalX", InstancePosition, axisMove<0>, Any, OnInstance},
    {SOMoveLocalY, "", "SOMoveLocalY", InstancePosition, axisMove<1>, Any, OnInstance},
    {SOMoveLocalZ, "", "SOMoveLocalZ", InstancePosition, axisMove<2>, Any, OnInstance},
    {SORotateLocalX, "", "SORotateLocalX", InstanceOrientation, axisTurn<0>, Any, OnInstance},
    {SORotateLocalY, "", "SORotateLocalY", InstanceOrientation, axisTurn<1>, Any, OnInstance},
    {SORotateLocalZ, "", "SORotateLocalZ", InstanceOrientation, axisTurn<2>, Any, OnInstance},
    {CameraViewWidthActivity, "", "CameraViewWidthActivity", 0,
        cameraTool<Unit::Pixels, narrowView, resetViewWidth>},
    {PlanoFontSize, "", "PlanoFontSize", 0, makeFontSize},
    {PlanoPick, "", "PlanoPick", 0, makeColorPipette},
    {PlanoEditSelBox, "", "PlanoEditSelBox", 0, makeSelectionBoxTool},
    {PlanoSODragWorldYZ, "", "PlanoSODragWorldYZ", InstancePosition, makeItemTool, Any, OnInstance},
    {PlanoMoveShelfWorldZ, "", "PlanoMoveShelfWorldZ", InstancePosition, makeShelfMove, Any, OnInstance},
    {PlanoMoveBay, "", "PlanoMoveBay", InstancePosition, makeBayMove, Any, OnInstance},
    {PlanoPlaneMoveBay, "", "PlanoPlaneMoveBay", InstancePosition, makeFreeBayMove, Any, OnInstance},
    {PlanoRotateBay, "", "PlanoRotateBay", InstanceOrientation, makeBayTurn, Any, OnInstance},
};
// clang-format on

static_assert(ToolId(std::size(Tools)) == ToolId::Count, "Each ToolId has a line in the table");
static_assert(std::all_of(std::begin(Tools), std::end(Tools),
                          [](const ToolEntry& tool) { return tool.id == ToolId(&tool - Tools); }),
              "They stand there in the same order");

} // namespace

std::span<const ToolEntry> allTools() { return Tools; }

const ToolEntry& entryOf(ToolId id) { return Tools[static_cast<std::size_t>(id)]; }

} // namespace qorin
