// A shop's floor plan with ten layers. A shelf and its boxes are blocks, which are inserted many times:
// turned, stretched, mirrored and tilted. Between all that stands what a drawing has besides, and nobody is
// to see.
#include "core/angles.h"
#include "tests/files/foreign_samples.h"

#include <array>

namespace qorin {
namespace {

Str real(int code, float value) { return dxfText({{code, floatToText(value)}}); }
Str point(int code, const Vect3& p) { return real(code, p.x) + real(code + 10, p.y) + real(code + 20, p.z); }
Str entity(const Str& kind, const Str& layer)
{
    return dxfText({{0, kind}, {5, "2F"}, {100, "AcDbEntity"}, {8, layer}, {62, "3"}});
}

// The plane that an entity is drawn in. The rows are what the format makes of its normal.
struct Plane {
    Mat3 axes;
    Str text() const { return point(210, axes.z); }
};
const Plane Ground, Ceiling{{{-1, 0, 0}, {0, 1, 0}, {0, 0, -1}}}, Wall{{{1, 0, 0}, {0, 0, 1}, {0, -1, 0}}},
    Slope{{{0, 1, 0}, {-0.8f, 0, 0.6f}, {0.6f, 0, 0.8f}}};

using Outline = std::vector<Vect3>;

Outline arc(const Vect3& center, float radius, float fromDegrees, float toDegrees, int pieces)
{
    Outline points;
    for (int i = 0; i <= pieces; ++i) {
        const float angle = toRadians(fromDegrees + (toDegrees - fromDegrees) * static_cast<float>(i) /
                                                        static_cast<float>(pieces));
        points.push_back(center + radius * Vect3{std::cos(angle), std::sin(angle), 0});
    }
    return points;
}

// A block, or the drawing itself: as text, and as the faces that it shows in its own coordinates.
struct Sketch {
    Vect3 base{};
    Str text{};
    SampleFaces faces{};

    enum Form { Open, Closed, Solid };

    // An outline that is raised from its plane. Only a solid has a lower and an upper face.
    void raise(const Str& layer, const Outline& outline, float height, Form form, const Plane& plane = Ground)
    {
        const Vect3 up{0, 0, height};
        Outline lower, upper;
        for (const Vect3& corner : outline) {
            lower.insert(lower.begin(), corner * plane.axes);
            upper.push_back((corner + up) * plane.axes);
        }
        for (std::size_t i = form == Open ? 1 : 0; i < outline.size(); ++i) {
            const Vect3 &a = outline[i ? i - 1 : outline.size() - 1], &b = outline[i];
            faces.push_back(
                {layer, {a * plane.axes, b * plane.axes, (b + up) * plane.axes, (a + up) * plane.axes}});
        }
        if (form == Solid) {
            faces.push_back({layer, lower});
            faces.push_back({layer, upper});
        }
    }

    void line(const Str& layer, const Vect3& from, const Vect3& to, float height)
    {
        text += entity("LINE", layer) + real(39, height) + point(10, from) + point(11, to);
        raise(layer, {from, to}, height, Open);
    }

    // Four corners in turn. The format wants the last two the other way round.
    void solid(const Str& layer, const Outline& corners, float height, const Plane& plane = Ground)
    {
        text += entity("SOLID", layer) + point(10, corners[0]) + point(11, corners[1]) +
                point(12, corners.size() == 4 ? corners[3] : corners[2]) + point(13, corners[2]) +
                real(39, height) + plane.text();
        raise(layer, corners, height, Solid, plane);
    }

    void circle(const Str& layer, const Vect3& center, float radius, float height,
                const Plane& plane = Ground)
    {
        text +=
            entity("CIRCLE", layer) + real(39, height) + point(10, center) + real(40, radius) + plane.text();
        Outline corners = arc(center, radius, 0, 360, 37);
        corners.pop_back();
        raise(layer, corners, height, Closed, plane);
    }

    void arcWall(const Str& layer, const Vect3& center, float radius, float from, float to, int pieces)
    {
        text += entity("ARC", layer) + real(39, 1) + point(10, center) + real(40, radius) + real(50, from) +
                real(51, to);
        raise(layer, arc(center, radius, from, to < from ? to + 360 : to, pieces), 1, Open);
    }

