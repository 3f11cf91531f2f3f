#include "files/dxf_import.h"

#include "core/encoding.h"
#include "core/trace.h"
#include "files/dxf_blocks.h"
#include "files/dxf_reader.h"
#include "files/dxf_shapes.h"
#include "files/import_options.h"
#include "files/load_session.h"
#include "scene/mesh/face_orientation.h"
#include "scene/mesh/mesh_normals.h"
#include "scene/mesh/smoothing.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"

#include <algorithm>
#include <unordered_map>

namespace qorin {

namespace {

// From light blue over green to light red, and again from there.
Vect3 colorOfLayer(std::size_t layer)
{
    const float t = static_cast<float>(layer % 10) * 0.11111111f;
    const Vect3 rainbow{t, 1 - 0.85f * t, std::max(1 - 1.25f * t, 0.0f)};
    return (rainbow + Vect3{1, 1, 1}) * 0.5f;
}

// Of what an instance takes, and a mesh with the object that shows it.
constexpr std::size_t InstanceSize = 1000, MeshSize = 2000;

class SceneMaker {
public:
    SceneMaker(QorUniverse& universe, const DXFImportOptions& options, LoadSession& session,
               std::optional<DXFPen> pen)
        : universe_(universe),
          options_(options),
          session_(session),
          pen_(pen)
    {
    }

    void make(DXFDrawing& drawing);

private:
    void addMaterial(std::string_view layer);
    void addObjects(const std::vector<DXFBlock>& blocks);
    void addMeshes(const DXFBlock& block, QorObject& object);
    QorShape* addMesh(const DXFBlock& block, const DXFLayerEntities& entities, const Str& name);
    std::optional<DXFPen> penFor(const DXFBlock& block) const;
    void finishMeshes();
    void addInstance(const DXFInsert& insert, const DXFBlock& holder);

    QorUniverse& universe_;
    const DXFImportOptions& options_;
    LoadSession& session_;
    const std::optional<DXFPen> pen_;

