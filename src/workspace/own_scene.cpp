#include "workspace/own_scene.h"

#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

bool isOwn(IQorinApplication& player, const Refresher& item)
{
    return item.getUniverse() == player.getUniverse();
}

bool showsOwnScene(IQorinView& view)
{
    const QorObject* const object = view.getVisuParams().getObject();
    return !object || isOwn(view.getApplication(), *object);
}

} // namespace qorin
