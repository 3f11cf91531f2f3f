#include "scene/mesh/replace_faces.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace qorin {

void replaceFaces(QorShape& shape, std::vector<ShapeFace> faces, const std::vector<std::uint32_t>& positions)
{
    // Two faces may have become one, which is then neither its own neighbour nor twice that of another.
    std::vector<std::uint32_t> lastMetBy(faces.size(), NoFace);
    for (std::uint32_t i = 0; i < faces.size(); ++i) {
        lastMetBy[i] = i;
        std::vector<std::uint32_t>& neighbours = faces[i].neighbours;
        const auto isNone = [&](std::uint32_t& neighbour) {
            neighbour = positions[neighbour];
            return neighbour == NoFace || std::exchange(lastMetBy[neighbour], i) == i;
        };
        neighbours.erase(std::remove_if(neighbours.begin(), neighbours.end(), isNone), neighbours.end());
    }
    shape.editFaces() = std::move(faces);
}

void dropFaces(QorShape& shape, const std::vector<std::uint32_t>& standIns)
{
    std::vector<ShapeFace> kept;
    std::vector<std::uint32_t> positions(standIns.size(), NoFace);
    for (std::uint32_t i = 0; i < standIns.size(); ++i) {
        if (standIns[i] != i)
            continue;
        positions[i] = static_cast<std::uint32_t>(kept.size());
        kept.push_back(std::move(shape.editFaces()[i]));
    }
    for (std::uint32_t i = 0; i < standIns.size(); ++i)
        if (standIns[i] != NoFace)
            positions[i] = positions[standIns[i]];
    replaceFaces(shape, std::move(kept), positions);
}

std::vector<std::uint32_t> eachForItself(const QorShape& shape)
{
    std::vector<std::uint32_t> standIns(shape.getFaces().size());
    std::iota(standIns.begin(), standIns.end(), 0);
    return standIns;
}

} // namespace qorin
