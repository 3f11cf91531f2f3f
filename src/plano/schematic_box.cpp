#include "plano/schematic_box.h"

#include "core/angles.h"
#include "plano/plano_materials.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/mesh/smoothing.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <map>
#include <tuple>

namespace qorin {

namespace {

// A box with bevelled edges has the faces of a smaller box on each side: four points for each, and between
// them the bevels. The front has its bevels with it, so that the picture runs over them.
constexpr FaceRow FrontFaces[] = {{0, 1, 2, 3},    {2, 7, 9, 9},   {3, 8, 19, 19},
                                  {0, 16, 20, 20}, {1, 21, 4, 4},  {3, 2, 9, 8},
                                  {0, 3, 19, 16},  {1, 0, 20, 21}, {2, 1, 4, 7}};
constexpr FaceRow BackFaces[] = {
    {4, 5, 6, 7},     {8, 9, 10, 11},  {12, 15, 14, 13}, {16, 19, 18, 17}, {20, 23, 22, 21}, {6, 14, 10, 10},
    {11, 15, 18, 18}, {5, 22, 13, 13}, {12, 23, 17, 17}, {5, 4, 21, 22},   {7, 6, 10, 9},    {11, 10, 14, 15},
    {12, 13, 22, 23}, {6, 5, 13, 14},  {8, 11, 18, 19},  {16, 17, 23, 20}, {18, 15, 12, 17}};

struct BevelledBox {
    std::vector<Vect3> points, normals;
    std::vector<Vect2> texCoords;
};

BevelledBox makeBevelledBox(const Vect3& size)
{
    constexpr float LeastBevel = 1.5f;
    const float widest = std::max({size.x, size.y, size.z}), thinnest = std::min({size.x, size.y, size.z});
    const float bevel = std::min(thinnest / 3, std::max(LeastBevel, 0.01f * widest));
    // On which side of the middle the corners of a face are that looks along an axis.
    constexpr Vect3 Corners[3][4] = {{{1, -1, -1}, {1, 1, -1}, {1, 1, 1}, {1, -1, 1}},
                                     {{1, 1, -1}, {-1, 1, -1}, {-1, 1, 1}, {1, 1, 1}},
                                     {{1, -1, 1}, {1, 1, 1}, {-1, 1, 1}, {-1, -1, 1}}};
    BevelledBox box;
    for (const float side : {1.0f, -1.0f}) {
        for (int axis = 0; axis < 3; ++axis) {
            for (const Vect3& corner : Corners[axis]) {
                const Vect3 inset = corner * (size * 0.5f - Vect3{bevel, bevel, bevel});
                const Vect3 point = withComponent(inset, axis, side * size[axis] * 0.5f);
                box.points.push_back(point);
                box.normals.push_back(withComponent({}, axis, side));
                box.texCoords.push_back({point.y / size.y + 0.5f, point.z / size.z + 0.5f});
            }
        }
    }
    return box;
}

// Hundreds of labels are of one size, and so are many products. Their meshes take the memory only once, also
// in what undo keeps of them.
void smooth(QorShape& mesh, const Vect3& boxSize, bool isFront)
{
    constexpr std::size_t Most = 1000;
    static auto& known = *new std::map<std::tuple<float, float, float, bool>, QorShape::Content>;
    const std::tuple key{boxSize.x, boxSize.y, boxSize.z, isFront};
    if (const auto same = known.find(key); same != known.end())
        return mesh.setContent(same->second);
    autoSmooth(mesh, Pi);
    if (known.size() >= Most)
        known.clear();
    known[key] = mesh.getContent();
}

} // namespace

SchematicBox labelFor(float width, const Str& text, const Str& fontName, float fontSize)
{
    return {.size = {0.01f, std::max(1.0f, width - 10), 1.5f * fontSize},
            .text = text,
            .fontName = fontName,
            .fontSize = fontSize,
            .centerText = true};
}

QorObject& makeSchematicBox(QorUniverse& universe, const SchematicBox& box)
{
    QorObject& object = universe.objects.add(universe.objects.makeUniqueName("prod"));
    const BevelledBox mesh = makeBevelledBox(box.size);
    const auto addPart = [&](std::string_view name, std::span<const FaceRow> faces) -> QorMaterial& {
        QorObject& part =
            buildMeshObject(universe, Str(name) + "box", {mesh.points, faces, mesh.normals, mesh.texCoords});
        smooth(*part.getShape(), box.size, name == "front");
        QorMaterial& material = makeBoxMaterial(universe, name, box.color);
        object.createSO(&part)->setMaterial(&material);
        return material;
    };
    addPart("back", BackFaces);
    QorMaterial& front = addPart("front", FrontFaces);
    QorPicture& picture = universe.pictures.add({});
    picture.setText(PictureText{.words = box.text,
                                .fontName = box.fontName,
                                .width = box.size.y,
                                .height = box.size.z,
                                .fontSize = box.fontSize,
                                .paper = Color24::fromFloats(box.color),
                                .isInkCentered = box.centerText});
    front.setPicture(QorMaterial::Texture, &picture);
    front.setTiling(QorMaterial::Texture, false);
    front.setProjected(QorMaterial::Texture, false);
    return object;
}

QorPicture* findText(const QorObject& box)
{
    for (const SO& part : box.getSOs()) {
        const QorMaterial* const material = part.getMaterial();
        QorPicture* const picture =
            material ? material->getSlot(QorMaterial::Texture).picture.get() : nullptr;
        if (picture && picture->getText())
            return picture;
    }
    return nullptr;
}

void removeSchematicBox(SO& instance)
{
    QorObject* const box = instance.getObject();
    std::vector<UniNode*> looks;
    if (box) {
        for (const SO& part : box->getSOs()) {
            if (QorMaterial* const material = part.getMaterial()) {
                looks.push_back(material); // before what it uses
                looks.push_back(material->getColor(QorMaterial::Diffuse));
                looks.push_back(material->getSlot(QorMaterial::Texture).picture);
            }
        }
    }
    instance.releaseHookAssociations();
    if (box)
        deleteObject(*box); // be it among the labels, which are a model inside
    for (UniNode* const look : looks)
        if (look)
            look->remove();
}

} // namespace qorin
