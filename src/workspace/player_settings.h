// What a host sets with statements of the classes "Player", "Snapshot" and "ToolsPreferences", and with those
// of the importers.
#pragma once

#include "core/str.h"
#include "core/vect_math.h"
#include "files/import_options.h"
#include "pictures/picture_geometry.h"

namespace qorin {

// What the camera turns around: the middle of what is shown, the place under the pointer, or a fixed one.
enum class OrbitMode { ObjectCenter, Pick, Position };

// Where an object may be dropped: where it can hang on a hook; there or, when it has no hooks of its own,
// anywhere; or anywhere, on a hook if possible.
enum class DragDropMode { Hooks, Auto, Versatile };

struct PlayerSettings {
    Str name;                 // by which the statements of other players refer to this one's elements
    float refreshPeriod = 40; // milliseconds between two "Refresh" events
    bool visible = true;
    bool refreshDisplay = true;
    bool contextMenu = true;
    bool inquiryOnly = false; // commands that would change the scene only answer whether they could
    bool planogram = false;
    PictureSize snapshotSize{1024, 768};
    int snapshotQuality = 95; // of JPEG files

    // The mouse runs the scripts of the scene, and selects only what may be selected.
    bool experiencing = true;
    bool debugExperiencing = false; // tooltips tell of these scripts
    OrbitMode orbitMode = OrbitMode::Pick;
    Vect3 orbitCenter;

    // Of the panoramas that views make for themselves. Without a size of their own, theirs suits the window.
    bool usesPanoramas = false, panoramaMaxQuality = false, panoramaFixedSize = false;
    int panoramaSize = 512; // pixels of each of the six sides

    // At full deflection, in a millisecond, and of the eyes above the ground. 0 suits the size of the scene.
    float maxWalkSpeed = 0, walkDistanceToGround = 0;

    // Of the camera from its target: how near a natural move comes, and how far it goes back.
    Vect2 naturalMoveRange{10, 10000};

    // What is dropped on the scene. An instance goes on to a hot spot that is as near as the distance.
    DragDropMode dragDropMode = DragDropMode::Hooks;
    bool dragDropDefaultPosition = false; // right at the hook, and not at the pointer
    bool snapDragDrop = true;
    bool snapMoves = true; // also while it is moved
    float snapDistance = 200;

    // How the textures of a dropped material come to lie.
    bool assignMaterialAutoOrientation = true;
    bool assignMaterialGlobalReference = false;

    // Behind which all models are looked for by their bare names, instead of where a name says; unless it is
    // empty.
    Str forcedRemotePath;

    // Models that other programs have made.
    ThreeDSImportOptions threeDSImport;
    DXFImportOptions dxfImport;
};

} // namespace qorin
