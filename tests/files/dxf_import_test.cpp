#include "files/dxf_import.h"
#include "files/import_options.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "tests/print_vectors.h"
#include "tests/trace_recorder.h"

#include <gtest/gtest.h>

#include <sstream>

namespace qorin {
namespace {

// A drawing in one line: "0 LINE 39 2.5 11 100" is a line of a thickness of 2.5 to x = 100.
Str linesOf(const Str& text)
{
    std::istringstream words(text);
    Str lines;
    for (Str word; words >> word;)
        lines += word + '\n';
    return lines;
}
Str withEntities(const Str& entities, const Str& blocks = "0 SECTION 2 BLOCKS")
{
    return linesOf(blocks + " 0 ENDSEC 0 SECTION 2 ENTITIES " + entities + " 0 ENDSEC 0 EOF");
}

std::unique_ptr<QorUniverse> read(const Str& drawing, const DXFImportOptions& options = {})
{
    return readDXF(drawing, "Plan", {}, options);
}

DXFImportOptions asDrawn()
{
    DXFImportOptions options;
    options.setUnifyNormals(false);
    options.setAutoSmoothing(false);
    return options;
}

// Each object with its mesh and, in brackets, what it shows in which material: 'Shop(Door:Wood) Door=Leaf'.
Str describe(const QorUniverse* universe)
{
    if (!universe)
        return "nothing";
    Str text;
    for (const QorObject& object : universe->objects) {
        text += (text.empty() ? "" : " ") + object.getName();
        if (object.getShape())
            text += '=' + object.getShape()->getName();
        Str instances;
        for (const SO& instance : object.getSOs()) {
            instances += (instances.empty() ? "" : " ") + instance.getObject()->getName();
            if (instance.getMaterial())
                instances += ':' + instance.getMaterial()->getName();
        }
        if (!instances.empty())
            text += '(' + instances + ')';
    }
    return text;
}

// Twisted quadrilaterals have less of it than they should.
double areaOf(const QorShape& shape)
{
    double area = 0;
    for (const ShapeFace& face : shape.getFaces()) {
        const auto corner = [&](std::size_t i) {
            return shape.getVertices()[face.vertices[i < face.count ? i : 0]].position;
        };
        area += length(cross(corner(2) - corner(0), corner(3) - corner(1))) / 2;
    }
    return area;
}

bool areNear(const Vect3& a, const Vect3& b) { return vectorsNear(a, b, 0.01f); }

struct EntityCase {
    const char* entity;
    std::size_t vertices, triangles, quads;
    double area;
    Vect3 low, high;
};

TEST(DXFImport, MakesFacesOfEntities)
{
    const EntityCase cases[] = {
        // Two with a common edge, a triangle, and one that is smaller than what counts as one place.
        {"0 3DFACE 11 1 12 1 22 1 23 1 0 3DFACE 10 1.00001 11 2 12 2 22 1 13 1 23 1",
         6,
         0,
         2,
         2,
         {},
         {2, 1, 0}},
        {"0 3DFACE 11 4 12 4 22 3 13 4 23 3", 3, 1, 0, 6, {}, {4, 3, 0}},
        {"0 3DFACE 11 9999 12 9999 22 1 23 1 0 3DFACE 11 0.5 12 0.5 32 0.5 33 0.5",
         8,
         0,
         2,
         9999.25,
         {},
         {9999, 1, 0.5}},

        {"0 SOLID 39 2 11 3 22 1 13 3 23 1", 8, 0, 6, 22, {}, {3, 1, 2}},
        {"0 TRACE 39 -1 11 3 22 4 23 4", 6, 2, 3, 24, {0, 0, -1}, {3, 4, 0}},

        // In planes that look down, to the back, and a little aside; but lines lie in the world.
        {"0 SOLID 39 2 11 3 22 1 13 3 23 1 230 -1", 8, 0, 6, 22, {-3, 0, -2}, {0, 1, 0}},
        {"0 SOLID 39 2 11 3 22 1 13 3 23 1 220 1 230 0", 8, 0, 6, 22, {-3, 0, 0}, {0, 2, 1}},
        {"0 SOLID 39 0.01 11 3 22 1 13 3 23 1 210 0.03", 8, 0, 6, 6.08, {-1, 0, 0}, {0, 3, 0.04}},
        {"0 LINE 39 2 11 3 21 4", 4, 0, 1, 10, {}, {3, 4, 2}},
        {"0 LINE 39 2 21 4 210 1 230 0", 4, 0, 1, 8, {}, {2, 4, 0}},

        {"0 CIRCLE 39 2 10 5 40 1", 74, 0, 37, 12.5513, {4, -1, 0}, {6, 1, 2}},
        {"0 LWPOLYLINE 70 1 39 2 38 5 10 0 20 0 10 3 20 0 10 3 20 3 10 0 20 3",
         8,
         0,
         4,
         24,
         {0, 0, 5},
         {3, 3, 7}},
        {"0 LWPOLYLINE 39 0.5 43 1 10 0 20 0 10 4 20 0", 8, 0, 6, 13, {0, -0.5, 0}, {4, 0.5, 0.5}},

        // A band that ends wider than it begins, and one of the common width.
        {"0 POLYLINE 40 1 41 1 0 VERTEX 40 2 41 4 0 VERTEX 10 3 0 VERTEX 10 3 20 3 0 SEQEND",
         8,
         0,
         2,
         12,
         {0, -2, 0},
         {3.5, 3, 0}},
        // A tube, and a tetrahedron with hidden edges.
        {"0 POLYLINE 70 48 71 2 72 3 0 VERTEX 0 VERTEX 10 3 0 VERTEX 20 4 0 VERTEX 30 1 0 VERTEX 10 3 30 1 0 "
         "VERTEX 20 4 30 1 0 SEQEND",
         6,
         0,
         3,
         12,
         {},
         {3, 4, 1}},
        {"0 POLYLINE 70 64 0 VERTEX 70 192 0 VERTEX 10 3 70 192 0 VERTEX 20 4 70 192 0 VERTEX 70 128 71 1 72 "
         "-2 73 3 74 0 0 VERTEX 70 128 71 1 72 9 0 SEQEND",
         3,
         1,
         0,
         6,
         {},
         {3, 4, 0}},

        // Of a flat plan all lines are at least a thousandth of its size wide and thick.
        {"0 LINE 11 1000", 8, 0, 6, 4002, {0, -0.5f, 0}, {1000, 0.5f, 1}},
        {"0 LINE 31 1000", 8, 0, 6, 4002, {0, -0.5f, 0}, {1, 0.5f, 1000}},
        {"0 LINE 11 1000 230 -1", 8, 0, 6, 4002, {0, -0.5f, -1}, {1000, 0.5f, 0}},
        {"0 CIRCLE 40 500", 296, 0, 222, 12614, {-498.698f, -500.048f, 0}, {500.498f, 500.048f, 0.999f}},
        {"0 LWPOLYLINE 70 1 10 0 20 0 10 100 20 0 10 100 20 100 10 0 20 100",
         32,
         0,
         24,
         160.08,
         {-0.05f, -0.05f, 0},
         {100.05f, 100.05f, 0.1f}},
        {"0 LWPOLYLINE 43 20 10 0 10 1000", 8, 0, 6, 42040, {0, -10, 0}, {1000, 10, 1}},
        {"0 POLYLINE 0 VERTEX 40 0 41 0 0 VERTEX 10 1000 0 SEQEND",
         8,
         0,
         6,
         4002,
         {0, -0.5f, 0},
         {1000, 0.5f, 1}},
        {"0 SOLID 11 3 22 1 13 3 23 1", 4, 0, 1, 3, {}, {3, 1, 0}},
    };
    for (const EntityCase& each : cases) {
        SCOPED_TRACE(each.entity);
        const auto universe = read(withEntities(each.entity), asDrawn());
        ASSERT_EQ(describe(universe.get()), "Plan=MAIN");
        const QorShape& shape = *universe->shapes.getFirst();
        EXPECT_EQ(shape.getVertices().size(), each.vertices);
        EXPECT_EQ(shape.countFaces(3), each.triangles);
        EXPECT_EQ(shape.countFaces(4), each.quads);
        EXPECT_NEAR(areaOf(shape), each.area, 1e-3 * each.area);
        EXPECT_PRED2(areNear, shape.getBox().min, each.low);
        EXPECT_PRED2(areNear, shape.getBox().max, each.high);
    }
}

TEST(DXFImport, CutsArcsIntoPieces)
{
    const auto countPieces = [](const Str& from, const Str& to) {
        const auto universe = read(withEntities("0 ARC 39 1 40 1 50 " + from + " 51 " + to), asDrawn());
        return universe->shapes.getFirst()->getFaces().size();
    };
    EXPECT_EQ(countPieces("0", "90"), 10u);
    EXPECT_EQ(countPieces("0", "180"), 19u);
    EXPECT_EQ(countPieces("0", "270"), 27u);
    EXPECT_EQ(countPieces("0", "360"), 37u);
    EXPECT_EQ(countPieces("0", "1e12"), 37u);
    EXPECT_EQ(countPieces("350", "10"), 3u);
}

// A door has two layers, a post one.
TEST(DXFImport, MakesObjectsOfBlocks)
{
    const Str face = "0 3DFACE 11 1 12 1 22 1 8 ", post = " 0 BLOCK 2 Post " + face + "Steel 0 ENDBLK",
              door = " 0 BLOCK 2 Door " + face + "Leaf " + face + "Frame " + face + "Leaf 0 ENDBLK";
    const auto insert = [](const Str& block) { return " 0 INSERT 2 " + block; };
    const auto blockOf = [&](const Str& name, const Str& inserted) {
        return " 0 BLOCK 2 " + name + insert(inserted) + " 0 ENDBLK";
    };
    const struct {
        Str blocks, entities;
        const char* scene;
    } cases[] = {
        {"", face + "Floor", "Plan=Floor"},
        {"", face + "Floor " + face + "Wall", "Plan(Floor:Floor Wall:Wall) Floor=Floor Wall=Wall"},
        {door, insert("Door") + insert("Door"),
         "Door(Door_Leaf:Leaf Door_Frame:Frame) Plan(Door Door) Door_Leaf=Door_Leaf Door_Frame=Door_Frame"},
        {post, face + "Floor" + insert("Post"), "Post=Post_Steel Plan(Floor:Floor Post:Steel) Floor=Floor"},
        {post, face + "Floor", "Plan=Floor Post=Post_Steel"}, // the scene begins with the first one

        // Nothing comes of what is flat, has no faces, is not there or is outside of everything.
        {post + " 0 BLOCK 2 Empty 0 LINE 11 1 0 ENDBLK " + face + "Lost",
         insert("Empty") + insert("Missing") + insert("Post"), "Post=Post_Steel Plan(Post:Steel)"},
        {post, insert("Post") + " 0 POLYLINE 8 Flat 0 VERTEX 0 VERTEX 10 1 0 SEQEND",
         "Post=Post_Steel Plan(Post:Steel)"},

        // Blocks that hold themselves, straight or through another one.
        {post + blockOf("A", "B") + " 0 BLOCK 2 B" + insert("A") + insert("B") + insert("Post") + " 0 ENDBLK",
         insert("A") + insert("Plan"), "Post=Post_Steel A(B) B(Post:Steel) Plan(A)"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(describe(read(withEntities(each.entities, "0 SECTION 2 BLOCKS" + each.blocks)).get()),
                  each.scene);
}

TEST(DXFImport, PlacesInsertedBlocks)
{
    // From -1 to 2, 0 to 1 and 0 to 2 about its base point. The shelf has its own a little farther back.
    const Str blocks = "0 SECTION 2 BLOCKS "
                       "0 BLOCK 2 Box 10 1 0 SOLID 39 2 11 3 22 1 13 3 23 1 0 ENDBLK "
                       "0 BLOCK 2 Shelf 20 1 0 INSERT 2 Box 0 ENDBLK";
    const struct {
        const char* insert;
        Vect3 low, high;
    } cases[] = {
        {"2 Box 10 10 20 5", {9, 5, 0}, {12, 6, 2}},
        {"2 Box 10 10 20 5 41 2 42 2 43 2 50 90", {8, 3, 0}, {10, 9, 4}},
        {"2 Box 10 10 20 5 230 -1", {-12, 5, -2}, {-9, 6, 0}},
        {"2 Box 10 10 20 5 50 90 220 1 230 0", {-10, 0, 4}, {-9, 2, 7}},
        {"2 Shelf 10 10 20 5", {9, 4, 0}, {12, 5, 2}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.insert);
        const auto universe = read(withEntities(Str("0 INSERT ") + each.insert, blocks));
        const Box3& box = universe->objects.findName("Plan")->getBox();
        EXPECT_PRED2(areNear, box.min, each.low);
        EXPECT_PRED2(areNear, box.max, each.high);
    }
}

// In whatever units the blocks are, as their lines belong to one plan.
TEST(DXFImport, DrawsAllLinesOfAPlanAlike)
{
    const Str blocks = "0 SECTION 2 BLOCKS 0 BLOCK 2 Unit 0 LINE 11 1 0 ENDBLK "
                       "0 BLOCK 2 Tens 0 INSERT 2 Unit 41 10 42 10 0 ENDBLK";
    const struct {
        const char* insert;
        float height;
    } cases[] = {{"2 Unit 41 1000 42 1000 43 1000", 1},
                 {"2 Unit 41 1000 42 1000", 1},
                 {"2 Unit 41 1000 42 1000 43 0", 0},
                 {"2 Tens 41 100 42 -100", 1}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.insert);
        const auto universe = read(withEntities(Str("0 INSERT ") + each.insert, blocks));
        const Box3& box = universe->objects.findName("Plan")->getBox();
        EXPECT_PRED2(areNear, box.min, (Vect3{0, -0.5f, 0}));
        EXPECT_PRED2(areNear, box.max, (Vect3{1000, 0.5f, each.height}));
    }
}

TEST(DXFImport, PaintsEachLayerInItsColor)
{
    Str faces;
    for (int layer = 1; layer <= 11; ++layer)
        faces += " 0 3DFACE 11 1 12 1 22 1 8 L" + std::to_string(layer);
    const auto universe = read(withEntities(faces + " 0 LINE 8 Flat"));
    std::vector<Vect3> colors;
    for (const QorMaterial& material : universe->materials) {
        colors.push_back(material.getColor(QorMaterial::Diffuse)->getRGB());
        EXPECT_EQ(material.getColor(QorMaterial::Diffuse)->getName(), material.getName());
        EXPECT_EQ(material.values().specular, 0.25f);
        EXPECT_EQ(material.values().roughness, toRadians(8));
    }
    ASSERT_EQ(colors.size(), 11u);
    EXPECT_EQ(colors[0], (Vect3{0.5f, 1, 1}));
    EXPECT_TRUE(vectorsNear(colors[9], {1, 0.575f, 0.5f}, 1e-6f));
    EXPECT_EQ(colors[10], colors[0]);
}

TEST(DXFImport, FollowsItsOptions)
{
    // Two triangles of a square, which look to different sides, and a circle.
    const Str drawing = withEntities("0 3DFACE 11 2 12 2 22 2 13 2 23 2 0 3DFACE 21 2 12 2 22 2 13 2 23 2 "
                                     "0 CIRCLE 39 1 40 1 8 Round");
    const auto countFaces = [&](const DXFImportOptions& options) {
        const auto universe = read(drawing, options);
        std::vector<std::size_t> counts;
        for (const QorShape& shape : universe->shapes)
            counts.push_back(shape.getFaces().size());
        return counts;
    };
    DXFImportOptions options;
    EXPECT_EQ(countFaces(options), (std::vector<std::size_t>{1, 37}));
    options.setUnifyNormals(false);
    EXPECT_EQ(countFaces(options), (std::vector<std::size_t>{2, 37}));
    options.setArcsAngle(Pi / 2);
    EXPECT_EQ(countFaces(options), (std::vector<std::size_t>{2, 4}));

    options.setCenterScene(true);
    options.setTwoSidedFaces(false);
    const auto universe = read(drawing, options);
    EXPECT_PRED2(areNear, universe->objects.getFirst()->getBox().center(), Vect3{});
    EXPECT_FALSE(universe->shapes.getFirst()->isTwoSided());
    EXPECT_TRUE(read(drawing)->shapes.getFirst()->isTwoSided());
}

TEST(DXFImport, ReadsLinesAsProgramsWriteThem)
{
    const Str face = "  0\n3DFACE\n 11\n 1.0\n 12\n1E0\n1 3\n+1.\n 23\n1\n 8\n",
              drawing = "0\nSECTION\n2\nENTITIES\n" + face;
    const auto layerOf = [&](const Str& text) {
        const auto universe = read(text, asDrawn());
        return universe ? universe->materials.getFirst()->getName() : "";
    };
    const Str end = "\n0\nEOF";
    EXPECT_EQ(layerOf(drawing + "W\xE4nde" + end), "W\xC3\xA4nde");
    EXPECT_EQ(layerOf(drawing + "W\xC3\xA4nde" + end), "W\xC3\xA4nde");
    EXPECT_EQ(layerOf(drawing + Str(200, 'x') + end), Str(127, 'x'));
    EXPECT_EQ(layerOf(drawing + Str(126, 'x') + "\xC3\xA4nde" + end), Str(126, 'x'));
    EXPECT_EQ(layerOf(drawing + end), "MAIN");

    for (const Str lineEnd : {"\r\n", "\r"}) {
        Str other;
        for (const char c : drawing + "Wall" + end)
            other += c == '\n' ? lineEnd : Str(1, c);
        EXPECT_EQ(layerOf(other), "Wall");
    }
    // Who knows how the name went on?
    EXPECT_EQ(layerOf(drawing + "Wall\n"), "Wall");
    EXPECT_EQ(layerOf(drawing + "Wall"), "");
}

// The wall stays.
TEST(DXFImport, LeavesOutWhatHasNoSoundNumbers)
{
    for (const char* const broken :
         {"3DFACE 11 nan", "3DFACE 11 1e999", "LINE 39 -1.#IND", "CIRCLE 39 1 40 inf",
          "ARC 39 1 40 1 50 -nan(ind)", "LWPOLYLINE 39 1 10 0 10 1e14 10 1", "INSERT 2 Post 41 nan",
          "POLYLINE 70 64 0 VERTEX 0 VERTEX 10 nan 0 VERTEX 20 1 0 VERTEX 0 VERTEX 70 128 71 1 72 2 73 3"})
        EXPECT_EQ(
            describe(read(withEntities(Str("0 ") + broken + " 0 LINE 8 Wall 39 1 11 1",
                                       "0 SECTION 2 BLOCKS 0 BLOCK 2 Post 0 LINE 8 Wall 39 1 11 1 0 ENDBLK"))
                         .get()),
            "Plan=Wall Post=Post_Wall")
            << broken;
}

TEST(DXFImport, RefusesWhatShowsNothing)
{
    const TraceRecorder trace;
    EXPECT_TRUE(read(withEntities("0 LINE 11 1")));
    EXPECT_EQ(trace.messages.size(), 0u);
    for (const char* const entities :
         {"", "0 TEXT 1 Kitchen", "0 LINE 10 1 11 1", "0 INSERT 2 Missing", "0 POLYLINE 0 VERTEX 0 SEQEND"})
        EXPECT_FALSE(read(withEntities(entities))) << entities;
    EXPECT_EQ(trace.messages.size(), 5u);
}

TEST(DXFImport, RefusesOnlyWhatIsNoDrawing)
{
    EXPECT_FALSE(read(""));
    EXPECT_FALSE(read("\x89PNG\r\n\x1A\n"));

    // Each block shows the one before it ten times. Frames see to it that nobody waits for all of them.
    Str blocks = "0 SECTION 2 BLOCKS 0 BLOCK 2 B0 0 LINE 39 1 11 1 0 ENDBLK";
    for (int i = 1; i <= 18; ++i) {
        blocks += " 0 BLOCK 2 B" + std::to_string(i);
        for (int k = 0; k < 10; ++k)
            blocks += " 0 INSERT 2 B" + std::to_string(i - 1);
        blocks += " 0 ENDBLK";
    }
    EXPECT_TRUE(read(withEntities("0 INSERT 2 B18", blocks)));
}

} // namespace
} // namespace qorin
