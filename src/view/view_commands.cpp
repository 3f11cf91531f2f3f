#include "view/view_commands.h"

#include "core/angles.h"
#include "platform/input_devices.h"
#include "scene/mesh/mesh_repair.h"
#include "scene/mesh/smoothing.h"
#include "scene/qor_universe.h"
#include "tools/view_input.h"
#include "view/anim_loop.h"
#include "view/hook_editor.h"
#include "view/observer_motion.h"
#include "workspace/camera_animation.h"
#include "workspace/i_qorin_application.h"
#include "workspace/undo.h"
#include "workspace/view_settings.h"

#include <algorithm>

namespace qorin {

namespace {

// The camera.

// Whatever moves it gives it keys while the animation records.
template <void (*move)(IQorinView&)>
void movingCamera(IQorinView& view)
{
    moveCameraWithUndo(view, [&] { move(view); });
}

template <IQorinView::Fit fit>
void fitScene(IQorinView& view)
{
    view.fitToScene(fit);
}

void initViewPoint(IQorinView& view) { view.initViewPoint(); }

void level(IQorinView& view)
{
    VisuParamsX& camera = view.getVisuParams();
    camera.setOrientation({camera.getOrientation().x, 0, 0});
}

// Without perspective, from far out on an axis.
template <int axis>
void lookAlong(IQorinView& view)
{
    constexpr float Quarter = Pi / 2;
    constexpr Vect3 Orientations[] = {{0, 0, 0}, {Quarter, 0, 0}, {0, Quarter, 0}};
    VisuParamsX& camera = view.getVisuParams();
    const QorObject* const object = camera.getObject();
    const float distance = object ? 2.5f * object->computeBox(true).cornerRadius() : 1e6f;
    camera.setOrientation(Orientations[axis]);
    camera.setPerspective(false);
    camera.setPosition(withComponent({}, axis, distance));
    view.fitToScene(IQorinView::FitLoosely);
}

void togglePerspective(IQorinView& view)
{
    VisuParamsX& camera = view.getVisuParams();
    camera.setPerspective(!camera.hasPerspective());
}

void toggleFullScreen(IQorinView& view) { view.setFullScreen(!view.isFullScreen()); }

// All its way is one step of undo where it becomes keys.
void setOut(IQorinView& view)
{
    if (isRecorded(view.getVisuParams()) && !view.getObserver().isOn())
        beginUndoStep(view.getApplication());
}

// A panorama shows the scene from one place only.
template <int direction>
void move(IQorinView& view)
{
    if (direction != 0 && view.hasPanorama())
        return;
    if (direction != 0)
        setOut(view);
    view.getObserver().setObsMover(direction);
}

template <int left, int down>
void turn(IQorinView& view)
{
    if (left != 0 || down != 0)
        setOut(view);
    view.getObserver().setObsRotater({left, down});
}

constexpr float Faster = 1.1f;

template <bool isFaster>
void changeSpeed(IQorinView& view)
{
    view.getObserver().scaleMoveSpeed(isFaster ? Faster : 1 / Faster);
}

template <bool on>
void setFlyby(IQorinView& view)
{
    view.getObserver().setFlyby(on);
}

// The scene.

template <void (*change)(IQorinView&)>
void withUndo(IQorinView& view)
{
    changeWithUndo(view.getApplication(), [&] { change(view); });
}

void moveScene(IQorinView& view, Movement (*movementOf)(const QorObject&))
{
    if (QorObject* const object = view.getVisuParams().getObject())
        moveWithCameraKeys(*object, movementOf(*object), view.getVisuParams());
}

void centerScene(IQorinView& view)
{
    moveScene(view, [](const QorObject& object) { return object.movementToOrigin(); });
}

template <int axis>
void rotateScene(IQorinView& view)
{
    moveScene(view, [](const QorObject&) { return quarterTurn(axis); });
}

void sanitizeScene(IQorinView& view)
{
    const QorObject* const object = view.getVisuParams().getObject();
    if (!object || !object->getShape())
        return;
    repair(*object->getShape());
    autoSmooth(*object->getShape(), Pi / 3);
}

// The current instance.

template <int axis>
void setAxis(IQorinView& view)
{
    view.getInput().setAxis(axis);
}

// The copy stays where the instance was, and that moves aside. What hangs on a hook would leave it.
void copyInstance(IQorinView& view)
{
    SO* const instance = view.getVisuParams().getCurrentSO();
    if (!instance || instance->getAssociation())
        return;
    instance->getHolder().duplicateSO(*instance);
    const Vect3 size = instance->getBox().size();
    instance->setPosition(instance->getPosition() + Vect3{size.x / 5, size.y / 5, length(size) / 100},
                          &instance->getUniverse()->animation);
}

void deleteInstance(IQorinView& view)
{
    if (SO* const instance = view.getVisuParams().getCurrentSO())
        instance->releaseHookAssociations();
}

void destroySelection(IQorinView& view)
{
    const std::vector<SO*> chosen = view.getVisuParams().getChosenSOs();
    const std::vector<NodeWatch<SO>> selection(chosen.begin(), chosen.end());
    IQorinApplication& player = view.getApplication();
    const auto before = takeSnapshot(player);
    deleteInScene(view, [&] {
        for (const NodeWatch<SO>& instance : selection)
            if (instance)
                destroySOTree(*instance);
    });
    pushUndo(player, before);
}

void enterInstance(IQorinView& view)
{
    if (const SO* const instance = view.getVisuParams().getCurrentSO(); instance && instance->getObject())
        view.showObject(instance->getObject(), IQorinView::InitViewPoint);
}

// Hooks and hot items.

template <HookKind kind>
void editHooks(IQorinView& view)
{
    view.getSettings().hookKind = kind;
}

template <int axis, BoxFace::Side side>
void addHooks(IQorinView& view)
{
    addHookItemsOnFace(view, {axis, side});
}

// What takes many frames.

void playAnimation(IQorinView& view) { view.setRunningCommand(std::make_unique<AnimLoop>(view)); }
void stopAnimation(IQorinView& view) { view.setRunningCommand(nullptr); }
void renewPanorama(IQorinView& view) { view.renderPanorama(); }

constexpr bool ChangesScene = true;

constexpr ViewCommand Commands[] = {
    {"FitViewCmd", movingCamera<fitScene<IQorinView::FitLoosely>>},
    {"FitViewCmdExact", movingCamera<fitScene<IQorinView::FitExactly>>},
    {"InitViewPt", movingCamera<initViewPoint>},
    {"Pi1ViewPt", movingCamera<lookAlong<2>>},
    {"Pi2ViewPt", movingCamera<lookAlong<0>>},
    {"Pi3ViewPt", movingCamera<lookAlong<1>>},
    {"CenterView", movingCamera<level>},
    {"TogglePerspOrtho", togglePerspective},
    {"ToggleFullScreen", toggleFullScreen},

    {"SetForwardMove", move<1>},
    {"SetBackwardMove", move<-1>},
    {"ClearMove", move<0>},
    {"SetLeftRotate", turn<1, 0>},
    {"SetRightRotate", turn<-1, 0>},
    {"SetDownRotate", turn<0, 1>},
    {"SetUpRotate", turn<0, -1>},
    {"ClearRotate", turn<0, 0>},
    {"SpeedUp", changeSpeed<true>},
    {"SlowDown", changeSpeed<false>},
    {"FlybyOnCmd", setFlyby<true>},
    {"FlybyOffCmd", setFlyby<false>},

    {"CenterSceneCmd", withUndo<centerScene>, ChangesScene},
    {"RotateXSceneCmd", withUndo<rotateScene<0>>, ChangesScene},
    {"RotateYSceneCmd", withUndo<rotateScene<1>>, ChangesScene},
    {"RotateZSceneCmd", withUndo<rotateScene<2>>, ChangesScene},
    {"SanitizeScene", withUndo<sanitizeScene>, ChangesScene},

    {"SetAxisX", setAxis<0>},
    {"SetAxisY", setAxis<1>},
    {"SetAxisZ", setAxis<2>},
    {"CopySO", withUndo<copyInstance>, ChangesScene},
    {"DeleteSO", withUndo<deleteInstance>, ChangesScene},
    {"DestroySOCmd", destroySelection, ChangesScene},
    {"SOAccess", enterInstance},

    {"EditParentHooks", editHooks<HookKind::ParentHooks>},
    {"EditChildHooks", editHooks<HookKind::ChildHooks>},
    {"EditHotSpots", editHooks<HookKind::HotSpots>},
    {"EditHotSegments", editHooks<HookKind::HotSegments>},
    {"EditNoHooks", editHooks<HookKind::None>},
    {"NextHook", selectNextHookItem},
    {"PreviousHook", selectPreviousHookItem},
    {"AddHooksMinX", addHooks<0, BoxFace::Min>, ChangesScene},
    {"AddHooksMaxX", addHooks<0, BoxFace::Max>, ChangesScene},
    {"AddHooksMinY", addHooks<1, BoxFace::Min>, ChangesScene},
    {"AddHooksMaxY", addHooks<1, BoxFace::Max>, ChangesScene},
    {"AddHooksMinZ", addHooks<2, BoxFace::Min>, ChangesScene},
    {"AddHooksMaxZ", addHooks<2, BoxFace::Max>, ChangesScene},
    {"CopyHook", duplicateHookItem, ChangesScene},
    {"DeleteHook", deleteHookItem, ChangesScene},

    {"PlayAnimCmd", playAnimation},
    {"StopAnimCmd", stopAnimation},
    {"NewPanPic", renewPanorama},
};

constexpr struct {
    int key;
    std::string_view pressed, released;
} NavigationKeys[] = {
    {key::Up, "SetForwardMove", {}},
    {key::Down, "SetBackwardMove", {}},
    {key::Left, "SetLeftRotate", "ClearRotate"},
    {key::Right, "SetRightRotate", "ClearRotate"},
    {key::PageDown, "SetUpRotate", "ClearRotate"},
    {key::Delete, "SetDownRotate", "ClearRotate"},
    {key::End, "CenterView", {}},
    {key::Add, "SpeedUp", {}},
    {key::Subtract, "SlowDown", {}},
};

} // namespace

const ViewCommand* findViewCommand(std::string_view name)
{
    const auto* const found = std::find_if(std::begin(Commands), std::end(Commands),
                                           [&](const auto& command) { return command.name == name; });
    return found == std::end(Commands) ? nullptr : found;
}

void handleNavigationKey(IQorinView& view, int key, bool isDown)
{
    for (const auto& binding : NavigationKeys)
        if (binding.key == key)
            view.runCommandByName(isDown ? binding.pressed : binding.released, IQorinView::Run);
}

} // namespace qorin
