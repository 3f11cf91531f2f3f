// Opens models by their names in statements and scenes: files of this machine and of servers, also those that
// other programs have made.
#pragma once

#include "core/str.h"

#include <memory>

namespace qorin {

class IQorinApplication;
class ModelDownloads;
class QorUniverse;

// What has failed leaves the scene as it was, and the reason in the trace. The host is asked for the password
// of a protected model, once, but not for those of the models inside it.
enum class LoadStatus { ModelLoaded, WrongPassword, NoModel };
LoadStatus openModel(IQorinApplication& player, std::string_view path);
LoadStatus addModel(IQorinApplication& player, std::string_view path); // into the scene that is there

// Another model, to take things from into the scene that is there. It is read once, and stays with the scene.
// Null when there is none.
QorUniverse* getModelInside(IQorinApplication& player, std::string_view path);

// The steps of the first two, for a model that comes in another way. One that was downloaded into the file
// has its names from the address, the `origin`. With `background`, see ModelDownloads. Null stands for no
// model.
std::unique_ptr<QorUniverse> readModel(IQorinApplication& player, const Str& file, const Str& origin,
                                       ModelDownloads* background = nullptr);
LoadStatus showModel(IQorinApplication& player, std::unique_ptr<QorUniverse> model);
LoadStatus mergeModel(IQorinApplication& player, std::unique_ptr<QorUniverse> model);

} // namespace qorin
