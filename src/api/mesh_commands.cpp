// The classes "Mesh", "Face" and "Vertex". Faces and vertices are those of the current mesh.
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "objects/qor_shape.h"

namespace qorin {

namespace {

QorShape* currentMesh(Call& call) { return call.universe().shapes.getCurrent(); }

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
struct CornerType {
    using Value = std::uint32_t;

    std::string_view name = "Vertex";

    std::optional<std::uint32_t> parse(Call& call) const
    {
        const std::optional<int> index = as::integer.parse(call);
        if (!index)
            return std::nullopt;
        if (*index >= 0 && static_cast<std::size_t>(*index) < currentMesh(call)->getVertices().size())
            return static_cast<std::uint32_t>(*index);
        call.reportInvalidIndex(intToText(*index));
        return std::nullopt;
    }

    Str format(std::optional<std::uint32_t> vertex) const { return vertex ? intToText(*vertex) : "null"; }
};

auto corner(std::string_view word, std::size_t number, CornerType type = {})
{
    const auto get = [=](const ShapeFace& face) {
        return number < face.count ? std::optional(face.vertices[number]) : std::nullopt;
    };
    return property(word, type, get, [=](Call& call, ShapeFace& face, std::uint32_t vertex) {
        if (get(face) == vertex)
            return;
        face.setVertex(number, vertex);
        currentMesh(call)->touch();
    });
}

// "D null" makes a triangle of a quadrangle, and answers nothing. Smaller faces stay as they are.
auto lastCorner()
{
    const auto last = corner("D", 3, {"Vertex or null"});
    return TableEntry{last.entry, [run = last.run](Call& call, ShapeFace* face) {
                          if (!face || restOfStatement(call) != "null")
                              return run(call, face);
                          if (store(face->count, std::min<std::size_t>(face->count, 3)))
                              currentMesh(call)->touch();
                      }};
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
    static const ClassCommands<QorShape> commands = {
        "Mesh[element]",
        selectNode(&QorUniverse::shapes),
        {
            property("Name", as::text, &QorShape::getName, &QorShape::setName),
            property("TwoSided", as::boolean, &QorShape::isTwoSided, &QorShape::setTwoSided),
            elementFunction("GetVersion", "", [](Call&, QorShape& mesh) { return formatChangeId(mesh); }),
            function("New",
                     [](Call& call) {
                         UniList<QorShape>& meshes = call.universe().shapes;
                         return formatElement(&meshes.add({}), meshes);
                     }),
        },
        nodeListFunctions(&QorUniverse::shapes),
    };
    return commands;
}

const CommandClass& faceCommands()
{
    static const auto commands =
        ClassCommands<ShapeFace>(
            "Face[index]", selectFace,
            {
                corner("A", 0),
                corner("B", 1),
                corner("C", 2),
                lastCorner(),
                function("GetCount",
                         [](Call& call) { return formatCount(currentMesh(call)->getFaces().size()); }),
                function("New", addFace),
            })
            .onlyWhen(currentMesh);
    return commands;
}

const CommandClass& vertexCommands()
{
    static const auto commands =
        ClassCommands<ShapeVertex>(
            "Vertex[index]", selectVertex,
            {
                property("Position", as::vector3, &ShapeVertex::position, setPosition),
                property("TexCoord", as::vector2, getTexCoord, setTexCoord),
                function("GetCount",
                         [](Call& call) { return formatCount(currentMesh(call)->getVertices().size()); }),
                function("New", addVertex),
            })
            .onlyWhen(currentMesh);
    return commands;
}

} // namespace qorin
