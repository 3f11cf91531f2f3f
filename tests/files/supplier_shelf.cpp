// A supplier's shelf: a frame that holds a door on hinges and two boards, which are one mesh; a sign with two
// materials, and a round pole. The door opens within 30 frames.
#include "core/angles.h"
#include "core/box3.h"
#include "tests/files/foreign_samples.h"

#include <array>
#include <numeric>

namespace qorin {
namespace {

using Corners = std::array<std::uint16_t, 3>;
using FaceNumbers = std::vector<std::uint16_t>;

// A mesh around its own origin.
struct Mesh {
    std::vector<Vect3> points;
    std::vector<Corners> triangles{};
    std::vector<Vect2> texCoords{}; // one for each point, or none

    void addQuad(std::uint16_t a, std::uint16_t b, std::uint16_t c, std::uint16_t d)
    {
        triangles.push_back({a, b, c});
        triangles.push_back({a, c, d});
    }
};

// The first two triangles are below, the next two above; then come the sides, the first of them towards x.
Mesh box(const Vect3& size)
{
    const auto corners = Box3{{}, size}.corners();
    Mesh mesh{{corners.begin(), corners.end()}};
    mesh.addQuad(3, 2, 1, 0);
    mesh.addQuad(4, 5, 6, 7);
    for (const std::uint16_t i : {0, 1, 2, 3}) {
        const auto next = static_cast<std::uint16_t>((i + 1) % 4);
        mesh.addQuad(i, next, next + 4, i + 4);
    }
    return mesh;
}

// Its sides, without an upper and a lower end.
Mesh pole(float radius, float height)
{
    Mesh mesh;
    for (std::uint16_t i = 0; i < 8; ++i) {
        const float angle = static_cast<float>(i) * Pi / 4;
        const Vect3 foot{radius * std::cos(angle), radius * std::sin(angle), 0};
        mesh.points.push_back(foot);
        mesh.points.push_back(foot + Vect3{0, 0, height});
        const auto next = static_cast<std::uint16_t>((i + 1) % 8);
        mesh.addQuad(2 * i, 2 * next, 2 * next + 1, 2 * i + 1);
    }
    return mesh;
}

// How a node stands in its parent. The turn is counter-clockwise about an axis of the scene.
struct Placement {
    Vect3 position;
    int axis = 2;
    float turn = 0;
    Vect3 scales{1, 1, 1};

