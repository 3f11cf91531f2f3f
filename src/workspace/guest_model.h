// A model inside the scene while one of its scripts runs.
//
// Its author has written the script for its own file: a lid that opens on a click. So names, numbers and what
// is current mean things in there, as if the file had been opened by itself, and the scene around is out of
// reach. What the script changes is shown wherever the model is, and saved nowhere.
#pragma once

#include "scene/qor_universe.h"
#include "workspace/visu_params_x.h"

#include <memory>

namespace qorin {

struct GuestModel {
    explicit GuestModel(std::shared_ptr<QorUniverse> model) : universe(std::move(model))
    {
        shown.setObject(universe->firstTopObject());
    }

    const std::shared_ptr<QorUniverse> universe; // the scene may let go of it meanwhile
    VisuParamsX shown;                           // in no view: only what a statement means without a name
};

} // namespace qorin
