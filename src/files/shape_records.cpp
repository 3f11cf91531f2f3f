#include "files/node_records.h"
#include "files/number_arrays.h"
#include "scene/qor_shape.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <utility>

namespace qorin {

namespace {

enum : std::uint16_t { ShapeList = 0x8011, ShapeRecord = 0x8008 };

constexpr ItemEntry TwoSided{58, "whether its faces show from behind, too", holds::a<bool>};

// The rows of numbers that a mesh has for all of its vertices.
enum Row { X, Y, Z, U, V, NormalX, NormalY, NormalZ, RowCount };
constexpr ItemEntry Rows[RowCount] = {{0x8021, "the x of each vertex", holds::reals},
                                      {0x8022, "their y", holds::reals},
                                      {0x8023, "their z", holds::reals},
                                      {0x8024, "their horizontal texture coordinates", holds::reals},
                                      {0x8025, "the vertical ones", holds::reals},
                                      {0x8051, "the x of the normal of each vertex", holds::reals},
                                      {0x8052, "their y", holds::reals},
                                      {0x8053, "their z", holds::reals}};

constexpr ItemEntry VertexCount{18, "how many vertices there are", holds::a<std::uint32_t>};
// Older programs pass over it, and see coordinates and normals everywhere.
constexpr ItemEntry VertexParts{
    0x8F01,
    "one for each vertex: 1 when it has texture coordinates, and 2 more when it has a normal; without this "
    "item, all have what there is",
    holds::bytes};
constexpr ItemEntry Vertices{0x801B, "its vertices", holds::record<VertexCount, Rows, VertexParts>};

constexpr ItemEntry Faces{
    0x801C, "the numbers, from 0, of the four vertices of each face; a triangle has the last one twice",
    holds::integers};

constexpr ItemEntry NeighbourCounts{0x8027, "how many neighbours each face has in the next row",
                                    holds::integers};
constexpr ItemEntry NeighbourLists{
    0x8028, "the number of each such face, from 1, and those of its neighbours", holds::integers};
constexpr ItemEntry Neighbours{
    0x8026, "faces that look like one round surface where they meet; each pair is told once",
    holds::record<NeighbourCounts, NeighbourLists>};

// What a vertex may have besides its place.
enum VertexPart : std::uint8_t { TexCoordPart = 1, NormalPart = 2 };
std::uint8_t partsOf(const ShapeVertex& vertex)
{
    return static_cast<std::uint8_t>((vertex.texCoord ? TexCoordPart : 0) | (vertex.normal ? NormalPart : 0));
}

void writeVertices(ModelWriter& writer, const std::vector<ShapeVertex>& vertices)
{
    const auto chunk = writer.open(Vertices);
    writer.value<VertexCount>(static_cast<std::uint32_t>(vertices.size()));
    std::vector<float> row(vertices.size());
    const auto write = [&](Row number, auto valueOf) {
        std::ranges::transform(vertices, row.begin(), valueOf);
        writeFloats(writer, Rows[number], row);
    };
    write(X, [](const ShapeVertex& vertex) { return vertex.position.x; });
    write(Y, [](const ShapeVertex& vertex) { return vertex.position.y; });
    write(Z, [](const ShapeVertex& vertex) { return vertex.position.z; });

    std::vector<std::uint8_t> parts(vertices.size());
    std::ranges::transform(vertices, parts.begin(), partsOf);
    std::uint8_t some = 0, all = TexCoordPart | NormalPart;
    for (const std::uint8_t part : parts) {
        some |= part;
        all &= part;
    }
    if (some & TexCoordPart) {
        write(U, [](const ShapeVertex& vertex) { return vertex.texCoord ? vertex.texCoord->x : NoNumber; });
        write(V, [](const ShapeVertex& vertex) { return vertex.texCoord ? vertex.texCoord->y : NoNumber; });
    }
    if (some & NormalPart) {
        write(NormalX, [](const ShapeVertex& vertex) { return vertex.normal ? vertex.normal->x : 0; });
        write(NormalY, [](const ShapeVertex& vertex) { return vertex.normal ? vertex.normal->y : 0; });
        write(NormalZ, [](const ShapeVertex& vertex) { return vertex.normal ? vertex.normal->z : 0; });
    }
    if (some != all && some != 0)
        writer.data(VertexParts, parts);
}

void readVertices(const ModelReader& reader, const StreamItem& record, std::vector<ShapeVertex>& vertices)
{
    const std::uint32_t count = record.find(VertexCount).as<std::uint32_t>().value_or(0);
    std::optional<std::vector<float>> rows[RowCount];
    for (int row = X; row < RowCount; ++row)
        rows[row] = readFloats(reader, record.find(Rows[row]), count);
    if (!rows[X] || !rows[Y] || !rows[Z]) {
        if (count > 0)
            reader.session.lose(Loss::Damage);
        return;
    }
    reader.spend(count * sizeof(ShapeVertex));
    const bool haveTexCoords = rows[U] && rows[V],
               haveNormals = rows[NormalX] && rows[NormalY] && rows[NormalZ];
    const std::span<const std::uint8_t> parts = record.find(VertexParts).data;
    const auto has = [&](std::size_t vertex, VertexPart part) {
        return parts.size() != count || parts[vertex] & part;
    };
    vertices.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        ShapeVertex& vertex = vertices[i];
        store(vertex.position,
              clampEach(Vect3{(*rows[X])[i], (*rows[Y])[i], (*rows[Z])[i]}, QorShape::Coordinates));
        // Older files have this for a vertex without.
        constexpr float NoTexCoord = 1e20f, ShortestNormal = 0.001f;
        if (const Vect2 uv = haveTexCoords ? Vect2{(*rows[U])[i], (*rows[V])[i]} : Vect2{NoTexCoord, 0};
            uv.x < NoTexCoord && stored_values::isFinite(uv) && has(i, TexCoordPart))
            vertex.texCoord = uv;
        if (const Vect3 normal =
                haveNormals ? Vect3{(*rows[NormalX])[i], (*rows[NormalY])[i], (*rows[NormalZ])[i]} : Vect3();
            length(normal) >= ShortestNormal && stored_values::isFinite(normal) && has(i, NormalPart))
            vertex.normal = normal;
    }
}

// Only faces of three vertices or more are written. They are numbered from 1.
bool isWhole(const ShapeFace& face) { return face.count >= 3; }

void writeFaces(ModelWriter& writer, const std::vector<ShapeFace>& faces)
{
    std::vector<std::int32_t> corners;
    corners.reserve(faces.size() * ShapeFace::MostVertices);
    for (const ShapeFace& face : faces)
        if (isWhole(face))
            for (std::size_t corner = 0; corner < ShapeFace::MostVertices; ++corner)
                corners.push_back(static_cast<std::int32_t>(face.vertices[std::min(corner, face.count - 1)]));
    writeInts(writer, Faces, corners);
}

void readFaces(const ModelReader& reader, const StreamItem& chunk, std::size_t vertexCount,
               std::vector<ShapeFace>& faces)
{
    const std::vector<std::int32_t> corners = readInts(reader, chunk);
    reader.spend(corners.size() / ShapeFace::MostVertices * sizeof(ShapeFace));
    faces.reserve(corners.size() / ShapeFace::MostVertices);
    for (std::size_t i = 0; i + ShapeFace::MostVertices <= corners.size(); i += ShapeFace::MostVertices) {
        ShapeFace& face = faces.emplace_back(); // also one that is damaged: others count it
        const auto vertices = std::span(corners).subspan(i, ShapeFace::MostVertices);
        if (std::ranges::all_of(vertices, [&](std::int32_t vertex) {
                return vertex >= 0 && static_cast<std::size_t>(vertex) < vertexCount;
            }))
            for (const std::int32_t vertex : vertices)
                face.addVertex(static_cast<std::uint32_t>(vertex));
    }
}

// Of each two faces that are smoothed together, the first one names the second.
void writeNeighbours(ModelWriter& writer, const std::vector<ShapeFace>& faces)
{
    std::vector<std::int32_t> numbers(faces.size());
    std::int32_t last = 0;
    for (std::size_t i = 0; i < faces.size(); ++i)
        numbers[i] = isWhole(faces[i]) ? ++last : 0;
    std::vector<std::int32_t> counts, lists;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        if (numbers[i] == 0)
            continue;
        const std::size_t start = lists.size();
        for (const std::uint32_t neighbour : faces[i].neighbours)
            if (numbers[neighbour] > numbers[i])
                lists.push_back(numbers[neighbour]);
        if (lists.size() == start)
            continue;
        counts.push_back(static_cast<std::int32_t>(lists.size() - start));
        lists.insert(lists.begin() + static_cast<std::ptrdiff_t>(start), numbers[i]);
    }
    if (counts.empty())
        return;
    const auto chunk = writer.open(Neighbours);
    writeInts(writer, NeighbourCounts, counts);
    writeInts(writer, NeighbourLists, lists);
}

