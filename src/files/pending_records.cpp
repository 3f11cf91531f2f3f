// What is still to be written. Take each out of here into a file of its own; in the end this one goes.
#include "files/node_records.h"

namespace qorin {

void writePictures(ModelWriter&) {}
void readPictures(ModelReader&, const StreamItem&) {}

void writeVersions(ModelWriter&) {}
void readVersions(ModelReader&, const StreamItem&) {}

void writeSubUniverses(ModelWriter&) {}
void readSubUniverses(ModelReader&, const StreamItem&) {}

void writeAnimation(ModelWriter&) {}
void readAnimation(ModelReader&, const StreamItem&) {}

void writeWorkLighting(ModelWriter&) {}
void readWorkLighting(ModelReader&, const StreamItem&) {}

void writeRealLighting(ModelWriter&) {}
void readRealLighting(ModelReader&, const StreamItem&) {}

void writeCameraTracks(ModelWriter&) {}
void readCameraTracks(ModelReader&, const StreamItem&) {}

void writeUniverseEvents(ModelWriter&) {}
void readUniverseEvents(ModelReader&, const StreamItem&) {}

void writeMetadata(ModelWriter&) {}
void readMetadata(ModelReader&, const StreamItem&) {}

void writeBackground(ModelWriter&) {}
void readBackground(ModelReader&, const StreamItem&) {}

void writeSelectionBox(ModelWriter&) {}
void readSelectionBox(ModelReader&, const StreamItem&) {}

void writePictureSettings(ModelWriter&) {}
void readPictureSettings(ModelReader&, const StreamItem&) {}

} // namespace qorin
