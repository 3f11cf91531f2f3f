#include "files/dxf_reader.h"

#include "core/angles.h"
#include "files/dxf_fields.h"

#include <unordered_map>
#include <utility>

namespace qorin {

namespace {

// The axes of a plane that is known by its normal alone. What has no length stands for the z axis.
Mat3 arbitraryAxisMatrix(const Vect3& normal)
{
    const Vect3 z = normalised(normal);
    if (length(z) < 0.5f)
        return {};
    constexpr float Upright = 1.0f / 64;
    const bool isUpright = std::abs(z.x) < Upright && std::abs(z.y) < Upright;
    const Vect3 x = normalised(cross(isUpright ? Vect3{0, 1, 0} : Vect3{0, 0, 1}, z));
    return {x, cross(z, x), z};
}

class Reader {
public:
    Reader(std::string_view name, DXFEntities wanted) : drawingName_(name), wanted_(wanted) {}

    std::optional<DXFDrawing> read(std::string_view file);

private:
    // An element is understood when its end has come and all its fields are there.
    using Finish = void (Reader::*)();
    static Finish findFinish(std::string_view element);

    void take(const DXFLineReader::Pair& pair);
    void finishElement();

    void finishSection();
    void finishBlock() { beginBlock({fields_.name(), false, fields_.point(0)}); }
    void finishBlockEnd() { isInBlock_ = false; }
    void finishInsert();
    void finishFace() { add(&DXFLayerEntities::faces, {corners()}, fields_.layer()); }
    void finishSolid();
    void finishLine()
    {
        addExtruded(&DXFLayerEntities::lines, {extrusion(), fields_.point(0), fields_.point(1)});
    }
    void finishCircle() { addExtruded(&DXFLayerEntities::circles, circle()); }
    void finishArc();
    void finishPolyline();
    void finishVertex();
    void closePolyline();
    void takeLightVertex(int code);
    void finishLightPolyline();

    DXFExtrudedEntity extrusion() const { return {fields_.number(39), axes()}; }
    Mat3 axes() const
    {
        return arbitraryAxisMatrix({fields_.number(210), fields_.number(220), fields_.number(230, 1)});
    }
    DXFCorners corners() const
    {
        return {fields_.point(0), fields_.point(1), fields_.point(2), fields_.point(3)};
    }
    DXFCircle circle() const { return {extrusion(), fields_.point(0), fields_.number(40)}; }

    void beginBlock(DXFBlock block);
    DXFLayerEntities& entitiesOn(std::string_view layer);
    template <class T>
    void add(std::vector<T> DXFLayerEntities::*list, T entity, std::string_view layer);
    template <class T>
    void addExtruded(std::vector<T> DXFLayerEntities::*list, const T& entity);

    const std::string_view drawingName_;
    const DXFEntities wanted_;
    DXFDrawing drawing_;
    bool hasSections_ = false;
    bool isInBlock_ = false; // which is the last one

    // Where the latest block that has something on a layer holds it.
    struct LayerPlace {
        std::size_t layer, blockCount, position;
    };
    std::unordered_map<std::string_view, LayerPlace> layers_; // by name

    Finish finish_ = nullptr; // of the current element; null when nobody needs that
    DXFFields fields_;

