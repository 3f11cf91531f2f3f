// A mesh that a host builds statement by statement, shown by an object.
#include "benchmark_host.h"
#include "core/numbers.h"

namespace qorin {
namespace {

void beginMesh(BenchmarkHost& host)
{
    for (const char* statement : {"Mesh New", "Mesh SetCurrent 0", "Object Shape 0"})
        host.run(statement);
}

void addVertexAndFace(BenchmarkHost& host, int index)
{
    const Str number = intToText(index), vertex = "Vertex[" + number + "] ", face = "Face[" + number + "] ";
    host.run("Vertex New");
    host.run(vertex + "Position " + number + ",1,2");
    host.run(vertex + "TexCoord 0.5,0.5");
    host.run("Face New");
    host.run(face + "A " + number);
    host.run(face + "B 0");
    host.run(face + "C 0");
}

void buildMesh(benchmark::State& state) { addThousandElements(state, beginMesh, addVertexAndFace); }
BENCHMARK(buildMesh)->Apply(firstAndLastThousand);

} // namespace
} // namespace qorin
