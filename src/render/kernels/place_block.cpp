#include "render/kernels/blocks.h"

namespace qorin::QORIN_LEVEL {

namespace {

void storePlace(const FrameView& view, const TilePlace& tile, F8 key, int i, SampleBlock& block)
{
    const F8 x = load(block.tileX + i) + tile.x, y = load(block.tileY + i) + tile.y,
             z = view.isParallel ? -key : 1.0f / key,
             across = view.isParallel ? all(1) : z / view.focalLength;
    store(block.x + i, block.y + i, block.z + i, {x * across, y * across, z});
}

void placeSamples(const FrameView& view, const TilePlace& tile, const FaceRun* runs, SampleBlock& block)
{
    for (int i = 0; i < block.laneCount; i += 8) {
        F8 key;
        for (int lane = 0; lane < 8; ++lane) {
            const FaceRun& run = runs[block.faces[i + lane]];
            key[lane] = run.keyX * block.tileX[i + lane] + (run.keyY * block.tileY[i + lane] + run.keyC);
        }
        storePlace(view, tile, key, i, block);
    }
}

void findFlatNormals(const FrameView& view, const TilePlace& tile, const FaceRun* runs, SampleBlock& block)
{
    std::int32_t face = -1;
    Vector<float> normal{};
    for (int i = 0; i < block.laneCount; ++i) {
        if (block.faces[i] != face) {
            face = block.faces[i];
            const FaceRun& run = runs[face];
            normal = findFlatNormal(view, tile, run.keyX, run.keyY, run.keyC);
        }
        block.normalX[i] = normal.x;
        block.normalY[i] = normal.y;
        block.normalZ[i] = normal.z;
    }
}

void findViewDirections(SampleBlock& block)
{
    for (int i = 0; i < block.laneCount; i += 8) {
        const F8 x = load(block.x + i), y = load(block.y + i), z = load(block.z + i);
        const F8 distance = sqrt(x * x + y * y + z * z);
        store(block.distance + i, distance);
        store(block.viewX + i, -x / distance);
        store(block.viewY + i, -y / distance);
        store(block.viewZ + i, -z / distance);
    }
}

} // namespace

void placeFineBlock(const FrameData& frame, const TilePlace& tile, const FaceRun* runs, SampleBlock& block)
{
    for (int i = 0; i < block.laneCount; i += 8) {
        const float* planes[8];
        for (int lane = 0; lane < 8; ++lane)
            planes[lane] = &apart(runs + block.faces[i + lane])->keyX;
        const Columns plane = toColumns(planes);
        storePlace(frame.view, tile,
                   plane.x * load(block.tileX + i) + (plane.y * load(block.tileY + i) + plane.z), i, block);
        store(block.normalX + i, block.normalY + i, block.normalZ + i,
              findFlatNormal(frame.view, tile, plane.x, plane.y, plane.z));
    }
}

void placeBlock(const FrameData& frame, const TilePlace& tile, const FaceRun* runs, SampleBlock& block)
{
    placeSamples(frame.view, tile, runs, block);
    findFlatNormals(frame.view, tile, runs, block);
    findViewDirections(block);
}

} // namespace qorin::QORIN_LEVEL