    std::vector<QorMaterial*> materials_; // of the layers
    std::unordered_map<const DXFBlock*, QorObject*> objects_;
};

void SceneMaker::make(DXFDrawing& drawing)
{
    // From the innermost block on, since it takes long to find out whether what holds much may be shown in an
    // object that others show already.
    const std::vector<DXFBlock*> fromInnermost = linkBlocks(drawing);
    for (const std::string_view layer : drawing.layers)
        addMaterial(layer);
    addObjects(drawing.blocks);
    for (const DXFBlock& block : drawing.blocks)
        if (!block.isEmpty())
            addMeshes(block, *objects_.at(&block));
    finishMeshes();
    for (const DXFBlock* const block : fromInnermost)
        for (const DXFInsert& insert : block->inserts)
            addInstance(insert, *block);
    for (const DXFBlock& block : drawing.blocks)
        if (block.isDrawing && !block.isEmpty() && options_.getCenterScene()) {
            QorObject& object = *objects_.at(&block);
            object.move(object.movementToOrigin());
        }
}

void SceneMaker::addMaterial(std::string_view layer)
{
    const Str name = textFromOutside(layer);
    QorColor& color = universe_.colors.add(name);
    color.setRGB(colorOfLayer(materials_.size()));
    QorMaterial& material = universe_.materials.add(name);
    material.setSpecular(0.25f);
    material.setRoughness(toRadians(8));
    material.setColor(QorMaterial::Diffuse, &color);
    materials_.push_back(&material);
}

// A scene opens with the first object that no other one shows. That is to be the drawing, and not some part
// that it does not use.
void SceneMaker::addObjects(const std::vector<DXFBlock>& blocks)
{
    for (const bool isShown : {true, false})
        for (const DXFBlock& block : blocks)
            if (!block.isEmpty() && (block.isDrawing || block.isInserted) == isShown)
                objects_[&block] = &universe_.objects.add(textFromOutside(block.name));
}

void SceneMaker::addMeshes(const DXFBlock& block, QorObject& object)
{
    const Str prefix = block.isDrawing ? Str() : textFromOutside(block.name) + '_';
    for (const DXFLayerEntities& entities : block.layers) {
        QorMaterial* const material = materials_[entities.layer];
        const Str name = prefix + material->getName();
        QorShape* const shape = addMesh(block, entities, name);
        if (!shape)
            continue;
        if (block.hasSingleLayer()) {
            object.setShape(shape);
            continue;
        }
        QorObject& part = universe_.objects.add(name);
        part.setShape(shape);
        object.createSO(&part)->setMaterial(material);
    }
}

// A block may be drawn in other units than the plan that shows it. The lines of both look alike.
std::optional<DXFPen> SceneMaker::penFor(const DXFBlock& block) const
{
    if (!pen_)
        return std::nullopt;
    // Many drawings have a height of 0 for what is flat anyway.
    const auto inBlock = [](float length, float scale) { return scale > 1e-6f ? length / scale : length; };
    return DXFPen{inBlock(pen_->width, block.scale), inBlock(pen_->thickness, block.heightScale)};
}

// Null when there is nothing to see.
QorShape* SceneMaker::addMesh(const DXFBlock& block, const DXFLayerEntities& entities, const Str& name)
{
    session_.spend(MeshSize + InstanceSize);
    QorShape& shape = universe_.shapes.add(name);
    addShapeFaces(shape, entities, {block.basePoint, options_.getArcsAngle(), penFor(block)}, session_);
    if (shape.getFaces().empty()) {
        universe_.shapes.removeNode(shape);
        return nullptr;
    }
    shape.setTwoSided(options_.getTwoSidedFaces());
    shape.touch();
    return &shape;
}

// Before the blocks are inserted: a change of a mesh goes to all that hold it, at any depth.
void SceneMaker::finishMeshes()
{
    if (options_.getUnifyNormals())
        unifyUniverseNormals(universe_);
    if (options_.getAutoSmoothing())
        smoothUniverseShapes(universe_, options_.getSmoothingAngle(), options_.getMergeTriangles());
}

void SceneMaker::addInstance(const DXFInsert& insert, const DXFBlock& holder)
{
    session_.spend(InstanceSize);
    const Vect3 turn{insert.rotation};
    // As the file says it where it can be: a matrix knows no angles beyond half a turn.
    const Vect3 orientation =
        insert.axes == Mat3{} ? turn : frameMatrixToEuler(eulerToFrameMatrix(turn) * insert.axes);
    SO* const instance =
        objects_.at(&holder)->createSOAt(insert.position * insert.axes - holder.basePoint, orientation,
                                         insert.scales, 1, objects_.at(insert.block));
    if (insert.block->hasSingleLayer())
        instance->setMaterial(materials_[insert.block->layers.front().layer]);
}

bool hasVisibleFaces(const QorObject& object)
{
    const QorShape* const shape = object.getShape();
    return shape && std::ranges::any_of(shape->getFaces(), [&](const ShapeFace& face) {
               return faceNormal(*shape, face) != Vect3();
           });
}

// A scene opens with its first object.
bool showsSomething(const QorUniverse& universe)
{
    const QorObject* const shown = universe.firstTopObject();
    return shown && std::ranges::any_of(shown->withContents(),
                                        [](const QorObject* object) { return hasVisibleFaces(*object); });
}

} // namespace

std::unique_ptr<QorUniverse> readDXF(std::string_view drawing, std::string_view name, std::string_view folder,
                                     const DXFImportOptions& options)
{
    const auto makeScene = [&](DXFDrawing& records, const DXFImportOptions& wanted,
                               std::optional<DXFPen> pen) {
        auto universe = std::make_unique<QorUniverse>(folder);
        // One line of a drawing may ask for a million inserts, so here the size of the file is the measure.
        const std::size_t worth = (std::size_t{1} << 29) + 1000 * drawing.size();
        LoadSession session({}, nullptr, std::min(worth, getSpareMemory()));
        SceneMaker(*universe, wanted, session, pen).make(records);
        return universe;
    };
    std::optional<DXFDrawing> records = readDXFRecords(drawing, name, DXFEntities::Solid);
    if (!records)
        return nullptr;
    auto universe = makeScene(*records, options, {});
    if (showsSomething(*universe))
        return universe;

    // This is a plan, if anything. How large it is, lines without a width tell.
    records = readDXFRecords(drawing, name, DXFEntities::All);
    DXFImportOptions measuring = options; // how its faces look does not matter
    measuring.setUnifyNormals(false);
    measuring.setAutoSmoothing(false);
    universe = makeScene(*records, measuring, DXFPen());
    if (const QorObject* const plan = universe->firstTopObject()) {
        const float width = plan->computeBox(false).largestExtent() / 1000;
        universe = makeScene(*records, options, DXFPen{width, width});
        if (showsSomething(*universe))
            return universe;
    }
    traceMessage("The drawing has nothing to show: no faces, lines, circles, arcs or polylines");
    return nullptr;
}

bool isDXF(std::string_view file)
{
    const std::size_t start = file.find_first_not_of(" \t\r\n\xEF\xBB\xBF");
    return start != file.npos && file[start] != '<' && file.find("SECTION", start) != file.npos;
}

bool isCutDXF(std::string_view drawing)
{
    constexpr std::string_view Padding(" \t\r\n\x1A\0", 6);
    return !drawing.substr(0, drawing.find_last_not_of(Padding) + 1).ends_with("EOF");
}

} // namespace qorin