void readNeighbours(const ModelReader& reader, const StreamItem& chunk, std::vector<ShapeFace>& faces)
{
    const std::vector<std::int32_t> counts = readInts(reader, chunk.find(NeighbourCounts)),
                                    lists = readInts(reader, chunk.find(NeighbourLists));
    const auto isFace = [&](std::int32_t number) {
        return number >= 1 && static_cast<std::size_t>(number) <= faces.size();
    };
    std::size_t next = 0;
    for (const std::int32_t count : counts) {
        if (count < 0 || static_cast<std::size_t>(count) >= lists.size() - next)
            break;
        const std::int32_t face = lists[next++];
        for (std::int32_t i = 0; i < count; ++i) {
            const std::int32_t neighbour = lists[next++];
            if (!isFace(face) || !isFace(neighbour) || face == neighbour)
                continue;
            const auto a = static_cast<std::uint32_t>(face - 1),
                       b = static_cast<std::uint32_t>(neighbour - 1);
            faces[a].neighbours.push_back(b);
            faces[b].neighbours.push_back(a);
        }
    }
}

// Each neighbour counts once, whatever a file says.
void dropRepeatedNeighbours(std::vector<ShapeFace>& faces)
{
    std::vector<std::uint32_t> lastSeenBy(faces.size()); // a face, from 1
    for (std::uint32_t i = 0; i < faces.size(); ++i)
        std::erase_if(faces[i].neighbours, [&](std::uint32_t neighbour) {
            return std::exchange(lastSeenBy[neighbour], i + 1) == i + 1;
        });
}