    // The vertices of a polyline are elements of their own, and follow it.
    std::optional<DXFPolyline> polyline_;
    std::string_view polylineLayer_;
    std::vector<DXFVertex> lightVertices_; // but those of the newer kind are among its fields
};

Reader::Finish Reader::findFinish(std::string_view element)
{
    static constexpr std::pair<std::string_view, Finish> Elements[] = {
        {"3DFACE", &Reader::finishFace},       {"VERTEX", &Reader::finishVertex},
        {"LINE", &Reader::finishLine},         {"LWPOLYLINE", &Reader::finishLightPolyline},
        {"POLYLINE", &Reader::finishPolyline}, {"INSERT", &Reader::finishInsert},
        {"CIRCLE", &Reader::finishCircle},     {"ARC", &Reader::finishArc},
        {"SOLID", &Reader::finishSolid},       {"TRACE", &Reader::finishSolid},
        {"BLOCK", &Reader::finishBlock},       {"ENDBLK", &Reader::finishBlockEnd},
        {"SECTION", &Reader::finishSection},
    };
    for (const auto& [name, finish] : Elements)
        if (name == element)
            return finish;
    return nullptr;
}

std::optional<DXFDrawing> Reader::read(std::string_view file)
{
    DXFLineReader lines(file);
    while (const auto pair = lines.readPair())
        take(*pair);
    // Without the end of its line, the last number of a cut file may be another one.
    if (file.ends_with('\n') || file.ends_with('\r'))
        finishElement();
    closePolyline();
    return hasSections_ ? std::optional(std::move(drawing_)) : std::nullopt;
}

void Reader::take(const DXFLineReader::Pair& pair)
{
    if (pair.code == 0) {
        finishElement();
        finish_ = findFinish(pair.value);
        if (finish_ != &Reader::finishVertex)
            closePolyline();
    } else if (finish_) {
        fields_.take(pair);
        if (finish_ == &Reader::finishLightPolyline)
            takeLightVertex(pair.code);
    }
}

void Reader::finishElement()
{
    if (!finish_)
        return;
    if (fields_.areSound())
        (this->*finish_)();
    else
        polyline_.reset(); // without one of its vertices it would be another
    fields_ = {};
    lightVertices_.clear();
}

void Reader::finishSection()
{
    hasSections_ = true;
    if (fields_.name() == "ENTITIES")
        beginBlock({drawingName_, true});
}

void Reader::beginBlock(DXFBlock block)
{
    drawing_.blocks.push_back(std::move(block));
    isInBlock_ = true;
}

void Reader::finishInsert()
{
    if (isInBlock_)
        drawing_.blocks.back().inserts.push_back(
            {fields_.name(),
             fields_.point(0),
             {fields_.number(41, 1), fields_.number(42, 1), fields_.number(43, 1)},
             toRadians(fields_.number(50)),
             axes()});
}

DXFLayerEntities& Reader::entitiesOn(std::string_view layer)
{
    const auto [known, isNew] = layers_.try_emplace(layer, LayerPlace{drawing_.layers.size(), 0, 0});
    if (isNew)
        drawing_.layers.push_back(layer);
    LayerPlace& place = known->second;
    std::vector<DXFLayerEntities>& layers = drawing_.blocks.back().layers;
    if (place.blockCount != drawing_.blocks.size()) {
        place.blockCount = drawing_.blocks.size();
        place.position = layers.size();
        layers.emplace_back().layer = place.layer;
    }
    return layers[place.position];
}

template <class T>
void Reader::add(std::vector<T> DXFLayerEntities::*list, T entity, std::string_view layer)
{
    if (isInBlock_)
        (entitiesOn(layer.empty() ? "MAIN" : layer).*list).push_back(std::move(entity));
}

template <class T>
void Reader::addExtruded(std::vector<T> DXFLayerEntities::*list, const T& entity)
{
    if (entity.thickness != 0 || wanted_ == DXFEntities::All)
        add(list, entity, fields_.layer());
}

// The file has the last two corners the other way round.
void Reader::finishSolid()
{
    const auto [a, b, c, d] = corners();
    addExtruded(&DXFLayerEntities::solids, {extrusion(), {a, b, d, c}});
}

void Reader::finishArc()
{
    addExtruded(&DXFLayerEntities::arcs,
                {circle(), toRadians(fields_.number(50)), toRadians(fields_.number(51))});
}

void Reader::finishPolyline()
{
    polyline_ = {extrusion(),        fields_.integer(70), fields_.number(40),
                 fields_.number(41), fields_.integer(71), fields_.integer(72)};
    polylineLayer_ = fields_.layer();
}

void Reader::finishVertex()
{
    if (!polyline_)
        return;
    constexpr std::uint32_t IsFace = 128;
    if (polyline_->is(DXFPolyline::PolyfaceMesh) && fields_.integer(70) == IsFace)
        polyline_->faces.push_back(
            {fields_.integer(71), fields_.integer(72), fields_.integer(73), fields_.integer(74)});
    else
        polyline_->vertices.push_back({fields_.point(0), fields_.number(40, -1), fields_.number(41, -1)});
    if (!fields_.layer().empty())
        polylineLayer_ = fields_.layer();
}

void Reader::closePolyline()
{
    if (polyline_)
        add(&DXFLayerEntities::polylines, *std::exchange(polyline_, {}), polylineLayer_);
}

// Each x begins a vertex.
void Reader::takeLightVertex(int code)
{
    if (code == 10)
        lightVertices_.push_back({{fields_.number(code)}});
    if (lightVertices_.empty())
        return;
    DXFVertex& vertex = lightVertices_.back();
    if (code == 20)
        vertex.position.y = fields_.number(code);
    else if (code == 40)
        vertex.startWidth = fields_.number(code);
    else if (code == 41)
        vertex.endWidth = fields_.number(code);
}

void Reader::finishLightPolyline()
{
    for (DXFVertex& vertex : lightVertices_)
        vertex.position.z = fields_.number(38);
    const float width = fields_.number(43);
    addExtruded(&DXFLayerEntities::polylines, {extrusion(), fields_.integer(70) & DXFPolyline::Closed, width,
                                               width, 0, 0, std::exchange(lightVertices_, {})});
}

} // namespace

std::optional<DXFDrawing> readDXFRecords(std::string_view file, std::string_view name, DXFEntities wanted)
{
    return Reader(name, wanted).read(file);
}

} // namespace qorin