    // A wall of some thickness is a body for each of its pieces.
    void thickWall(const Str& layer, const Vect3& from, const Vect3& to, float fromWidth, float toWidth,
                   float height)
    {
        const Vect3 along = normalised(to - from), left = Vect3{-along.y, along.x, 0} * 0.5f;
        raise(layer,
              {from + fromWidth * left, from - fromWidth * left, to - toWidth * left, to + toWidth * left},
              height, Solid);
    }

    void face(const Str& layer, const Outline& corners)
    {
        text += entity("3DFACE", layer);
        for (int i = 0; i < 4; ++i)
            text += point(10 + i, corners[std::min<std::size_t>(i, corners.size() - 1)]);
        faces.push_back({layer, corners});
    }

    void insert(const Str& name, const Sketch& block, const Vect3& position, float turn = 0,
                const Vect3& scales = {1, 1, 1}, const Plane& plane = Ground)
    {
        text += entity("INSERT", "0") + dxfText({{2, name}}) + point(10, position) + real(41, scales.x) +
                real(42, scales.y) + real(43, scales.z) + real(50, turn) + plane.text();
        const Mat3 stretched{{scales.x, 0, 0}, {0, scales.y, 0}, {0, 0, scales.z}};
        const Mat4 placement{stretched * rotationZ(toRadians(turn)) * plane.axes, position * plane.axes};
        for (SampleFace shown : block.faces) {
            for (Vect3& corner : shown.corners)
                corner = (corner - block.base) * placement;
            faces.push_back(shown);
        }
    }

