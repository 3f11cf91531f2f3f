// The parts of a model, kind by kind. Each file has the writer and the reader of its records side by side,
// and what the page about the format says of them; model_records.cpp says in which order the parts stand.
#pragma once

#include "files/hangers.h"
#include "files/record_fields.h"

namespace qorin {

// One chunk of the universe.
using ModelPart = RecordField<QorUniverse>;

// For those who find the universe with their writer and reader.
using ReadPart = void (*)(ModelReader&, const StreamItem&);
inline ModelPart makePart(const ItemEntry& entry, void (*write)(ModelWriter&), ReadPart read,
                          ReadPart readOver = nullptr)
{
    const auto reading = [](ReadPart function) {
        return [function](ModelReader& reader, const StreamItem& item, QorUniverse&) {
            if (function)
                function(reader, item);
        };
    };
    return {entry, [write](ModelWriter& writer, const QorUniverse&) { write(writer); }, reading(read),
            reading(readOver)};
}

namespace parts {

ModelPart colors();
ModelPart scripts();
ModelPart colorMaps();
ModelPart noiseGenerators();
ModelPart solidTextures();
ModelPart pictures();
ModelPart materials();
ModelPart lightSources();
ModelPart meshes();
ModelPart objects();
ModelPart hookAssociations();

// What belongs to the universe as a whole.
ModelPart versions();
ModelPart modelsInside();
ModelPart animation();
ModelPart workLighting();
ModelPart realLighting();
ModelPart cameraTracks();
ModelPart events();
ModelPart metadata();
ModelPart ownerPassword();
ModelPart background();
ModelPart selectionBox();
ModelPart pictureSettings();

} // namespace parts

// One node for itself, as snapshots keep it. Reading takes the place of all that it was.
struct NodeRecord {
    std::unique_ptr<UniNode> (*make)();
    void (*write)(ModelWriter&, const UniNode&);
    void (*read)(ModelReader&, const StreamItem&, UniNode&);
};

template <class T>
using WriteNode = void (*)(ModelWriter&, const T&);
template <class T>
using ReadNode = void (*)(ModelReader&, const StreamItem&, T&);

// Of functions that serve files, too: there, a node is new when it is read.
enum class ReadOver { AsNew, AsItIs };
template <class T, WriteNode<T> Write, ReadNode<T> Read, ReadOver Over = ReadOver::AsNew>
constexpr NodeRecord nodeRecord{[]() -> std::unique_ptr<UniNode> { return std::make_unique<T>(); },
                                [](ModelWriter& writer, const UniNode& node) {
                                    writer.name(node.getName());
                                    Write(writer, static_cast<const T&>(node));
                                },
                                [](ModelReader& reader, const StreamItem& record, UniNode& node) {
                                    node.setName(record.find(ModelWriter::Name).text());
                                    if constexpr (Over == ReadOver::AsNew)
                                        static_cast<T&>(node) = T();
                                    Read(reader, record, static_cast<T&>(node));
                                    node.touch();
                                }};

// The parts of a file that are lists of such nodes.
template <std::uint16_t ListTag, std::uint16_t RecordTag, auto List, auto Write>
void writeNodes(ModelWriter& writer)
{
    writer.nodes(ListTag, RecordTag, writer.universe.*List, [&](auto& node) { Write(writer, node); });
}
template <std::uint16_t RecordTag, auto List, auto Read>
void readNodes(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, RecordTag, reader.universe.*List,
                 [&](auto& node, const StreamItem& record) { Read(reader, record, node); });
}

namespace records {

NodeRecord color();
NodeRecord script();
NodeRecord colorMap();
NodeRecord noiseGenerator();
NodeRecord solidTexture();
NodeRecord picture();
NodeRecord material();
NodeRecord mesh();
NodeRecord lightSource();
NodeRecord object(); // without its instances

void writeInstance(ModelWriter& writer, const SO& instance);
void readInstance(ModelReader& reader, const StreamItem& record, SO& instance);

// By which the instance hangs on another one. Read once everybody is there; not whole for one that hangs on
// nothing.
void writeHooks(ModelWriter& writer, const SO& instance);
Hanger readHooks(const ModelReader& reader, const StreamItem& record, SO& instance);

// What belongs to the scene as a whole, such as its light.
void writeWhole(ModelWriter& writer);
void readWhole(ModelReader& reader, const StreamItem& record);

} // namespace records

// In the order of QorUniverse::lists().
const std::array<NodeRecord, Piece::NodeKinds>& nodeRecords();

} // namespace qorin
