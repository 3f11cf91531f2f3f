// The host destroys its player in the very event that the user's mouse has led to.
#include "player/qorin_player_application.h"
#include "tests/platform/events.h"
#include "tests/tools/tool_test.h"

namespace qorin {
namespace {

struct Host : IQorinPlayerControl {
    explicit Host(std::function<void(const Str&)> callback) : onEvent(std::move(callback)) {}
    void signal(const Str& text) override { onEvent(text); }
    const Str& getInitText() const override { return folder; }
    Str askText() override { return {}; }

    const std::function<void(const Str&)> onEvent;
    const Str folder;
};

class EndedPlayer : public DesktopTest {};

TEST_F(EndedPlayer, HearsNothingMore)
{
    for (const Str ending : {"down", "ToolActionStarting", "up", "ToolActionFinished", "ToolClickStarting",
                             "ToolClickFinished", "KeyDown 65"}) {
        ManualDevices devices;
        ToolPane* pane = nullptr;
        std::shared_ptr<QorinPlayerApplication> player;
        std::vector<Str> heard;
        player = std::make_shared<QorinPlayerApplication>(std::make_unique<Host>([&](const Str& event) {
                                                              heard.push_back(event);
                                                              if (event == ending) {
                                                                  player->close();
                                                                  player.reset();
                                                              }
                                                          }),
                                                          [&](IQorinApplication& made) {
                                                              return std::make_unique<QorinView>(
                                                                  std::make_unique<ToolPane>(pane), made);
                                                          });
        player->runScript("Script New;Script New;Model OnMouseDownScript 0;Model OnMouseUpScript 1");
        player->getUniverse()->scripts.nodeAt(1)->setCode("Player Tell 'down'");
        player->getUniverse()->scripts.nodeAt(2)->setCode("Player Tell 'up'");
        ASSERT_TRUE(waitFor([&] { return !heard.empty() && heard.back() == "Ready"; }));

        const auto tell = [&](auto event) {
            if (pane)
                event(*pane->listener);
        };
        tell([](PaneListener& view) { view.keyPressed('A'); });
        for (const PixelPoint end : {PixelPoint{50, 10}, PixelPoint{10, 10}}) { // a drag, then a click
            devices.buttons = {Button::Left};
            tell([](PaneListener& view) { view.buttonPressed(Button::Left, {10, 10}); });
            tell([&](PaneListener& view) { view.pointerMoved(end); });
            devices.buttons.clear();
            tell([&](PaneListener& view) { view.buttonReleased(Button::Left, end); });
        }
        EXPECT_FALSE(player) << ending;
        EXPECT_FALSE(pane) << ending;
        EXPECT_EQ(heard.back(), ending);
    }
}

} // namespace
} // namespace qorin
