#include "core/angles.h"
#include "scene/mesh/face_orientation.h"
#include "scene/mesh/mesh_normals.h"
#include "scene/mesh/mesh_repair.h"
#include "scene/mesh/quads.h"
#include "scene/mesh/smoothing.h"
#include "scene/qor_universe.h"

#include <benchmark/benchmark.h>

namespace qorin {
namespace {

// About as many triangles as vertices, as an importer delivers them: each with vertices of its own.
void fillTerrain(QorShape& shape, std::int64_t vertices)
{
    const int side = std::max(1, static_cast<int>(std::sqrt(static_cast<double>(vertices) / 6)));
    const auto at = [&](int x, int y) {
        const float height = 0.3f * static_cast<float>((x * 7 + y * 3) % 5);
        return shape.addVertex({static_cast<float>(x), static_cast<float>(y), height});
    };
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            shape.addFace(std::array{at(x, y), at(x + 1, y), at(x + 1, y + 1)});
            shape.addFace(std::array{at(x, y), at(x + 1, y + 1), at(x, y + 1)});
        }
    }
}

// All triangles meet at the tip.
void fillCone(QorShape& shape, std::int64_t vertices)
{
    const auto slices = static_cast<std::uint32_t>(vertices - 1);
    const std::uint32_t tip = shape.addVertex({0, 0, 1});
    for (std::uint32_t i = 0; i < slices; ++i) {
        const float angle = TwoPi * static_cast<float>(i) / static_cast<float>(slices);
        shape.addVertex({std::cos(angle), std::sin(angle), 0});
        shape.addFace(std::array{tip, 1 + i, 1 + (i + 1) % slices});
    }
}

// All triangles share an edge, like the pages of a book.
void fillBook(QorShape& shape, std::int64_t vertices)
{
    const std::uint32_t bottom = shape.addVertex({0, 0, 0}), top = shape.addVertex({0, 0, 1});
    for (std::int64_t i = 2; i < vertices; ++i) {
        const float angle = TwoPi * static_cast<float>(i) / static_cast<float>(vertices);
        shape.addFace(std::array{bottom, top, shape.addVertex({std::cos(angle), std::sin(angle), 0})});
    }
}

template <class Fill, class Work>
void workOnMesh(benchmark::State& state, Fill fill, Work work)
{
    QorUniverse universe;
    std::size_t vertices = 0;
    for (auto _ : state) {
        state.PauseTiming();
        universe.shapes.clear();
        QorShape& shape = universe.shapes.add({});
        fill(shape, state.range(0));
        vertices += shape.getVertices().size();
        state.ResumeTiming();
        work(shape);
    }
    state.SetItemsProcessed(static_cast<std::int64_t>(vertices));
}

void smooth(QorShape& shape) { autoSmooth(shape, toRadians(60)); }
void smoothAndShade(QorShape& shape)
{
    smooth(shape);
    benchmark::DoNotOptimize(cornerNormals(shape, faceNormals(shape)));
}
void repairAll(QorShape& shape)
{
    repair(shape);
    unifyNormals(shape);
    mergeTriangles(shape);
}

void sizes(benchmark::internal::Benchmark* benchmark) { benchmark->RangeMultiplier(10)->Range(100, 10000); }

BENCHMARK_CAPTURE(workOnMesh, smooth_terrain, fillTerrain, smoothAndShade)->Apply(sizes);
BENCHMARK_CAPTURE(workOnMesh, smooth_cone, fillCone, smoothAndShade)->Apply(sizes);
BENCHMARK_CAPTURE(workOnMesh, merge_vertices, fillTerrain, mergeDuplicateVertices)->Apply(sizes);
BENCHMARK_CAPTURE(workOnMesh, repair_terrain, fillTerrain, repairAll)->Apply(sizes);
BENCHMARK_CAPTURE(workOnMesh, repair_cone, fillCone, repairAll)->Apply(sizes);
BENCHMARK_CAPTURE(workOnMesh, repair_book, fillBook, repairAll)->Apply(sizes);

} // namespace
} // namespace qorin
