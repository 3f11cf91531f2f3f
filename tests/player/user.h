// Somebody who uses a real player, by statements and with a mouse and a pane that tests move by hand.
#pragma once

#include "platform/popup_menu.h"
#include "player/qorin_player_application.h"
#include "scene/mesh/mesh_shapes.h"
#include "tests/platform/manual_devices.h"
#include "tests/tools/tool_test.h"
#include "tools/view_input.h"
#include "view/qorin_view.h"

#include <functional>

namespace qorin {

struct RememberingHost : IQorinPlayerControl {
    RememberingHost(std::vector<Str>& told, const Str& path, const std::function<Str()>& givePassword)
        : events(told),
          folder(path),
          password(givePassword)
    {
    }
    void signal(const Str& event) override { events.push_back(event); }
    const Str& getInitText() const override { return folder; }
    Str askText() override { return password ? password() : Str(); }

    std::vector<Str>& events;
    const Str folder;
    const std::function<Str()>& password;
};

struct User {
    explicit User(const Str& path = "/models/") : folder(path)
    {
        player->doCommand("Player SetUndoEnabled 1");
    }
    ~User() { player->close(); }

    Str run(std::string_view statement) { return player->doCommand(statement); }
    QorUniverse& scene() { return *player->getUniverse(); }

    // Two boxes in front of the camera, of which the first one is in the middle.
    void showBoxes()
    {
        run("Model New");
        QorObject& box = scene().objects.add("Box");
        box.setShape(&buildMeshShape(scene(), "Box", {UnitBox.corners(), BoxFaces}));
        for (const float y : {0.0f, 3.0f})
            scene().objects.getFirst()->createSO(&box)->setPosition({0, y, 0});
        camera().setPosition({10, 0, 0});
    }
    VisuParamsX& camera() { return player->getView().getVisuParams(); }
    SO& box() { return *scene().objects.getFirst()->getSOs().getFirst(); }

    void press(PixelPoint point)
    {
        move(point);
        devices.buttons.insert(Button::Left);
        pane->listener->buttonPressed(Button::Left, point);
    }
    void move(PixelPoint point)
    {
        devices.position = {70 + point.x, 50 + point.y};
        pane->listener->pointerMoved(point);
    }
    void release(PixelPoint point)
    {
        move(point);
        devices.buttons.clear();
        pane->listener->buttonReleased(Button::Left, point);
    }
    void drag(PixelPoint way)
    {
        press(Middle);
        release({Middle.x + way.x, Middle.y + way.y});
    }

    // Lets go of what a statement has put into the hand, in the middle of the pane.
    void drop(std::string_view statement)
    {
        run(statement);
        devices.buttons.insert(Button::Left);
        player->getView().getInput().tick();
        devices.position = {70 + Middle.x, 50 + Middle.y};
        devices.releaseElsewhere();
        player->getView().getInput().tick();
    }

    // An entry of the right button's menu, when that has it.
    void choose(std::string_view entry)
    {
        const MenuChooser real = replacePopupMenus([&](const Menu& menu) { return findEntry(menu, entry); });
        player->showContextMenu();
        replacePopupMenus(real);
    }

    static constexpr PixelPoint Middle{200, 149};

    const Str folder;
    std::vector<Str> events;       // that the host has heard
    std::function<Str()> password; // that it gives; none without a function
    ManualDevices devices;
    ToolPane* pane = nullptr;
    std::shared_ptr<QorinPlayerApplication> player = std::make_shared<QorinPlayerApplication>(
        std::make_unique<RememberingHost>(events, folder, password), [this](IQorinApplication& made) {
            return std::make_unique<QorinView>(std::make_unique<ToolPane>(pane), made);
        });

private:
    static int findEntry(const Menu& menu, std::string_view text)
    {
        for (const MenuItem& item : menu) {
            if (!item.enabled)
                continue;
            if (item.text == text)
                return item.id;
            if (const int inside = findEntry(item.submenu, text))
                return inside;
        }
        return 0;
    }
};

} // namespace qorin
