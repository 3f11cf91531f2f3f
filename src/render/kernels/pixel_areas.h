// How much of each pixel of a cell lies within the outline of a face. It is worked out exactly where one edge
// goes through a pixel, or two opposite ones do, and nearly so at corners.
#pragma once

#include "render/kernels/vectors.h"
#include "render/tile_memory.h"

namespace qorin::QORIN_LEVEL {

class PixelAreas {
public:
    // False for a small triangle. `left` and `bottom` are the cell's place in the tile.
    bool take(const FacePlanes& face, float left, float bottom)
    {
        const unsigned crossing = takeEdges(face, left, bottom);
        const bool isTriangle = face.edgeX[3] == 0 && face.edgeY[3] == 0;
        pairs_[0] = pairs_[1] = {};
        for (unsigned edges = crossing; edges; edges &= edges - 1) {
            const int edge = __builtin_ctz(edges);
            // The first edge lies opposite the last one.
            const int number = isTriangle ? pairs_[0].count : edge == 1 || edge == 2;
            Pair& pair = pairs_[number];
            if (isTriangle && pair.count == 1)
                return false;
            pair.edges[pair.count++] = edge;
        }
        turn_ = pairs_[0].count && pairs_[1].count ? findTurn(pairs_[0].edges[0], pairs_[1].edges[0]) : 0;
        return true;
    }

    bool areWhole() const { return !(pairs_[0].count | pairs_[1].count); }

    F8 at(int row) const
    {
        if (!pairs_[1].count)
            return findSide(pairs_[0], row).area;
        if (!pairs_[0].count)
            return findSide(pairs_[1], row).area;
        // At a right angle the parts multiply. Edges that point the same way have as much in common as they
        // can, and opposite ones as little.
        const Side a = findSide(pairs_[0], row), b = findSide(pairs_[1], row);
        const I8 areOpposite = a.isOther ^ b.isOther ^ allInts(turn_ > 0 ? 0 : -1);
        const F8 product = a.area * b.area,
                 bound = areOpposite ? max(a.area + b.area - 1.0f, all(0)) : min(a.area, b.area);
        return product + (bound - product) * abs(turn_);
    }

private:
    // Opposite edges that go through the cell.
    struct Pair {
        int count = 0, edges[2] = {};
    };
    struct Side {
        F8 area;
        I8 isOther; // the second edge cuts off more, and it points the other way
    };

    // Answers which of them go through the cell.
    unsigned takeEdges(const FacePlanes& face, float left, float bottom)
    {
        constexpr float HalfCell = CellSize / 2, Outside = HalfCell + 0.01f;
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
        return static_cast<unsigned>(_mm_movemask_ps(_mm_cmplt_ps(middle, times(both, Outside))));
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
        const F8 first = findArea(pair.edges[0], row);
        if (pair.count == 1)
            return {first, I8{}};
        const F8 second = findArea(pair.edges[1], row);
        return {max(first + second - 1.0f, all(0)), second < first};
    }

    // The area grows evenly with the distance of the edge from the pixel's middle, until the edge leaves over
    // two sides that meet: there it lacks a triangle.
    F8 findArea(int edge, int row) const
    {
        const F8 distance = LaneNumbers * x_[edge] + (static_cast<float>(row) * y_[edge] + first_[edge]),
                 size = min(abs(distance), all(most_[edge])), beyond = max(size - bend_[edge], all(0)),
                 area = size * scale_[edge] - beyond * beyond * cornerScale_[edge];
        return 0.5f + (distance > 0.0f ? area : -area);
    }

    Pair pairs_[2];
    float turn_ = 0;
    alignas(16) float x_[4], y_[4], first_[4]; // the distance in the first pixel's middle
    alignas(16) float most_[4], bend_[4], scale_[4], cornerScale_[4];
};

} // namespace qorin::QORIN_LEVEL
