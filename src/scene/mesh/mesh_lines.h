// The edges of a mesh as the wireframe draws them: each once, however many faces meet there.
//
// Where faces run along an edge in the same direction, or have vertices of their own there, several lines lie
// on each other. They are one here, which counts for as many.
#pragma once

#include "core/vect_math.h"

#include <cstdint>
#include <vector>

namespace qorin {

class QorShape;

struct MeshLines {
    struct Line {
        std::uint32_t start, end;
        float weight;
    };

    explicit MeshLines(const QorShape& shape);

    std::vector<Vect3> points;
    std::vector<Line> lines;
};

} // namespace qorin
