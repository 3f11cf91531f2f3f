#include "files/dxf_shapes.h"

#include "core/angles.h"
#include "core/box3.h"
#include "files/dxf_records.h"
#include "files/load_session.h"
#include "scene/mesh/point_cells.h"

#include <algorithm>

namespace qorin {

namespace {

std::vector<Vect3> outlineOf(const DXFCorners& corners)
{
    return {corners.begin(), corners[2] == corners[3] ? corners.end() - 1 : corners.end()};
}

std::vector<Vect3> positionsOf(const std::vector<DXFVertex>& vertices)
{
    std::vector<Vect3> positions;
    for (const DXFVertex& vertex : vertices)
        positions.push_back(vertex.position);
    return positions;
}

class MeshMaker {
public:
    MeshMaker(QorShape& shape, const DXFShapeOptions& options, LoadSession& session)
        : shape_(shape),
          options_(options),
          session_(session)
    {
    }

    void addFaces(const std::vector<DXFFace>& faces);
    void add(const DXFSolid& solid);
    void add(const DXFLine& line);
    void add(const DXFCircle& circle);
    void add(const DXFArc& arc);
    void add(const DXFPolyline& polyline);

private:
    using Vertices = std::vector<std::uint32_t>;

    std::uint32_t addVertex(const Vect3& point);
    Vertices addVertices(const std::vector<Vect3>& points);

    // The first takes points from the plane of an entity into the world. There, the second moves them out of
    // the plane by its thickness.
    static std::vector<Vect3> placed(std::vector<Vect3> points, const DXFExtrudedEntity& entity);
    static std::vector<Vect3> raised(std::vector<Vect3> points, const DXFExtrudedEntity& entity);

    enum Ends { Open, Closed };
    void addWalls(const Vertices& bottom, const Vertices& top, Ends ends);
    void addWalls(const std::vector<Vect3>& points, const DXFExtrudedEntity& entity, Ends ends);

    enum Side { Up, Down };
    void addPolygon(const Vertices& corners, Side side = Up);
    void addPlate(const std::vector<Vect3>& corners, const DXFExtrudedEntity& entity);
    void addBars(const std::vector<Vect3>& points, const Mat3& axes, Ends ends);

    void addArc(const DXFCircle& circle, float start, float sweep, int pieces, Ends ends);
    void addBands(const DXFPolyline& line, std::size_t segments);
    void addLine(const DXFPolyline& line);
    void addGrid(const DXFPolyline& mesh);
    void addPolyfaces(const DXFPolyline& mesh);

