// The records of a model file, kind by kind. Each file has the writer and the reader of its records side by
// side; model_records.cpp says in which order they stand.
#pragma once

namespace qorin {

class ModelReader;
class ModelWriter;
struct StreamItem;

void writeColors(ModelWriter& writer);
void readColors(ModelReader& reader, const StreamItem& list);

void writeScripts(ModelWriter& writer);
void readScripts(ModelReader& reader, const StreamItem& list);

void writeColorMaps(ModelWriter& writer);
void readColorMaps(ModelReader& reader, const StreamItem& list);

void writeNoiseGenerators(ModelWriter& writer);
void readNoiseGenerators(ModelReader& reader, const StreamItem& list);

void writeSolidTextures(ModelWriter& writer);
void readSolidTextures(ModelReader& reader, const StreamItem& list);

void writePictures(ModelWriter& writer);
void readPictures(ModelReader& reader, const StreamItem& list);

void writeMaterials(ModelWriter& writer);
void readMaterials(ModelReader& reader, const StreamItem& list);

void writeLightSources(ModelWriter& writer);
void readLightSources(ModelReader& reader, const StreamItem& list);

void writeShapes(ModelWriter& writer);
void readShapes(ModelReader& reader, const StreamItem& list);

void writeObjects(ModelWriter& writer);
void readObjects(ModelReader& reader, const StreamItem& list);

void writeHookAssociations(ModelWriter& writer);
void readHookAssociations(ModelReader& reader, const StreamItem& list);

// What belongs to the universe as a whole.
void writeVersions(ModelWriter& writer);
void readVersions(ModelReader& reader, const StreamItem& record);

void writeSubUniverses(ModelWriter& writer);
void readSubUniverses(ModelReader& reader, const StreamItem& list);

void writeAnimation(ModelWriter& writer);
void readAnimation(ModelReader& reader, const StreamItem& record);

void writeWorkLighting(ModelWriter& writer);
void readWorkLighting(ModelReader& reader, const StreamItem& record);

void writeRealLighting(ModelWriter& writer);
void readRealLighting(ModelReader& reader, const StreamItem& record);

void writeCameraTracks(ModelWriter& writer);
void readCameraTracks(ModelReader& reader, const StreamItem& record);

void writeUniverseEvents(ModelWriter& writer);
void readUniverseEvents(ModelReader& reader, const StreamItem& record);

void writeMetadata(ModelWriter& writer);
void readMetadata(ModelReader& reader, const StreamItem& record);

void writeBackground(ModelWriter& writer);
void readBackground(ModelReader& reader, const StreamItem& record);

void writeSelectionBox(ModelWriter& writer);
void readSelectionBox(ModelReader& reader, const StreamItem& record);

void writePictureSettings(ModelWriter& writer);
void readPictureSettings(ModelReader& reader, const StreamItem& record);

// What a scene has and no file says. Only snapshots have such a record.
void writeUnsaid(ModelWriter& writer);
void readUnsaid(ModelReader& reader, const StreamItem& record);

} // namespace qorin
