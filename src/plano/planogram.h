// What a player has in planogram mode besides its scene: what the planner has chosen, and what the host has
// said for its menu.
#pragma once

#include "plano/plano_prefs.h"
#include "plano/schematic_view.h"
#include "plano/tool_catalogue.h"
#include "scene/node_ref.h"
#include "workspace/undo.h"

#include <array>
#include <memory>

namespace qorin {

class IQorinApplication;
class SO;

struct Planogram {
    PlanoPrefs prefs;
    ToolCatalogue tools;
    SchematicView schematicView;

    // What the schematic view was last brought in line with.
    struct Shown {
        std::uint32_t scene = 0; // its change stamp
        int prefs = 0;           // their version
        bool isSchematic = false;
        float fontScale = 0;
        bool operator==(const Shown&) const = default;
    } shown;

    NodeWatch<SO> added; // by a statement, until another one puts it into its place
    UndoStep addedStep;

    // The host's panels, by their number in the menu.
    int task = 1;
    bool hasProjects = false; // they choose the task, and nobody else does
    bool isDBAdmin = false, isDeveloper = false;

    Str userName;
    int extendedSKU = 0; // reports show the units of each store
    Str uiParams;        // the host keeps these here
    std::array<int, 2> uiNumbers{};
};

// Whether a statement has just added the part, which has no place yet. Says so once: whoever asks gives it
// one, or removes it.
bool takeAdded(IQorinApplication& player, const SO& part);

// Where there is none for it. The step of undo that has begun with it goes along.
void removeAdded(IQorinApplication& player, SO& part);

// With the tools of the suppliers that the host's folder tells of.
std::unique_ptr<Planogram> makePlanogram(const IQorinApplication& player);

// While the user drags, changes wait for the end of that, unless it has to be anew.
enum class PlanogramUpdate { WhenChanged, Anew };

// Sends what waits for the host's database, and brings the planogram in line with its settings. Nothing
// happens outside planogram mode.
void updatePlanogram(IQorinApplication& player, PlanogramUpdate mode);

// In a box: why something has not been done. The host's event loop runs meanwhile.
void tellPlanner(IQorinApplication& player, const Str& reason);

// The frame at which a clip of the planogram ends. Whoever has recorded it and then chooses a tool goes on
// with his planogram: the animation records no more.
constexpr int ClipEnd = 200;
void leaveClipEnd(IQorinApplication& player);

// How a player in planogram mode is to show products and bays.
SchematicStyle chooseSchematicStyle(IQorinApplication& player);
// Brings what a player in planogram mode shows in line with its settings.
void updateSchematicView(IQorinApplication& player, PlanogramUpdate mode);

} // namespace qorin
