#include "scene/mesh/mesh_normals.h"

#include "scene/mesh/point_cells.h"

namespace qorin {

namespace {

// Doubles, since the area of a very small or large face leaves the range of a float.
struct Way {
    double x, y, z;
};

Way wayBetween(const Vect3& from, const Vect3& to)
{
    return {double(to.x) - from.x, double(to.y) - from.y, double(to.z) - from.z};
}

Vect3 directionAcross(const Way& a, const Way& b)
{
    const double x = a.y * b.z - a.z * b.y, y = a.z * b.x - a.x * b.z, z = a.x * b.y - a.y * b.x;
    const double size = std::sqrt(x * x + y * y + z * z);
    if (!(size > 0))
        return {};
    return {static_cast<float>(x / size), static_cast<float>(y / size), static_cast<float>(z / size)};
}

// What a file gave, when it gave a normal for every corner. Model files store a vertex without one among
// others that have one as almost nothing.
bool takeGivenNormals(const QorShape& shape, const ShapeFace& face, CornerNormals& normals)
{
    for (std::size_t corner = 0; corner < face.count; ++corner) {
        const std::optional<Vect3>& given = shape.getVertices()[face.vertices[corner]].normal;
        if (!given || length(*given) < 0.5f)
            return false;
        normals[corner] = normalised(*given);
    }
    return true;
}

// All that its neighbours ask of a face. Some have hundreds of them, and these lie far apart.
struct Neighbour {
    std::array<std::uint32_t, ShapeFace::MostVertices> places;
    Vect3 normal;

    bool hasCornerAt(std::uint32_t place) const
    {
        const auto& [a, b, c, d] = places;
        return (a == place) | (b == place) | (c == place) | (d == place);
    }
};

std::vector<Neighbour> findNeighbours(const QorShape& shape, const std::vector<Vect3>& faceNormals)
{
    const VertexPlaces places = findPlaces(shape.getVertices());
    std::vector<Neighbour> neighbours(faceNormals.size());
    for (std::size_t i = 0; i < neighbours.size(); ++i) {
        Neighbour& neighbour = neighbours[i];
        neighbour.normal = faceNormals[i];
        neighbour.places.fill(static_cast<std::uint32_t>(places.count)); // there is nobody
        const ShapeFace& face = shape.getFaces()[i];
        for (std::size_t corner = 0; corner < face.count; ++corner)
            neighbour.places[corner] = places.ofVertex[face.vertices[corner]];
    }
    return neighbours;
}

CornerNormals smoothedNormals(const ShapeFace& face, const Neighbour& own, const std::vector<Neighbour>& all)
{
    CornerNormals normals;
    normals.fill(own.normal);
    for (const std::uint32_t neighbour : face.neighbours)
        for (std::size_t corner = 0; corner < face.count; ++corner)
            if (all[neighbour].hasCornerAt(own.places[corner]))
                normals[corner] += all[neighbour].normal;
    for (std::size_t corner = 0; corner < face.count; ++corner)
        normals[corner] = normalised(normals[corner]);
    return normals;
}

} // namespace

Vect3 normalAcross(const Vect3& a, const Vect3& b, const Vect3& c, const Vect3& d)
{
    return directionAcross(wayBetween(a, c), wayBetween(b, d));
}

Vect3 faceNormal(const QorShape& shape, const ShapeFace& face)
{
    if (face.count < 3)
        return {};
    const auto position = [&](std::size_t corner) -> const Vect3& {
        return shape.getVertices()[face.vertices[corner]].position;
    };
    // The diagonals, of which a triangle's second one is an edge.
    return normalAcross(position(0), position(1), position(2), position(face.count == 4 ? 3 : 0));
}

std::vector<Vect3> faceNormals(const QorShape& shape)
{
    std::vector<Vect3> normals;
    normals.reserve(shape.getFaces().size());
    for (const ShapeFace& face : shape.getFaces())
        normals.push_back(faceNormal(shape, face));
    return normals;
}

std::vector<CornerNormals> cornerNormals(const QorShape& shape, const std::vector<Vect3>& faceNormals)
{
    if (!shape.hasSmoothing())
        return {};
    const std::vector<Neighbour> neighbours = findNeighbours(shape, faceNormals);
    std::vector<CornerNormals> normals(shape.getFaces().size());
    for (std::size_t i = 0; i < normals.size(); ++i) {
        const ShapeFace& face = shape.getFaces()[i];
        if (face.neighbours.empty())
            normals[i].fill(faceNormals[i]);
        else if (!takeGivenNormals(shape, face, normals[i]))
            normals[i] = smoothedNormals(face, neighbours[i], neighbours);
    }
    return normals;
}

} // namespace qorin