    Mat4 matrix() const
    {
        const Mat3 stretched{{scales.x, 0, 0}, {0, scales.y, 0}, {0, 0, scales.z}};
        return {stretched * rotationAbout(axis, turn), position};
    }
};

// Where the pivot of a mesh comes to lie at the origin.
Mat4 around(const Vect3& pivot) { return {{}, -pivot}; }

Chunk3DS vectors(std::uint16_t id, std::initializer_list<Vect3> values)
{
    Chunk3DS chunk(id);
    for (const Vect3& value : values)
        chunk.put(value.x, value.y, value.z);
    return chunk;
}
Chunk3DS number(std::uint16_t id, int value) { return Chunk3DS(id).put(static_cast<std::int16_t>(value)); }
Chunk3DS percentage(std::uint16_t id, int value) { return Chunk3DS(id).add(number(0x0030, value)); }
Chunk3DS color(std::uint16_t id, const Vect3& value) { return Chunk3DS(id).add(vectors(0x0010, {value})); }

Chunk3DS group(const Str& material, const FaceNumbers& faces)
{
    Chunk3DS chunk(0x4130);
    chunk.put(material, static_cast<std::uint16_t>(faces.size()));
    for (const std::uint16_t face : faces)
        chunk.put(face);
    return chunk;
}

// The file holds the points where they stand in the scene, and beside them the axes of the mesh.
Chunk3DS meshObject(const Str& name, const Mesh& mesh, const Mat4& place, const Mat3& axes,
                    const std::vector<Chunk3DS>& faceParts)
{
    Chunk3DS points(0x4110), coordinates(0x4140), faces(0x4120);
    points.put(static_cast<std::uint16_t>(mesh.points.size()));
    for (const Vect3& point : mesh.points) {
        const Vect3 world = point * place;
        points.put(world.x, world.y, world.z);
    }
    coordinates.put(static_cast<std::uint16_t>(mesh.texCoords.size()));
    for (const Vect2 at : mesh.texCoords)
        coordinates.put(at.x, at.y);
    faces.put(static_cast<std::uint16_t>(mesh.triangles.size()));
    for (const Corners& corners : mesh.triangles)
        faces.put(corners[0], corners[1], corners[2], std::uint16_t{7});
    for (const Chunk3DS& part : faceParts)
        faces.add(part);
    return Chunk3DS(0x4000).put(name).add(Chunk3DS(0x4100)
                                              .add(points)
                                              .add(coordinates)
                                              .add(vectors(0x4160, {axes.x, axes.y, axes.z, place.origin}))
                                              .add(faces));
}

// A node's name is that of its mesh.
struct Node {
    std::uint16_t number;
    Str name, instance;
    std::uint16_t parent;
    Vect3 pivot;
};
constexpr std::uint16_t NoParent = 0xFFFF;

Chunk3DS track(std::uint16_t id, std::size_t keys)
{
    return Chunk3DS(id).put(std::uint16_t{0}, 0u, 0u, static_cast<std::uint32_t>(keys));
}

// Where the node stands at frame 0, and at frame 30 when it moves.
Chunk3DS nodeChunk(const Node& node, const std::vector<Placement>& placements)
{
    // Some programs count a later turn from the one before. Where the first is none, all agree.
    const bool isTurning = placements.back().turn != placements.front().turn;
    Chunk3DS positions = track(0xB020, placements.size()), turns = track(0xB021, isTurning ? 2 : 1),
             scales = track(0xB022, placements.size());
    std::uint32_t frame = 0;
    for (const Placement& place : placements) {
        positions.put(frame, std::uint16_t{0}, place.position.x, place.position.y, place.position.z);
        scales.put(frame, std::uint16_t{0}, place.scales.x, place.scales.y, place.scales.z);
        if (frame == 0 || isTurning) {
            // A tension and an ease come before the value. This format turns clockwise.
            const Vect3 axis = withComponent({}, place.axis, 1);
            turns.put(frame, std::uint16_t{0x09}, 0.5f, 0.5f, -place.turn, axis.x, axis.y, axis.z);
        }
        frame += 30;
    }
    Chunk3DS chunk(0xB002);
    chunk.add(Chunk3DS(0xB030).put(node.number))
        .add(Chunk3DS(0xB010).put(node.name, std::uint16_t{0x4000}, std::uint16_t{0}, node.parent));
    if (!node.instance.empty())
        chunk.add(Chunk3DS(0xB011).put(node.instance));
    return chunk.add(vectors(0xB013, {node.pivot})).add(positions).add(turns).add(scales);
}

void addMaterials(Chunk3DS& editor)
{
    editor.add(Chunk3DS(0xAFFF)
                   .add(Chunk3DS(0xA000).put("Steel"))
                   .add(Chunk3DS(0xA020).add(
                       Chunk3DS(0x0011).put(std::uint8_t{204}, std::uint8_t{102}, std::uint8_t{51})))
                   .add(color(0xA030, {1, 1, 1}))
                   .add(percentage(0xA040, 0))
                   .add(percentage(0xA041, 40)));
    editor.add(Chunk3DS(0xAFFF)
                   .add(Chunk3DS(0xA000).put("Glass"))
                   .add(color(0xA020, {0.5f, 0.25f, 0}))
                   .add(percentage(0xA050, 60))
                   .add(Chunk3DS(0xA081)));
    const auto file = [](const char* name) { return Chunk3DS(0xA300).put(name); };
    editor.add(Chunk3DS(0xAFFF)
                   .add(Chunk3DS(0xA000).put("Label"))
                   .add(percentage(0xA084, 25))
                   .add(Chunk3DS(0xA200)
                            .add(number(0x0030, 80))
                            .add(file("LABEL.PNG"))
                            .add(Chunk3DS(0xA354).put(2.0f))
                            .add(Chunk3DS(0xA356).put(0.5f)))
                   .add(Chunk3DS(0xA230).add(number(0xA252, 5)).add(file("LABEL.PNG")))
                   .add(Chunk3DS(0xA220).add(number(0x0030, 30)).add(file("SKY.JPG"))));
}

void addLights(Chunk3DS& editor)
{
    editor.add(color(0x1200, {0.25f, 0.5f, 0.75f}))
        .add(Chunk3DS(0x1201))
        .add(color(0x2100, {0.4f, 0.2f, 0.2f}))
        .add(Chunk3DS(0x4000).put("Bulb").add(vectors(0x4600, {{0, 0, 200}})
                                                  .add(vectors(0x0010, {{0.5f, 0.5f, 0}}))
                                                  .add(Chunk3DS(0x4625))
                                                  .add(Chunk3DS(0x4659).put(10.0f))
                                                  .add(Chunk3DS(0x465A).put(300.0f))
                                                  .add(Chunk3DS(0x465B).put(3.0f))))
        .add(Chunk3DS(0x4000).put("Spot").add(
            vectors(0x4600, {{0, 0, 200}})
                .add(vectors(0x4610, {{0, 100, 200}}).put(30.0f, 45.0f).add(Chunk3DS(0x4630)))));
}

void show(SampleFaces& scene, const Mesh& mesh, const Mat4& place, const Str& material,
          const FaceNumbers& faces)
{
    for (const std::uint16_t number : faces) {
        SampleFace face{material, {}};
        for (const std::uint16_t corner : mesh.triangles[number]) {
            face.corners.push_back(mesh.points[corner] * place);
            if (!mesh.texCoords.empty())
                face.texCoords.push_back(mesh.texCoords[corner]);
        }
        scene.push_back(face);
    }
}
void show(SampleFaces& scene, const Mesh& mesh, const Mat4& place, const Str& material)
{
    FaceNumbers all(mesh.triangles.size());
    std::iota(all.begin(), all.end(), std::uint16_t{0});
    show(scene, mesh, place, material, all);
}

struct Shelf {
    Mesh frame = box({40, 100, 180}), door = box({2, 100, 180}), board = box({38, 98, 2}),
         sign = box({1, 60, 30}), column = pole(5, 200);

