// Statements a second, as a host sees them: with the handle, the encodings and the result.
#include "platform/desktop.h"
#include "qorin3dsharp.h"

#include <QWidget>
#include <benchmark/benchmark.h>

#include <memory>

namespace qorin {
namespace {

void statement(benchmark::State& state, const char* text)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!joinDesktop())
        return state.SkipWithError("there is no desktop");
    QWidget window;
    void* const player =
        CreateQorinPlayer(reinterpret_cast<void*>(window.winId()), nullptr, nullptr, nullptr);
    for (auto _ : state)
        QorinFreeText(QorinPlayerDo(player, text));
    state.SetItemsProcessed(state.iterations());
    DestroyQorinPlayer(player);
}
BENCHMARK_CAPTURE(statement, shortest, "Color GetCount");
BENCHMARK_CAPTURE(statement, answering, "Player GetVersion");
BENCHMARK_CAPTURE(statement, failing, "Color");

} // namespace
} // namespace qorin
