#include "player/activity_renames.h"

#include <algorithm>
#include <iterator>

namespace qorin {

namespace {

constexpr struct {
    std::string_view formerName, activityClass;
} Renames[] = {
    {"CameraClipPlane", "ClipPlane"},
    {"CameraFocalLength", "FocalDist"},
    {"CameraSmartPerspective", "SmartPerspective"},
    {"CameraEyesSeparationActivity", "EyesSeparationActivity"},
    {"CameraViewWidthActivity", "ViewWidthActivity"},
    {"CameraFreeWalk", "ObsFreeWalk"},
    {"CameraMoveFB", "ObsMove"},
    {"CameraMoveLR", "ObsHorizontalMove"},
    {"CameraMoveLRFB", "ObsHorizPlaneMove"},
    {"CameraMoveLRUD", "ObsFrontMove"},
    {"CameraMoveUD", "ObsVerticalMove"},
    {"CameraNaturalMoveFB", "ObsNaturalMove"},
    {"CameraNaturalMoveLRUD", "ObsPan"},
    {"CameraOrbit", "ObsOrbit"},
    {"CameraOrbitCenter", "ObsOrbitCenter"},
    {"CameraRoll", "ObsTilt"},
    {"CameraRotateLR", "ObsHTurn"},
    {"CameraRotateLRUD", "ObsTurn"},
    {"CameraRotateUD", "ObsVTurn"},
    {"CameraWalk", "ObsWalk"},
    {"LightingIntensity", "WorkLightingSaturation"},
    {"LightingDirection", "WorkLightingOrbitLight"},
    {"PickPoint", "PickingActivity"},
    {"SODragAndDrop", "SODragAndDrop"},
    {"SOMoveLocalX", "SOMoveXAxis"},
    {"SOMoveLocalY", "SOMoveYAxis"},
    {"SOMoveLocalZ", "SOMoveZAxis"},
    {"SOMoveWorldX", "SOMoveX"},
    {"SOMoveWorldXY", "SOMoveXY"},
    {"SOMoveWorldY", "SOMoveY"},
    {"SOMoveWorldYZ", "SOMoveYZ"},
    {"SOMoveWorldZ", "SOMoveZ"},
    {"SORotateLocalX", "SORotateXAxis"},
    {"SORotateLocalY", "SORotateYAxis"},
    {"SORotateLocalZ", "SORotateZAxis"},
    {"SORotateLR", "SOTurn"},
    {"SORotateLRUD", "SOTurn2Axes"},
    {"SORotateUD", "SOVerticalTurn"},
    {"PlanoPick", "PlanoPickActivity"},
    {"PlanoSODragWorldYZ", "PlanoSODragYZ"},
    {"PlanoItemSize", "SOSize"},
    {"PlanoMoveShelfWorldZ", "PlanoShelfMoveZ"},
    {"PlanoMoveBay", "PlanoBayMoveY"},
    {"PlanoPlaneMoveBay", "PlanoBayMoveXY"},
    {"PlanoRotateBay", "PlanoBayRotate"},
    {"PlanoEditSelBox", "EditSelectionBox"},
    {"PlanoFontSize", "FontSizeActivity"},
};

using Rename = std::remove_cvref_t<decltype(*Renames)>;

const Rename* find(std::string_view Rename::*column, std::string_view name)
{
    const Rename* found = std::find_if(std::begin(Renames), std::end(Renames),
                                       [&](const Rename& r) { return r.*column == name; });
    return found == std::end(Renames) ? nullptr : found;
}

} // namespace

Str activityClass(std::string_view formerName)
{
    if (formerName.empty())
        return {};
    const Rename* found = find(&Rename::formerName, formerName);
    return found ? Str(found->activityClass) : "[" + Str(formerName) + "]";
}

std::string_view formerActivityName(std::string_view activityClass)
{
    const Rename* found = find(&Rename::activityClass, activityClass);
    return found ? found->formerName : std::string_view();
}

} // namespace qorin
