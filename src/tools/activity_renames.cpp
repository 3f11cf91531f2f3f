#include "tools/activity_renames.h"

#include "core/map_dico.h"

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

const MapDico& renames()
{
    static const MapDico dictionary = [] {
        MapDico names;
        for (const auto& rename : Renames)
            names.add(rename.formerName, rename.activityClass);
        return names;
    }();
    return dictionary;
}

} // namespace

Str activityClass(std::string_view formerName) { return renames().translate(formerName); }

Str formerActivityName(std::string_view activityClass) { return renames().findSource(activityClass); }

} // namespace qorin
