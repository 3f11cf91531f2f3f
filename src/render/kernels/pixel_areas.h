// How much of each pixel of a cell lies within the outline of a face. It is worked out exactly where one edge
// goes through a pixel, or two opposite ones do, and nearly so at corners.
#pragma once

#include "render/kernels/vectors.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

class PixelAreas {
public:
    // False when no edge goes through the cell. `left` and `bottom` are its place in the tile.
    bool take(const FacePlanes& face, float left, float bottom)
    {
        const unsigned edges = takeEdges(face, left, bottom);
        if (edges & (edges - 1))
            takePairs(edges, face.edgeX[3] == 0 && face.edgeY[3] == 0);
        else if (edges)
            pairs_[0] = {1, {__builtin_ctz(edges)}};
        return edges;
    }

    void find(F8 (&rows)[CellSize]) const
    {
        if (pairs_[0].count + pairs_[1].count == 1) {
            const Edge edge = edgeOf(pairs_[0].edges[0]);
            for (int y = 0; y < CellSize; ++y)
                rows[y] = edge.areaIn(y);
            return;
        }
        for (int y = 0; y < CellSize; ++y)
            rows[y] = findCorner(y);
    }

private:
    struct Edge {
        F8 distances, step; // from the middles of the first row of pixels, and to those of the next one
        F8 most, bend, scale, cornerScale;

        // The area grows evenly with the distance, until the edge leaves over two sides of the pixel that
        // meet: there it lacks a triangle.
        F8 areaIn(int row) const
        {
            const F8 distance = distances + step * static_cast<float>(row), size = min(abs(distance), most),
                     beyond = max(size - bend, all(0)), area = size * scale - beyond * beyond * cornerScale;
            return 0.5f + (distance > 0.0f ? area : -area);
        }
    };
    Edge edgeOf(int i) const
    {
        return {LaneNumbers * x_[i] + first_[i],
                all(y_[i]),
                all(most_[i]),
                all(bend_[i]),
                all(scale_[i]),
                all(cornerScale_[i])};
    }

    // Of the edges that go through the cell, up to two that hardly ever meet in a pixel.
    struct Pair {
        int count = 0, edges[2] = {};
        float turn = -1;
    };
    struct Side {
        F8 area;
        I8 isSecond; // it cuts off more than the first
    };

    // What two parts of a pixel have in common. At a right angle they multiply; edges that point the same way
    // have as much in common as they can, and opposite ones as little.
    static F8 findCommon(F8 a, F8 b, F8 turn)
    {
        const F8 product = a * b, bound = turn > 0.0f ? min(a, b) : max(a + b - 1.0f, all(0));
        return product + (bound - product) * abs(turn);
    }

    void takePairs(unsigned edges, bool isTriangle)
    {
        for (; edges; edges &= edges - 1) {
            const int edge = __builtin_ctz(edges);
            // Opposite ones go together. The first one of a quadrilateral lies opposite the last one.
            Pair& pair = pairs_[isTriangle ? pairs_[0].count == 2 : edge == 1 || edge == 2];
            pair.edges[pair.count++] = edge;
        }
        if (!pairs_[0].count) {
            pairs_[0] = pairs_[1];
            pairs_[1] = {};
        }
        if (isTriangle && pairs_[0].count == 2)
            pairs_[0].turn = findTurn(pairs_[0].edges[0], pairs_[0].edges[1]);
        for (int i = 0; pairs_[1].count && i < pairs_[0].count; ++i)
            turns_[i] = findTurn(pairs_[0].edges[i], pairs_[1].edges[0]);
    }

    F8 findCorner(int row) const
    {
        const Side a = findSide(pairs_[0], row);
        if (!pairs_[1].count)
            return a.area;
        const Side b = findSide(pairs_[1], row);
        const F8 turn = a.isSecond ? all(turns_[1]) : all(turns_[0]);
        return findCommon(a.area, b.area, b.isSecond ? -turn : turn);
    }

    // Answers which of them go through the cell.
    unsigned takeEdges(const FacePlanes& face, float left, float bottom)
    {
        const auto times = [](__m128 values, float factor) {
            return _mm_mul_ps(values, _mm_set1_ps(factor));
        };
        const auto sizeOf = [](__m128 values) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), values); };
        const __m128 x = _mm_load_ps(face.edgeX), y = _mm_load_ps(face.edgeY),
                     middle = _mm_add_ps(_mm_add_ps(times(x, left + HalfCell), times(y, bottom + HalfCell)),
                                         _mm_load_ps(face.edgeC)),
                     across = sizeOf(x), up = sizeOf(y), both = _mm_add_ps(across, up),
                     wide = _mm_max_ps(across, up), narrow = _mm_min_ps(across, up),
                     scale = _mm_div_ps(_mm_set1_ps(1), wide);
        _mm_store_ps(x_, x);
        _mm_store_ps(y_, y);
        _mm_store_ps(first_, _mm_sub_ps(middle, times(_mm_add_ps(x, y), HalfCell - 0.5f)));
        _mm_store_ps(most_, times(both, 0.5f));
        _mm_store_ps(bend_, times(_mm_sub_ps(wide, narrow), 0.5f));
        _mm_store_ps(scale_, scale);
        _mm_store_ps(cornerScale_, _mm_div_ps(times(scale, 0.5f), _mm_max_ps(narrow, times(wide, 1e-6f))));
        return static_cast<unsigned>(_mm_movemask_ps(_mm_cmplt_ps(middle, times(both, CellReach))));
    }

    // How much two edges point the same way: from -1 to 1, and 0 at a right angle. The part of a half circle
    // that they have in common grows with it.
    float findTurn(int a, int b) const
    {
        const auto product = [this](int i, int j) { return x_[i] * x_[j] + y_[i] * y_[j]; };
        const float cosine = product(a, b) / sqrt(product(a, a) * product(b, b));
        return cosine * (0.64f + 0.36f * cosine * cosine);
    }

    Side findSide(const Pair& pair, int row) const
    {
        const F8 first = edgeOf(pair.edges[0]).areaIn(row);
        if (pair.count == 1)
            return {first, I8{}};
        const F8 second = edgeOf(pair.edges[1]).areaIn(row);
        return {findCommon(first, second, all(pair.turn)), second < first};
    }

    Pair pairs_[2];
    float turns_[2] = {};                      // the first pair's edges against the first of the other
    alignas(16) float x_[4], y_[4], first_[4]; // the distance in the first pixel's middle
    alignas(16) float most_[4], bend_[4], scale_[4], cornerScale_[4];
};

} // namespace qorin::QORIN_LEVEL
