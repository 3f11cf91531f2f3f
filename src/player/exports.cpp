// The C interface, as hosts call it: here handles become players, and exceptions end.
#include "core/attempt.h"
#include "platform/desktop.h"
#include "player/live_players.h"
#include "player/result_text.h"
#include "qorin3dsharp.h"

#include <utility>

using namespace qorin;

void* CreateQorinPlayer(void* hostWindow, QorinEventCallback /*eventCallback*/,
                        QorinTextCallback /*textCallback*/, const char* /*startText*/)
{
    void* handle = nullptr;
    attempt("CreateQorinPlayer", [&] {
        if (!joinDesktop())
            return;
        if (auto pane = openPane(hostWindow))
            handle = livePlayers().add(std::make_unique<Player>(Player{std::move(pane)}));
    });
    return handle;
}

char16_t* QorinPlayerDo(void* /*player*/, const char* /*statement*/) { return newResultText({}); }

void DestroyQorinPlayer(void* player)
{
    attempt("DestroyQorinPlayer", [&] { livePlayers().remove(player); });
}

void QorinFreeText(char16_t* text) { freeResultText(text); }