    // Where some faces have a material, those without one are not there: here the side towards the wall.
    const FaceNumbers front{4, 5}, edges{0, 1, 2, 3, 6, 7, 10, 11};

    // The door turns on its hinge, and the frame around its middle.
    const Vect3 hinge{0, 100, 0}, middle{20, 50, 0};
    const Placement framePlace{{10, 20, 0}, 2, Pi / 2}, closed{{22, 50, 0}}, opened{{22, 50, 0}, 2, Pi / 2},
        boardsPlace{{-19, -49, 20}, 2, 0, {1, 1, 1.5f}}, lower{{}}, upper{{0, 0, 60}},
        signPlace{{0, 0, 190}, 2, -Pi / 6}, lying{{80, 0, 5}, 0, Pi / 2}, raised{{80, 0, 50}, 0, Pi / 2};
    const Mat4 inFrame = framePlace.matrix(), inBoards = boardsPlace.matrix() * inFrame;

    Shelf()
    {
        std::swap(frame.triangles[3][0], frame.triangles[3][1]); // looks inwards
        for (const Vect3& point : sign.points)
            sign.texCoords.push_back({point.y / 60, point.z / 30});
    }

    Mat4 doorIn(const Placement& place) const { return around(hinge) * place.matrix() * inFrame; }

    SampleFaces scene(const Placement& doorPlace, const Placement& columnPlace) const
    {
        SampleFaces faces;
        show(faces, frame, around(middle) * inFrame, "Steel");
        show(faces, door, doorIn(doorPlace), "Glass");
        show(faces, board, lower.matrix() * inBoards, "");
        show(faces, board, upper.matrix() * inBoards, "");
        show(faces, sign, signPlace.matrix(), "Label", front);
        show(faces, sign, signPlace.matrix(), "Steel", edges);
        show(faces, column, columnPlace.matrix(), "Steel");
        return faces;
    }

