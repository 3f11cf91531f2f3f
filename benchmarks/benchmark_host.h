// A host with a player in its window, for the benchmarks of statements.
#pragma once

#include "core/str.h"
#include "platform/desktop.h"
#include "qorin3dsharp.h"

#include <QApplication>
#include <QEvent>
#include <QWidget>
#include <benchmark/benchmark.h>

#include <memory>

namespace qorin {

class BenchmarkHost {
public:
    ~BenchmarkHost() { DestroyQorinPlayer(player_); }

    void run(const Str& statement) { QorinFreeText(QorinPlayerDo(player_, statement.c_str())); }

    // With the answer.
    Str ask(const Str& statement)
    {
        char16_t* const result = QorinPlayerDo(player_, statement.c_str());
        const Str answer = QString::fromUtf16(result).toStdString();
        QorinFreeText(result);
        return answer;
    }

    // Until the window shows what has changed.
    void waitForFrame()
    {
        window_.show();
        QWidget& pane = *window_.findChild<QWidget*>("QorinPane");
        struct Watcher : QObject {
            bool eventFilter(QObject*, QEvent* event) override
            {
                isPainted |= event->type() == QEvent::Paint;
                return false;
            }
            bool isPainted = false;
        } watcher;
        pane.installEventFilter(&watcher);
        while (!watcher.isPainted)
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    // Null without a desktop; the benchmark then says so.
    static std::unique_ptr<BenchmarkHost> make(benchmark::State& state)
    {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        if (joinDesktop())
            return std::make_unique<BenchmarkHost>();
        state.SkipWithError("there is no desktop");
        return nullptr;
    }

private:
    QWidget window_;
    void* const player_ =
        CreateQorinPlayer(reinterpret_cast<void*>(window_.winId()), nullptr, nullptr, nullptr);
};

// Times a thousand calls of `addElement` in a host that has had as many before as the benchmark's argument
// says, and that `begin` has prepared. It takes the host and the element's number, from 0.
template <class Begin, class Add>
void addThousandElements(benchmark::State& state, Begin begin, Add addElement)
{
    const int there = static_cast<int>(state.range(0));
    for (auto _ : state) {
        state.PauseTiming();
        auto host = BenchmarkHost::make(state);
        if (!host)
            return;
        begin(*host);
        for (int number = 0; number < there; ++number)
            addElement(*host, number);
        state.ResumeTiming();
        for (int number = there; number < there + 1000; ++number)
            addElement(*host, number);
        state.PauseTiming();
        host.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * 1000);
}

// The first thousand beside the last of ten thousand: the cost should be the same.
inline void firstAndLastThousand(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("behind")->Arg(0)->Arg(9000)->Unit(benchmark::kMillisecond);
}

} // namespace qorin
