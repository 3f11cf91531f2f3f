// Drawings and meshes of other programs: the time for each of their elements, which should not grow with
// their number.
#include "files/dxf_import.h"
#include "files/import_options.h"
#include "files/three_ds_import.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"
#include "tests/dice.h"
#include "tests/files/foreign_files.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace qorin {

namespace {

constexpr int Columns = 100;

// Hills over a grid.
float heightAt(int x, int y)
{
    return std::sin(static_cast<float>(x) / 10) * std::cos(static_cast<float>(y) / 7);
}

Str drawFaces(int count)
{
    DXFPairs pairs;
    for (int i = 0; i < count; ++i) {
        const int left = i % Columns, low = i / Columns;
        pairs.insert(pairs.end(), {{0, "3DFACE"}, {8, "Ground"}});
        for (const int corner : {0, 1, 2, 3}) {
            const int x = left + (corner == 1 || corner == 2), y = low + corner / 2;
            pairs.insert(pairs.end(), {{10 + corner, intToText(x)},
                                       {20 + corner, intToText(y)},
                                       {30 + corner, floatToText(heightAt(x, y))}});
        }
    }
    return dxfSection("ENTITIES", pairs);
}

Str drawWalls(int count)
{
    DXFPairs pairs;
    for (int i = 0; i < count; ++i)
        pairs.insert(pairs.end(),
                     {{0, "LINE"}, {8, "Walls"}, {39, "2"}, {10, intToText(i)}, {11, intToText(i + 1)}});
    return dxfSection("ENTITIES", pairs);
}

// Flat lines, which lie all over a plan and cross each other.
Str drawPlan(int count)
{
    Dice dice;
    const float size = std::sqrt(static_cast<float>(count));
    DXFPairs pairs;
    for (int i = 0; i < count; ++i) {
        const float x = dice.between(0, size), y = dice.between(0, size);
        pairs.insert(pairs.end(), {{0, "LINE"},
                                   {8, "Plan"},
                                   {10, floatToText(x)},
                                   {20, floatToText(y)},
                                   {11, floatToText(x + dice.between(-2, 2))},
                                   {21, floatToText(y + dice.between(-2, 2))}});
    }
    return dxfSection("ENTITIES", pairs);
}

Str drawLayers(int count)
{
    DXFPairs pairs;
    for (int i = 0; i < count; ++i)
        pairs.insert(pairs.end(), {{0, "LINE"}, {8, intToText(i)}, {39, "2"}, {10, intToText(i)}, {11, "0"}});
    return dxfSection("ENTITIES", pairs);
}

// Each is inserted once.
Str drawBlocks(int count)
{
    DXFPairs blocks, inserts;
    for (int i = 0; i < count; ++i) {
        blocks.insert(blocks.end(),
                      {{0, "BLOCK"}, {2, intToText(i)}, {0, "LINE"}, {39, "2"}, {11, "1"}, {0, "ENDBLK"}});
        inserts.insert(inserts.end(), {{0, "INSERT"}, {2, intToText(i)}, {10, intToText(i)}});
    }
    return dxfSection("BLOCKS", blocks) + dxfSection("ENTITIES", inserts);
}

// As whoever opens a file does.
void prepare(QorUniverse& universe)
{
    prepareUniverseShapes(universe);
    finishUniverseLoad(universe);
}

void openDrawing(benchmark::State& state, Str (*draw)(int count))
{
    const Str file = draw(static_cast<int>(state.range(0)));
    for (auto _ : state)
        prepare(*readDXF(file, "plan", "", {}));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
void threeSizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(openDrawing, faces, drawFaces)->Apply(threeSizes);
BENCHMARK_CAPTURE(openDrawing, walls, drawWalls)->Apply(threeSizes);
BENCHMARK_CAPTURE(openDrawing, plan, drawPlan)->Apply(threeSizes);
BENCHMARK_CAPTURE(openDrawing, layers, drawLayers)->Apply(threeSizes);
BENCHMARK_CAPTURE(openDrawing, blocks, drawBlocks)->Apply(threeSizes);

// A strip of the hills, with as many triangles as told, and a point for each corner in the grid.
Chunk3DS makeMesh(const Str& name, int triangles)
{
    Chunk3DS points(0x4110), faces(0x4120);
    const int rows = triangles / 2 / Columns;
    points.put(static_cast<std::uint16_t>((rows + 1) * (Columns + 1)));
    faces.put(static_cast<std::uint16_t>(triangles));
    for (int y = 0; y <= rows; ++y)
        for (int x = 0; x <= Columns; ++x)
            points.put(static_cast<float>(x), static_cast<float>(y), heightAt(x, y));
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < Columns; ++x) {
            const auto a = static_cast<std::uint16_t>(y * (Columns + 1) + x),
                       b = static_cast<std::uint16_t>(a + 1), c = static_cast<std::uint16_t>(b + Columns + 1),
                       d = static_cast<std::uint16_t>(c - 1);
            const std::uint16_t flags = 7;
            faces.put(a, b, c, flags, a, c, d, flags);
        }
    return Chunk3DS(0x4000).put(name).add(Chunk3DS(0x4100).add(points).add(faces));
}

// A file has as many meshes as it needs: each holds less than 65536 triangles.
Str makeMeshes(int triangles)
{
    constexpr int MostInMesh = 50000;
    Chunk3DS editor(0x3D3D);
    for (int left = triangles; left > 0; left -= MostInMesh)
        editor.add(makeMesh("Hills", std::min(left, MostInMesh)));
    return Chunk3DS(0x4D4D).add(editor);
}

// Small meshes with a node each.
Str makeNodes(int count)
{
    Chunk3DS editor(0x3D3D), keyframer(0xB000);
    const std::uint16_t zero = 0, none = 0xFFFF;
    for (int i = 0; i < count; ++i) {
        editor.add(makeMesh(intToText(i), 2 * Columns));
        keyframer.add(Chunk3DS(0xB002).add(Chunk3DS(0xB010).put(intToText(i), zero, zero, none)));
    }
    return Chunk3DS(0x4D4D).add(editor).add(keyframer);
}

void openMeshes(benchmark::State& state, Str (*make)(int count))
{
    const Str file = make(static_cast<int>(state.range(0)));
    for (auto _ : state)
        prepare(*read3DS(file, "shelf", "", {}));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK_CAPTURE(openMeshes, triangles, makeMeshes)
    ->Arg(5000)
    ->Arg(50000)
    ->Arg(500000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openMeshes, nodes, makeNodes)
    ->RangeMultiplier(10)
    ->Range(100, 10000)
    ->Unit(benchmark::kMillisecond);

} // namespace

} // namespace qorin
