// Opens and saves models: as files, and as Base64 texts for hosts that keep them elsewhere.
//
//     const auto shop = openModelFile("/models/shop.qmo", "/models");   // null when that is no model
//     const bool isSaved = saveModelFile(*shop, "/models/shop.qmo");
//
// A file that cannot be written leaves the old one as it was. Neither throws.
//
// What is not in the file itself, pictures and the models inside, is named so that it is found again from
// where the file is now.
#pragma once

#include "files/host_wait.h"
#include "files/model_places.h"

#include <memory>

namespace qorin {

class QorObject;
class QorUniverse;

// Both wait for servers. See files/host_wait.h.
std::unique_ptr<QorUniverse> openModelFile(const Str& address, const ModelPlaces& inside);
std::unique_ptr<QorUniverse> loadModelFromBase64(std::string_view text, const ModelPlaces& inside,
                                                 const ShowProgress& showProgress = {});

// The same for somebody who waits himself. Null, too, while files are on their way: see ModelDownloads. The
// pictures beside the model are still to be read.
std::unique_ptr<QorUniverse> openModelFile(const Str& address, const ModelPlaces& inside,
                                           ModelDownloads& files);

// Does some of that for models inside that have come, and answers whether there is more to do. Who calls it
// in each tick never holds the window for long, however many there are.
bool readAhead(const ModelPlaces& inside, ModelDownloads& files);

// With the extension qmo_b64 the file gets Base64 text. The model opens again with the object that is shown,
// or with the topmost one that holds it.
bool saveModelFile(QorUniverse& universe, const Str& path, const QorObject* shown = nullptr);

// The object alone, with all that it needs.
bool saveToFile(QorObject& object, const Str& path);

// The names of files in it start from the folder, as they do for whoever opens it with that one. Empty when
// the model is too large.
Str saveModelToBase64(QorUniverse& universe, const Str& folder = {}, const QorObject* shown = nullptr);

// The same for a database, which has all else: the text leaves out the pictures that are elsewhere, and the
// objects that this one does not hold.
Str savePlanogramToBase64(const QorObject& planogram, const Str& folder = {});

} // namespace qorin
