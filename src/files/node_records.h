// The parts of a model, kind by kind. Each file has the writer and the reader of its records side by side,
// and what the page about the format says of them; model_records.cpp says in which order the parts stand.
#pragma once

#include "files/record_fields.h"

namespace qorin {

class QorUniverse;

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

// What a scene has and no file says. Only snapshots have such a record.
inline constexpr std::uint16_t UnsaidRecord = 0x8F03;
void writeUnsaid(ModelWriter& writer);
void readUnsaid(ModelReader& reader, const StreamItem& record);

} // namespace qorin
