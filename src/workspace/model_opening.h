// Opens models by their names in statements and scenes: files of this machine and of servers, also those that
// other programs have made.
#pragma once

#include "workspace/script_source.h"

#include <memory>

namespace qorin {

class IQorinApplication;
class ModelDownloads;
class QorUniverse;

// What has failed leaves the scene as it was, and the reason in the trace. The host is asked for the password
// of a protected model, once, but not for those of the models inside it.
enum class LoadStatus { ModelLoaded, WrongPassword, NoModel };
LoadStatus openModel(IQorinApplication& player, std::string_view path,
                     const ScriptSource& script = HostStatement);
// Into the scene that is there.
LoadStatus addModel(IQorinApplication& player, std::string_view path,
                    const ScriptSource& script = HostStatement);

// Another model, to take things from into the scene that is there. It is read once, and stays with the scene.
// Null when there is none.
QorUniverse* getModelInside(IQorinApplication& player, std::string_view path,
                            const ScriptSource& script = HostStatement);

// A model out of a text, such as a statement or a database has.
std::unique_ptr<QorUniverse> readModelText(IQorinApplication& player, std::string_view text);

// The steps of the first two, for a model that nobody waits for. It is null where there is none, and while
// files are on their way: see ModelDownloads. It may be at one of several places, as
// IQorinApplication::findFile tells them.
std::vector<Str> findModelFile(IQorinApplication& player, std::string_view path, const ScriptSource& script);
std::unique_ptr<QorUniverse> readModel(IQorinApplication& player, const std::vector<Str>& places,
                                       ModelDownloads& files);
LoadStatus showModel(IQorinApplication& player, std::unique_ptr<QorUniverse> model);
LoadStatus mergeModel(IQorinApplication& player, std::unique_ptr<QorUniverse> model);

} // namespace qorin