    Str asBlock(const Str& name) const
    {
        return entity("BLOCK", "0") + dxfText({{2, name}, {70, "0"}}) + point(10, base) +
               dxfText({{3, name}, {1, ""}}) + text + entity("ENDBLK", "0");
    }
};

Str vertex(const Str& layer, const Vect3& position, const DXFPairs& more = {})
{
    return entity("VERTEX", layer) + point(10, position) + dxfText(more);
}

// A square outer wall as one outline with a width, and an older one that grows narrower.
void drawWalls(Sketch& plan)
{
    const Outline corners{{0, 0, 0}, {10, 0, 0}, {10, 6, 0}, {0, 6, 0}};
    plan.text +=
        entity("LWPOLYLINE", "WALLS") + dxfText({{90, "4"}, {70, "1"}, {43, "0.2"}, {38, "0"}, {39, "2.5"}});
    for (std::size_t i = 0; i < corners.size(); ++i) {
        plan.text += real(10, corners[i].x) + real(20, corners[i].y);
        plan.thickWall("WALLS", corners[i], corners[(i + 1) % 4], 0.2f, 0.2f, 2.5f);
    }
    plan.text += entity("POLYLINE", "WALLS") +
                 dxfText({{66, "1"}, {10, "0"}, {20, "0"}, {30, "0"}, {39, "1"}, {40, "0.4"}, {41, "0.4"}}) +
                 vertex("WALLS", {5, 0, 0}, {{41, "0.2"}}) + vertex("WALLS", {5, 2, 0}, {{40, "0.2"}}) +
                 vertex("WALLS", {6, 2, 0}) + entity("SEQEND", "WALLS");
    plan.thickWall("WALLS", {5, 0, 0}, {5, 2, 0}, 0.4f, 0.2f, 1);
    plan.thickWall("WALLS", {5, 2, 0}, {6, 2, 0}, 0.2f, 0.4f, 1);
}

// A pyramid: its corners, then its faces. A minus sign hides an edge.
void drawTill(Sketch& plan)
{
    const Outline corners{{8, 1, 0}, {9, 1, 0}, {9, 2, 0}, {8, 2, 0}, {8.5f, 1.5f, 1}};
    plan.text += entity("POLYLINE", "TILL") + dxfText({{66, "1"}, {70, "64"}, {71, "5"}, {72, "5"}});
    for (const Vect3& corner : corners)
        plan.text += vertex("TILL", corner, {{70, "192"}});
    for (const std::array<int, 4>& face :
         {std::array{4, 3, 2, 1}, {-1, 2, -5, 0}, {2, -3, 5, 0}, {3, 4, 5, 0}, {-4, -1, -5, 0}}) {
        DXFPairs indices{{70, "128"}};
        SampleFace seen{"TILL", {}};
        for (std::size_t i = 0; i < 4; ++i) {
            indices.emplace_back(71 + i, intToText(face[i]));
            if (face[i] != 0)
                seen.corners.push_back(corners[static_cast<std::size_t>(std::abs(face[i])) - 1]);
        }
        plan.text += vertex("TILL", {}, indices);
        plan.faces.push_back(seen);
    }
    plan.text += entity("SEQEND", "TILL");
}

// A net of two rows, which closes around four columns.
void drawCurtain(Sketch& plan)
{
    const Outline lower{{1, 5, 0}, {2, 5, 0}, {2, 4, 0}, {1, 4, 0}};
    plan.text += entity("POLYLINE", "CURTAIN") + dxfText({{66, "1"}, {70, "48"}, {71, "2"}, {72, "4"}});
    for (const float height : {0.0f, 2.0f})
        for (const Vect3& corner : lower)
            plan.text += vertex("CURTAIN", corner + Vect3{0, 0, height}, {{70, "64"}});
    plan.text += entity("SEQEND", "CURTAIN");
    for (std::size_t i = 0; i < 4; ++i) {
        const Vect3 &a = lower[i], &b = lower[(i + 1) % 4], up{0, 0, 2};
        plan.faces.push_back({"CURTAIN", {a, a + up, b + up, b}});
    }
}

// What belongs to a drawing and shows nothing: lines without a height, texts, hatches.
Str unseen()
{
    return entity("LINE", "AXES") + point(10, {-50, 0, 0}) + point(11, {50, 0, 0}) + entity("TEXT", "NOTES") +
           point(10, {3, 3, 0}) + dxfText({{40, "0.2"}, {39, "1"}, {1, "SECTION"}}) +
           entity("MTEXT", "NOTES") + dxfText({{3, Str(250, 'x')}, {1, "0"}}) + entity("HATCH", "AREAS") +
           point(10, {}) + dxfText({{91, "1"}, {92, "1"}, {93, "1"}, {72, "1"}, {10, "3"}, {11, "4"}}) +
           entity("CIRCLE", "AXES") + point(10, {}) + real(40, 30) + dxfText({{999, "LINE"}});
}

Str tables()
{
    Str text = dxfSection("HEADER", {{9, "$ACADVER"},
                                     {1, "AC1015"},
                                     {9, "$CLAYER"},
                                     {8, "0"},
                                     {9, "$EXTMAX"},
                                     {10, "1e20"},
                                     {20, "1e20"},
                                     {30, "1e20"}});
    DXFPairs layers{{0, "TABLE"}, {2, "LAYER"}, {70, "3"}};
    for (const char* const name : {"0", "AXES", "WALLS"})
        for (const auto& pair : DXFPairs{{0, "LAYER"}, {2, name}, {70, "0"}, {62, "7"}, {6, "CONTINUOUS"}})
            layers.push_back(pair);
    layers.emplace_back(0, "ENDTAB");
    return text + dxfSection("TABLES", layers);
}

Str section(const Str& name, const Str& content)
{
    return dxfText({{0, "SECTION"}, {2, name}}) + content + dxfText({{0, "ENDSEC"}});
}

Sketch drawBox()
{
    Sketch box{{0.1f, 0.1f, 0}};
    box.solid("GOODS", {{0, 0, 0}, {0.2f, 0, 0}, {0.2f, 0.3f, 0}, {0, 0.3f, 0}}, 0.25f);
    return box;
}

Sketch drawShelf(const Sketch& box)
{
    Sketch shelf{{1, 0, 0}};
    shelf.solid("BOARDS", {{1, 0, 0.5f}, {2, 0, 0.5f}, {2, 0.4f, 0.5f}, {1, 0.4f, 0.5f}}, 0.02f);
    shelf.text += entity("ATTDEF", "NOTES") + point(10, {}) + dxfText({{1, "PRICE"}, {2, "PRICE"}});
    shelf.line("FRAME", {1, 0, 0}, {1, 0.4f, 0}, 2);
    shelf.line("FRAME", {2, 0, 0}, {2, 0.4f, 0}, 2);
    shelf.insert("BOX", box, {1.3f, 0.2f, 0.52f});
    shelf.insert("BOX", box, {1.7f, 0.2f, 0.52f}, 90);
    return shelf;
}

Sketch drawPlan(const Sketch& box, const Sketch& shelf)
{
    Sketch plan;
    drawWalls(plan);
    plan.text += unseen();
    plan.line("PARTITION", {3, 0, 0}, {3, 4, 0.5f}, 2);
    plan.circle("COLUMNS", {7, 3, 0}, 0.25f, 2.5f);
    plan.circle("COLUMNS", {4, 2, 0}, 0.2f, 0.1f, Wall);
    plan.arcWall("COLUMNS", {7, 3, 0}, 1, 0, 90, 10);
    plan.arcWall("COLUMNS", {7, 3, 0}, 1.5f, 350, 10, 3);
    plan.face("FLOOR", {{0, 0, 0}, {10, 0, 0}, {10, 6, 0}, {0, 6, 0}});
    plan.face("FLOOR", {{10, 0, 0}, {12, 3, 0}, {10, 6, 0}});
    plan.face("FLOOR", {{10, 6, 0}, {12, 6, 0}, {12, 3, 0}}); // looks down
    plan.solid("ROOF", {{0, 0, 3}, {4, 0, 3}, {4, 2, 3}, {0, 2, 3}}, 0.1f, Slope);
    plan.solid("ROOF", {{-3, 0, -3}, {-2, 0, -3}, {-2, 1, -3}}, 0.5f, Ceiling);
    drawTill(plan);
    drawCurtain(plan);
    plan.insert("SHELF", shelf, {1, 1, 0});
    plan.text +=
        entity("ATTRIB", "NOTES") + point(10, {}) + dxfText({{1, "12.50"}}) + entity("SEQEND", "NOTES");
    plan.insert("SHELF", shelf, {9, 3, 0}, 90);
    plan.insert("SHELF", shelf, {5, 5, 0}, 180, {2, 1, 1.5f});
    plan.insert("SHELF", shelf, {2, 3, 0}, 30, {-1, 1, 1});
    plan.insert("SHELF", shelf, {-6, 3, -1}, 30, {1, 1, 1}, Ceiling);
    plan.insert("BOX", box, {4, 1, 0}, -45, {1, 1, 1}, Slope);
    plan.insert("ARROW", {}, {5, 3, 0});
    plan.insert("LOST", {}, {5, 3, 0});
    return plan;
}

const SampleAnswers Answers{{"Color GetCount", "10"},
                            {"Color[0] Name", "GOODS"},
                            {"Color[0] RGB", "0.5,1,1"},
                            {"Color[3] Name", "WALLS"},
                            {"Color[3] RGB", "0.666667,0.858333,0.791667"},
                            {"Color[9] Name", "CURTAIN"},
                            {"Color[9] RGB", "1,0.575,0.5"},
                            {"Material GetCount", "10"},
                            {"Material[9] DiffuseColor", "9"},
                            {"Material[9] Specular", "0.25"},
                            {"Material[9] Roughness", "8"},
                            {"Object GetCount", "12"},
                            {"Object SetCurrent 'SHELF'", "1"},
                            {"Instance GetCount", "4"},
                            {"Object SetCurrent 'plan'", "1"},
                            {"Instance GetCount", "13"},
                            {"Instance[9] Position", "5,5,0"},
                            {"Instance[9] Orientation", "180,0,0"},
                            {"Instance[9] Scales", "2,1,1.5"}};

} // namespace

ForeignSample floorPlan()
{
    const Sketch box = drawBox(), shelf = drawShelf(box), arrow{{}, unseen()}, plan = drawPlan(box, shelf);
    Str text = tables() +
               section("BLOCKS", Sketch().asBlock("*Model_Space") + box.asBlock("BOX") +
                                     shelf.asBlock("SHELF") + arrow.asBlock("ARROW")) +
               section("ENTITIES", plan.text) + dxfSection("OBJECTS", {{0, "DICTIONARY"}, {3, "LINE"}}) +
               dxfText({{0, "EOF"}});
    for (std::size_t end = 0; (end = text.find('\n', end)) != text.npos; end += 2)
        text.replace(end, 1, "\r\n");
    return {text, plan.faces, Answers};
}

} // namespace qorin
