// Somebody with a mouse and keys in front of a view of a box, which has its middle in the scene's origin.
//
//     choose(ToolId::CameraOrbit);
//     drag({200, 150}, {230, 150});
#pragma once

#include "scene/qor_script.h"
#include "tests/api/fake_player.h"
#include "tests/platform/manual_devices.h"
#include "tests/scene/scene_fixture.h"
#include "tests/view/screen.h"
#include "tools/tool_table.h"
#include "workspace/visu_params_x.h"

#include <functional>

namespace qorin {

// For the messages of tests.
inline std::ostream& operator<<(std::ostream& out, ToolId id)
{
    const ToolEntry& tool = entryOf(id);
    return out << (tool.name.empty() ? tool.formerName : tool.name);
}

// Its window is somewhere on the screen.
class ToolPane final : public Screen {
public:
    // The owner's pointer is null once the pane has gone.
    explicit ToolPane(ToolPane*& place) : place_(place)
    {
        place_ = this;
        size = {400, 300};
    }
    ~ToolPane() override { place_ = nullptr; }

    void setListener(PaneListener* user) override { listener = user; }
    PanePlace getPlace() const override { return {origin, size, 1}; }
    void setFigures(std::vector<Figure> shown) override { figures = std::move(shown); }
    void setCursor(Cursor shape) override { cursor = shape; }

    PixelPoint origin{70, 50};
    PaneListener* listener = nullptr;
    std::vector<Figure> figures;
    Cursor cursor = Cursor::Arrow;

private:
    ToolPane*& place_;
};

// Remembers events, scripts and menus in their order.
struct ToolPlayer : FakePlayer {
    IQorinView& getView() override { return view; }
    void fireEvent(std::string_view text, EventMode) override { note(text); }
    void runScript(std::string_view text, const ScriptSource&) override { note(text); }
    void keyEvent(int key, bool isDown) override { note((isDown ? "down " : "up ") + std::to_string(key)); }
    void showContextMenu() override { note("menu"); }
    void requestTickWithin(int) override { ++ticksAsked; }
    void note(std::string_view text)
    {
        heard.emplace_back(text);
        if (onHeard)
            onHeard(heard.back());
    }

    int ticksAsked = 0;
    std::vector<Str> heard;
    std::function<void(Str)> onHeard;
    ToolPane* pane = nullptr;
    QorinView view{std::make_unique<ToolPane>(pane), *this};
};

class ToolUser {
public:
    ToolUser()
    {
        box.setShape(&buildMeshShape(universe, "Box", {UnitBox.corners(), BoxFaces}));
        player.view.showObject(&scene, IQorinView::KeepViewPoint);
        camera.setPosition({10, 0, 0}); // and looks at the box
    }
    ~ToolUser() { player.view.close(); }

    void choose(ToolId tool)
    {
        player.view.getInput().setActivity(tool);
        player.heard.clear();
    }

    // Nothing comes from a pane that has gone.
    template <class Event>
    void tell(Event event)
    {
        if (player.pane)
            event(*player.pane->listener);
    }

    void press(PixelPoint point)
    {
        move(point);
        devices.buttons.insert(Button::Left);
        tell([&](PaneListener& view) { view.buttonPressed(Button::Left, point); });
    }
    void move(PixelPoint point)
    {
        devices.position = {70 + point.x, 50 + point.y};
        tell([&](PaneListener& view) { view.pointerMoved(point); });
    }
    void release(PixelPoint point)
    {
        move(point);
        devices.buttons.clear();
        tell([&](PaneListener& view) { view.buttonReleased(Button::Left, point); });
    }
    void pressKey(int key)
    {
        tell([&](PaneListener& view) { view.keyPressed(key); });
    }
    void tick() { player.view.getInput().tick(); }

    void click(PixelPoint point)
    {
        press(point);
        release(point);
    }
    void drag(PixelPoint from, PixelPoint to)
    {
        press(from);
        move(to);
        tick();
        release(to);
    }

    void addScript(auto& owner, SceneEvent event, std::string_view code)
    {
        QorScript& script = universe.scripts.add("Script");
        script.setCode(code);
        owner.setScript(event, &script);
    }

    static constexpr PixelPoint Middle{200, 149};

    ManualDevices devices;
    ToolPlayer player;
    QorUniverse& universe = player.universe;
    QorObject &box = universe.objects.add("Box"), &scene = universe.objects.add("Scene");
    SO& instance = *scene.createSO(&box);
    VisuParamsX& camera = player.view.getVisuParams();
};

class ToolTest : public testing::Test, protected ToolUser {};

} // namespace qorin
