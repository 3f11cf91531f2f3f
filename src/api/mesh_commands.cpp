// The classes "Mesh", "Face" and "Vertex". Faces and vertices are those of the current mesh.
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "scene/qor_shape.h"

namespace qorin {

namespace {

QorShape* currentMesh(Call& call) { return call.universe().shapes.getCurrent(); }

bool hasCurrentMesh(Call& call) { return currentMesh(call) != nullptr; }

// Vertices and faces have no names, and none of them is current.
template <class T>
T* selectByPosition(Call& call, std::vector<T>& elements)
{
    const auto position = static_cast<std::size_t>(std::max(call.position, 0));
    return position > 0 && position <= elements.size() ? &elements[position - 1] : nullptr;
}

ShapeVertex* selectVertex(Call& call) { return selectByPosition(call, currentMesh(call)->editVertices()); }
ShapeFace* selectFace(Call& call) { return selectByPosition(call, currentMesh(call)->editFaces()); }

void setPosition(Call& call, ShapeVertex& vertex, const Vect3& position)
{
    if (store(vertex.position, clampEach(position, QorShape::Coordinates)))
        currentMesh(call)->touch();
}

// Hosts know a vertex without texture coordinates by numbers this large.
constexpr float HighestTexCoord = 1e20f;
constexpr Vect2 NoTexCoord{2e20f, 2e20f};

Vect2 getTexCoord(const ShapeVertex& vertex) { return vertex.texCoord.value_or(NoTexCoord); }

void setTexCoord(Call& call, ShapeVertex& vertex, Vect2 texCoord)
{
    const bool exists = texCoord.x <= HighestTexCoord;
    if (store(vertex.texCoord, exists ? std::optional(texCoord) : std::nullopt))
        currentMesh(call)->touch();
}

// A corner is a vertex of the current mesh, told by its index. A face may lack it.
using Corner = std::optional<std::uint32_t>;

std::optional<Corner> parseCorner(Call& call)
{
    const std::optional<int> index = as::integer.parse(call);
    if (!index)
        return std::nullopt;
    if (*index >= 0 && static_cast<std::size_t>(*index) < currentMesh(call)->getVertices().size())
        return static_cast<std::uint32_t>(*index);
    call.reportInvalidIndex(intToText(*index));
    return std::nullopt;
}

std::optional<Corner> parseLastCorner(Call& call)
{
    return restOfStatement(call) == "null" ? std::optional(Corner()) : parseCorner(call);
}

Str formatCorner(const Corner& vertex) { return vertex ? intToText(*vertex) : "null"; }

const ValueType<Corner> cornerType = {"Vertex", parseCorner, formatCorner};
const ValueType<Corner> lastCornerType = {"Vertex or null", parseLastCorner, formatCorner};

auto corner(const char* word, std::size_t number, const char* sentence,
            const ValueType<Corner>& type = cornerType)
{
    const auto get = [=](const ShapeFace& face) {
        return number < face.count ? Corner(face.vertices[number]) : Corner();
    };
    const auto set = [=](Call& call, ShapeFace& face, Corner vertex) {
        if (!vertex)
            call.result.clear(); // hosts expect no answer to that
        if (get(face) == vertex)
            return;
        if (vertex)
            face.setVertex(number, *vertex);
        else
            face.count = number;
        currentMesh(call)->touch();
    };
    return property(word, type, get, set, sentence);
}

Str addVertex(Call& call)
{
    const std::uint32_t vertex = currentMesh(call)->addVertex({});
    currentMesh(call)->touch();
    return intToText(vertex);
}

Str addFace(Call& call)
{
    const std::uint32_t face = currentMesh(call)->addFace({});
    currentMesh(call)->touch();
    return intToText(face);
}

} // namespace

const CommandClass& meshCommands()
{
    static const CommandClass commands =
        ClassCommands<QorShape>(
            "Mesh[element]", selectElement,
            {
                nameProperty(),
                property("TwoSided", as::boolean, &QorShape::isTwoSided, &QorShape::setTwoSided,
                         "Shows the faces from behind, too. A closed mesh has no need of it."),
                versionFunction(),
                function(
                    "New",
                    [](Call& call) {
                        UniList<QorShape>& meshes = call.universe().shapes;
                        return formatElement(&meshes.add({}), meshes);
                    },
                    "Adds an empty mesh. It gets vertices and faces once it is the current one."),
            })
            .withList(elementsOf(nodesIn(&QorUniverse::shapes)));
    return commands;
}

const CommandClass& faceCommands()
{
    static const CommandClass commands =
        ClassCommands<ShapeFace>(
            "Face[index]", selectFace,
            {
                corner("A", 0, "The first corner, told by the index of its vertex."),
                corner("B", 1, "The second. A face is seen from where its corners run counter-clockwise."),
                corner("C", 2, "The third. Before A and B are set, it stands for them, too."),
                corner("D", 3, "The fourth, where there is one; null makes a triangle again.",
                       lastCornerType),
                function("GetCount",
                         [](Call& call) { return formatCount(currentMesh(call)->getFaces().size()); }),
                function("New", addFace, "Adds a face to the current mesh. It has no corners yet."),
            })
            .onlyWhen(hasCurrentMesh);
    return commands;
}

const CommandClass& vertexCommands()
{
    static const CommandClass commands =
        ClassCommands<ShapeVertex>(
            "Vertex[index]", selectVertex,
            {
                property("Position", as::vector3, &ShapeVertex::position, setPosition,
                         "Where the vertex is in the objects that show the mesh."),
                property("TexCoord", as::vector2, getTexCoord, setTexCoord,
                         "Where it lies on pictures with the projection UV, from 0,0 to 1,1. Without a place "
                         "it has 2e+20."),
                function("GetCount",
                         [](Call& call) { return formatCount(currentMesh(call)->getVertices().size()); }),
                function("New", addVertex, "Adds a vertex to the current mesh, at 0,0,0."),
            })
            .onlyWhen(hasCurrentMesh);
    return commands;
}

} // namespace qorin