    void addMeshes(Chunk3DS& editor) const
    {
        const auto add = [&](const Str& name, const Mesh& mesh, const Mat4& place,
                             const std::vector<Chunk3DS>& faceParts) {
            editor.add(meshObject(name, mesh, place, place.linear, faceParts));
        };
        add("Frame", frame, around(middle) * inFrame, {group("Steel", {0, 1})});
        add("Door", door, doorIn(closed), {group("Glass", {0})});
        add("Board", board, inBoards, {});
        Chunk3DS roundButForOneSide(0x4150);
        for (std::size_t i = 0; i < column.triangles.size(); ++i)
            roundButForOneSide.put(i < 2 ? 0u : 6u);
        add("Pole", column, lying.matrix(), {group("Steel", {0}), roundButForOneSide});

        // The sign was mirrored when it was drawn: the nodes know nothing of that.
        Mat3 mirrored = signPlace.matrix().linear;
        mirrored.x = -mirrored.x;
        editor.add(meshObject("Sign", sign, signPlace.matrix(), mirrored,
                              {group("Label", front), group("Steel", edges)}));
    }

    Chunk3DS keyframer() const
    {
        return Chunk3DS(0xB000)
            .add(Chunk3DS(0xB00A).put(std::uint16_t{5}, "SHELF.3DS", 100u))
            .add(Chunk3DS(0xB008).put(0u, 30u))
            .add(Chunk3DS(0xB009).put(0u))
            .add(nodeChunk({0, "Frame", "", NoParent, middle}, {framePlace}))
            .add(nodeChunk({1, "Door", "", 0, hinge}, {closed, opened}))
            .add(nodeChunk({2, "$$$DUMMY", "Boards", 0, {}}, {boardsPlace}))
            .add(nodeChunk({3, "Board", "", 2, {}}, {lower}))
            .add(nodeChunk({4, "Board", "", 2, {}}, {upper}))
            .add(nodeChunk({5, "Sign", "", NoParent, {}}, {signPlace}))
            .add(nodeChunk({6, "Pole", "Column", NoParent, {}}, {lying, raised}));
    }
};

const SampleAnswers Answers{{"Material GetCount", "5"},
                            {"Material['Steel'] Specular", "0.4"},
                            {"Material['Steel'] SpecularColor", "null"},
                            {"Material['Steel'] Roughness", "32.7651"},
                            {"Material['Steel'] TwoSided", "0"},
                            {"Material['Glass'] Transparency", "0.6"},
                            {"Material['Glass'] Diffuse", "0.5"},
                            {"Material['Glass'] TwoSided", "1"},
                            {"Material['Label'] Emissive", "0.25"},
                            {"Material['Label'] TextureProjection", "UV"},
                            {"Material['Label'] TextureAmount", "0.8"},
                            {"Material['Label'] TextureScales", "2,0.5"},
                            {"Material['Label'] Bumpiness", "0.5"},
                            {"Material['Label'] Reflection", "0.3"},
                            {"Picture GetCount", "2"},
                            {"Object GetCount", "14"},
                            {"Object SetCurrent 'Boards'", "1"},
                            {"Instance GetCount", "2"},
                            {"Object SetCurrent 'shelf'", "1"},
                            {"Instance GetCount", "5"},
                            {"Animation LastFrame", "30"},
                            {"LightSource['Bulb'] Intensity", "1.5"},
                            {"LightSource['Bulb'] NoAttenuationRange", "10"},
                            {"LightSource['Bulb'] Range", "300"},
                            {"LightSource['Bulb'] Attenuation0", "0"},
                            {"LightSource['Bulb'] Attenuation1", "1"},
                            {"LightSource['Spot'] Directional", "1"},
                            {"LightSource['Spot'] Aperture", "45"},
                            {"LightSource['Spot'] CastShadows", "1"},
                            {"LightSource['Spot'] Color", "null"},
                            {"RealisticLighting AmbientIntensity", "0.4"},
                            {"Background Style", "PlainColor"},
                            {"WorkLight[0] Intensity", "0.8"},
                            {"WorkLight[0] SunDirection", "180,100,50"}};

} // namespace

ForeignSample supplierShelf()
{
    const Shelf shelf;
    Chunk3DS editor(0x3D3D);
    editor.add(Chunk3DS(0x3D3E).put(3u)).add(Chunk3DS(0x0100).put(1.0f));
    addMaterials(editor);
    shelf.addMeshes(editor);
    addLights(editor);
    return {Chunk3DS(0x4D4D).add(Chunk3DS(0x0002).put(3u)).add(editor).add(shelf.keyframer()),
            shelf.scene(shelf.closed, shelf.lying), Answers, shelf.scene(shelf.opened, shelf.raised)};
}

} // namespace qorin