void writeShape(ModelWriter& writer, const QorShape& shape)
{
    writer.value<TwoSided>(shape.isTwoSided());
    if (writer.form == ModelForm::Snapshot)
        return writer.piece.setContent(shape.getContent());
    writeVertices(writer, shape.getVertices());
    writeFaces(writer, shape.getFaces());
    writeNeighbours(writer, shape.getFaces());
}

void readShape(ModelReader& reader, const StreamItem& record, QorShape& shape)
{
    shape.setTwoSided(record.find(TwoSided).as<bool>().value_or(false));
    if (reader.piece)
        return shape.setContent(reader.piece->getShape());
    readVertices(reader, record.find(Vertices), shape.editVertices());
    std::vector<ShapeFace>& faces = shape.editFaces();
    readFaces(reader, record.find(Faces), shape.getVertices().size(), faces);
    readNeighbours(reader, record.find(Neighbours), faces);
    dropRepeatedNeighbours(faces);
    shape.touch();
}

void writeShapes(ModelWriter& writer)
{
    // The list is there even when it is empty.
    const auto list = writer.open(ShapeList);
    writer.nodes(ShapeRecord, writer.universe.shapes, [&](QorShape& shape) { writeShape(writer, shape); });
}

} // namespace

NodeRecord records::mesh() { return nodeRecord<QorShape, writeShape, readShape, ReadOver::AsItIs>; }

ModelPart parts::meshes()
{
    return makePart({ShapeList, "meshes",
                     holds::records<ShapeRecord, ModelWriter::Name, TwoSided, Vertices, Faces, Neighbours>},
                    writeShapes, readNodes<ShapeRecord, &QorUniverse::shapes, readShape>);
}

} // namespace qorin