    QorShape& shape_;
    const DXFShapeOptions& options_;
    LoadSession& session_;
};

std::uint32_t MeshMaker::addVertex(const Vect3& point)
{
    // There are about as many faces as vertices.
    session_.spend(sizeof(ShapeVertex) + sizeof(ShapeFace));
    return shape_.addVertex(clampEach(point - options_.basePoint, QorShape::Coordinates));
}

MeshMaker::Vertices MeshMaker::addVertices(const std::vector<Vect3>& points)
{
    Vertices vertices;
    for (const Vect3& point : points)
        vertices.push_back(addVertex(point));
    return vertices;
}

std::vector<Vect3> MeshMaker::placed(std::vector<Vect3> points, const DXFExtrudedEntity& entity)
{
    for (Vect3& point : points)
        point = point * entity.axes;
    return points;
}

std::vector<Vect3> MeshMaker::raised(std::vector<Vect3> points, const DXFExtrudedEntity& entity)
{
    for (Vect3& point : points)
        point += entity.thickness * entity.axes.z;
    return points;
}

void MeshMaker::addWalls(const Vertices& bottom, const Vertices& top, Ends ends)
{
    for (std::size_t i = 0; i < bottom.size(); ++i) {
        const std::size_t next = i + 1 < bottom.size() ? i + 1 : 0;
        if (next || ends == Closed)
            shape_.addQuad({bottom[i], bottom[next], top[next], top[i]});
    }
}

void MeshMaker::addWalls(const std::vector<Vect3>& points, const DXFExtrudedEntity& entity, Ends ends)
{
    if (entity.thickness == 0) {
        addBars(points, entity.axes, ends);
        return;
    }
    const Vertices bottom = addVertices(points);
    addWalls(bottom, addVertices(raised(points, entity)), ends);
}

void MeshMaker::addPolygon(const Vertices& corners, Side side)
{
    if (corners.size() == 4)
        shape_.addQuad({corners[0], corners[1], corners[2], corners[3]}, side == Down);
    else if (side == Down)
        shape_.addFace(Vertices(corners.rbegin(), corners.rend()));
    else
        shape_.addFace(corners);
}

void MeshMaker::addPlate(const std::vector<Vect3>& corners, const DXFExtrudedEntity& entity)
{
    const Vertices bottom = addVertices(corners);
    addPolygon(bottom, Down);
    if (entity.thickness == 0)
        return;
    const Vertices top = addVertices(raised(corners, entity));
    addPolygon(top);
    addWalls(bottom, top, Closed);
}

void MeshMaker::addBars(const std::vector<Vect3>& points, const Mat3& axes, Ends ends)
{
    const auto [width, thickness] = options_.pen.value_or(DXFPen());
    for (std::size_t i = 0; i < points.size(); ++i) {
        const std::size_t next = i + 1 < points.size() ? i + 1 : 0;
        if (next == 0 && ends == Open)
            return;
        const Vect3 &a = points[i], &b = points[next], way = normalised(b - a);
        // Where a line leaves the plane at a right angle, the plane does not say where it is wide.
        const bool isUpright = std::abs(dot(way, axes.z)) > 0.999f;
        const DXFExtrudedEntity bar{thickness, isUpright ? Mat3{axes.y, axes.z, axes.x} : axes};
        const Vect3 side = width / 2 * normalised(cross(bar.axes.z, way));
        addPlate({a + side, a - side, b - side, b + side}, bar);
    }
}

// Programs write a mesh face by face, and each corner as often as faces meet there.
void MeshMaker::addFaces(const std::vector<DXFFace>& faces)
{
    Box3 box;
    for (const DXFFace& face : faces)
        for (const Vect3& corner : face.corners)
            box.extend(corner);
    PointCells places(1e-4 * box.largestExtent());
    Vertices vertexAt; // by place
    const auto sharedVertex = [&](const Vect3& corner) {
        const std::uint32_t place = places.placeOf(corner);
        if (place == vertexAt.size())
            vertexAt.push_back(addVertex(corner));
        return vertexAt[place];
    };
    for (const DXFFace& face : faces) {
        Vertices corners;
        for (const Vect3& corner : face.corners)
            if (const auto vertex = sharedVertex(corner);
                std::find(corners.begin(), corners.end(), vertex) == corners.end())
                corners.push_back(vertex);
        // What is smaller than the tolerance would vanish, and keeps its own corners.
        addPolygon(corners.size() < 3 ? addVertices(outlineOf(face.corners)) : corners);
    }
}

void MeshMaker::add(const DXFSolid& solid) { addPlate(placed(outlineOf(solid.corners), solid), solid); }

void MeshMaker::add(const DXFLine& line) { addWalls({line.start, line.end}, line, Open); }

void MeshMaker::addArc(const DXFCircle& circle, float start, float sweep, int pieces, Ends ends)
{
    std::vector<Vect3> points;
    for (int i = 0; i < (ends == Open ? pieces + 1 : pieces); ++i) {
        const float angle = start + static_cast<float>(i) * (sweep / static_cast<float>(pieces));
        points.push_back(circle.center + circle.radius * Vect3{std::cos(angle), std::sin(angle)});
    }
    addWalls(placed(std::move(points), circle), circle, ends);
}

void MeshMaker::add(const DXFCircle& circle)
{
    addArc(circle, 0, TwoPi, static_cast<int>(std::ceil(TwoPi / options_.arcsAngle)), Closed);
}

void MeshMaker::add(const DXFArc& arc)
{
    const float way = arc.endAngle - arc.startAngle;
    const float sweep = way < 0 ? wrapAngle(way) : std::min(way, TwoPi);
    const int pieces = static_cast<int>(std::ceil(sweep / options_.arcsAngle));
    addArc(arc, arc.startAngle, sweep, std::max(pieces, 3), Open);
}

void MeshMaker::add(const DXFPolyline& polyline)
{
    if (polyline.is(DXFPolyline::PolyfaceMesh))
        addPolyfaces(polyline);
    else if (polyline.is(DXFPolyline::PolygonMesh))
        addGrid(polyline);
    else if (!polyline.vertices.empty())
        addLine(polyline);
}

void MeshMaker::addLine(const DXFPolyline& line)
{
    const std::vector<DXFVertex>& vertices = line.vertices;
    const Ends ends = line.is(DXFPolyline::Closed) ? Closed : Open;
    const bool hasWidth = line.startWidth != 0 || line.endWidth != 0 ||
                          std::any_of(vertices.begin(), vertices.end(), [](const DXFVertex& vertex) {
                              return vertex.startWidth >= 0 || vertex.endWidth >= 0;
                          });
    if (hasWidth)
        addBands(line, ends == Closed ? vertices.size() : vertices.size() - 1);
    else if (line.thickness != 0 || options_.pen)
        addWalls(placed(positionsOf(vertices), line), line, ends);
}

void MeshMaker::addBands(const DXFPolyline& line, std::size_t segments)
{
    const auto& pen = options_.pen;
    const auto widthOf = [&](float own, float common) {
        const float width = own >= 0 ? own : common;
        return pen ? std::max(width, pen->width) : width;
    };
    const DXFExtrudedEntity band{line.thickness == 0 && pen ? pen->thickness : line.thickness, line.axes};
    for (std::size_t i = 0; i < segments; ++i) {
        const DXFVertex& from = line.vertices[i];
        const Vect3 &a = from.position, &b = line.vertices[(i + 1) % line.vertices.size()].position;
        const float startWidth = widthOf(from.startWidth, line.startWidth),
                    endWidth = widthOf(from.endWidth, line.endWidth);
        const Vect3 side = normalised(Vect3{a.y - b.y, b.x - a.x});
        const Vect3 atStart = startWidth / 2 * side, atEnd = endWidth / 2 * side;
        addPlate(placed({a + atStart, a - atStart, b - atEnd, b + atEnd}, band), band);
    }
}

void MeshMaker::addGrid(const DXFPolyline& mesh)
{
    const std::uint64_t m = mesh.countM, n = mesh.countN;
    if (mesh.vertices.empty() || m * n != mesh.vertices.size())
        return;
    const Vertices vertices = addVertices(positionsOf(mesh.vertices));
    const std::uint64_t rows = mesh.is(DXFPolyline::Closed) ? m : m - 1;
    const std::uint64_t columns = mesh.is(DXFPolyline::ClosedInN) ? n : n - 1;
    for (std::uint64_t i = 0; i < rows; ++i) {
        const auto row = vertices.begin() + i * n, nextRow = vertices.begin() + (i + 1) % m * n;
        for (std::uint64_t j = 0; j < columns; ++j)
            shape_.addQuad({row[j], nextRow[j], nextRow[(j + 1) % n], row[(j + 1) % n]});
    }
}

void MeshMaker::addPolyfaces(const DXFPolyline& mesh)
{
    const Vertices vertices = addVertices(positionsOf(mesh.vertices));
    for (const auto& numbers : mesh.faces) {
        Vertices corners;
        for (const std::uint32_t number : numbers)
            if (number >= 1 && number <= vertices.size())
                corners.push_back(vertices[number - 1]);
        if (corners.size() >= 3)
            addPolygon(corners);
    }
}

} // namespace

void addShapeFaces(QorShape& shape, const DXFLayerEntities& entities, const DXFShapeOptions& options,
                   LoadSession& session)
{
    if (options.pen) { // a large plan is mostly lines, and each becomes a box
        shape.editVertices().reserve(8 * entities.lines.size());
        shape.editFaces().reserve(6 * entities.lines.size());
    }
    MeshMaker maker(shape, options, session);
    maker.addFaces(entities.faces);
    const auto addAll = [&](const auto& list) {
        for (const auto& entity : list)
            maker.add(entity);
    };
    addAll(entities.solids);
    addAll(entities.lines);
    addAll(entities.circles);
    addAll(entities.arcs);
    addAll(entities.polylines);
}

} // namespace qorin
