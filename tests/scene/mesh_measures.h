// What a mesh is like as a whole.
#pragma once

#include "scene/qor_shape.h"

namespace qorin {

// Of a closed mesh whose faces all look outwards; negative when they look inwards.
inline float volumeOf(const QorShape& shape)
{
    const auto position = [&](std::uint32_t vertex) { return shape.getVertices()[vertex].position; };
    float volume = 0;
    for (const ShapeFace& face : shape.getFaces())
        for (std::size_t i = 1; i + 1 < face.count; ++i)
            volume += dot(position(face.vertices[0]),
                          cross(position(face.vertices[i]), position(face.vertices[i + 1]))) /
                      6;
    return volume;
}

inline std::size_t countLinks(const QorShape& shape)
{
    std::size_t count = 0;
    for (const ShapeFace& face : shape.getFaces())
        count += face.neighbours.size();
    return count / 2;
}

} // namespace qorin
