#include "tools/pick_tools.h"

#include "core/value_text.h"
#include "scene/qor_object.h"
#include "tools/under_pointer.h"
#include "workspace/host_events.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

using Describe = Str (*)(const VisuParamsAttributes& camera, const Pick& pick);

class PickTool final : public Activity {
public:
    explicit PickTool(Describe describe) : describe_(describe) {}

    bool takesClicks() const override { return true; }

    // Hosts choose with the objects' mark what can be pointed at, whether it is seen or not.
    bool click(IQorinView& view, PixelPoint point) override
    {
        const std::optional<Pick> pick = pickUnder(view, point, {.pickableOnly = true});
        if (pick)
            view.getApplication().fireEvent(describe_(view.getVisuParams(), *pick),
                                            IQorinApplication::Queued);
        return pick.has_value();
    }

private:
    const Describe describe_;
};

Str describePoint(const VisuParamsAttributes& camera, const Pick& pick)
{
    return Str(host_event::Pick) + ' ' + vector3ToText(toScene(camera, pick));
}

Str describeObject(const VisuParamsAttributes&, const Pick& pick)
{
    return Str(host_event::PickObject) + ' ' + pick.object->getName();
}

} // namespace

std::unique_ptr<Activity> makePickPoint() { return std::make_unique<PickTool>(describePoint); }
std::unique_ptr<Activity> makePickObject() { return std::make_unique<PickTool>(describeObject); }
std::unique_ptr<Activity> makeStory() { return std::make_unique<Activity>(); }

} // namespace qorin
