// A mesh that a host builds statement by statement, shown by an object: the first thousand vertices and
// faces, and the last of ten thousand.
#include "core/numbers.h"
#include "platform/desktop.h"
#include "qorin3dsharp.h"

#include <QWidget>
#include <benchmark/benchmark.h>

namespace qorin {
namespace {

class MeshBuilder {
public:
    ~MeshBuilder() { DestroyQorinPlayer(player_); }

    void run(const Str& statement) { QorinFreeText(QorinPlayerDo(player_, statement.c_str())); }

    void addVertexAndFace(int index)
    {
        const Str number = intToText(index), vertex = "Vertex[" + number + "] ",
                  face = "Face[" + number + "] ";
        run("Vertex New");
        run(vertex + "Position " + number + ",1,2");
        run(vertex + "TexCoord 0.5,0.5");
        run("Face New");
        run(face + "A " + number);
        run(face + "B 0");
        run(face + "C 0");
    }

private:
    QWidget window_;
    void* const player_ =
        CreateQorinPlayer(reinterpret_cast<void*>(window_.winId()), nullptr, nullptr, nullptr);
};

void buildMesh(benchmark::State& state)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!joinDesktop())
        return state.SkipWithError("there is no desktop");
    const int first = static_cast<int>(state.range(0)), last = first + 1000;
    for (auto _ : state) {
        state.PauseTiming();
        {
            MeshBuilder mesh;
            for (const char* statement : {"Mesh New", "Mesh SetCurrent 0", "Object Shape 0"})
                mesh.run(statement);
            for (int i = 0; i < first; ++i)
                mesh.addVertexAndFace(i);
            state.ResumeTiming();
            for (int i = first; i < last; ++i)
                mesh.addVertexAndFace(i);
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * (last - first));
}
BENCHMARK(buildMesh)->ArgName("behind")->Arg(0)->Arg(9000)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace qorin
