// The C interface, as hosts call it: here handles become players, and exceptions end.
#include "core/attempt.h"
#include "platform/desktop.h"
#include "player/failures.h"
#include "player/host_callbacks.h"
#include "player/live_players.h"
#include "player/qorin_player_application.h"
#include "player/result_text.h"
#include "view/qorin_view.h"

#include <cstdlib>
#include <cstring>

using namespace qorin;

namespace {

// No further than it takes to see that a statement is too long: it may have no end.
std::string_view measure(const char* statement)
{
    constexpr std::size_t Beginning = 100;
    const std::size_t most = QorinPlayerApplication::getMaxLength({statement, strnlen(statement, Beginning)});
    return {statement, strnlen(statement, most + 1)};
}

} // namespace

void* CreateQorinPlayer(void* hostWindow, QorinEventCallback eventCallback, QorinTextCallback textCallback,
                        const char* startText)
{
    void* handle = nullptr;
    const TraceOwnership nobody(nullptr); // a host may call this inside the event of another player
    attempt("CreateQorinPlayer", [&] {
        const char* const variable = std::getenv("QORIN_TRACE");
        const Str tracePath = variable ? variable : "";
        traceOrphanedFailures(tracePath);
        if (!joinDesktop())
            return;
        auto pane = openPane(hostWindow);
        if (!pane)
            return;
        handle = livePlayers().add(std::make_shared<QorinPlayerApplication>(
            std::make_unique<HostCallbacks>(hostWindow, eventCallback, textCallback, startText),
            [&](IQorinApplication& player) { return std::make_unique<QorinView>(std::move(pane), player); },
            tracePath));
    });
    return handle;
}

char16_t* QorinPlayerDo(void* player, const char* statement)
{
    Str result;
    attempt("QorinPlayerDo", [&] {
        const LivePlayers::Player called = livePlayers().find(player);
        if (called && statement)
            result = called->doCommand(measure(statement));
    });
    return newResultText(result);
}

void DestroyQorinPlayer(void* player)
{
    attempt("DestroyQorinPlayer", [&] {
        if (const LivePlayers::Player closed = livePlayers().remove(player))
            closed->close();
    });
}

void QorinFreeText(char16_t* text) { freeResultText(text); }
