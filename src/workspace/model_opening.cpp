#include "workspace/model_opening.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "files/incomplete_files.h"
#include "files/model_files.h"
#include "files/model_import.h"
#include "platform/digest.h"
#include "scene/multiverse.h"
#include "scene/qor_color.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"

namespace qorin {

namespace {

// The host waits in a statement, so no tick shows how far the files are.
ShowProgress showIn(IQorinApplication& player)
{
    return [&view = player.getView()](float fraction) {
        view.setDownloadProgress(fraction);
        if (fraction >= 0)
            attempt("A bar", [&] { view.paintProgress(); });
    };
}

// The user may yet save another scene under the name of the file.
void tellNoModel(const Str& address, ModelDownloads& files)
{
    const ModelDownloads::File* const file = files.find(address);
    if (file)
        rememberIncomplete(file->content.getBytes(), Loss::Damage);
    traceMessage("The model \"" + withoutUser(address) + "\" cannot be opened: " +
                 (file ? "The file is damaged, or no model" : "The file cannot be read"));
}

// The file may be a good one, but nothing is taken out of it.
void tellNoModelInside(const Str& address, ModelDownloads& files)
{
    const ModelDownloads::File* const file = files.find(address);
    if (!file || !isForeignModel(file->content.getBytes()))
        return tellNoModel(address, files);
    traceMessage("Nothing is taken out of \"" + withoutUser(address) +
                 "\", since another program has made it: open it, and save it as a model first");
}

// The model of the first place that has one. Nobody looks elsewhere while a server is away that may have it.
template <class Read, class TellNone>
std::unique_ptr<QorUniverse> readFirst(const std::vector<Str>& places, ModelDownloads& files, Read read,
                                       TellNone tellNone)
{
    for (const Str& address : places) {
        std::unique_ptr<QorUniverse> model = read(address);
        if (model || !files.areComplete())
            return model;
        if (address != places.back() && files.isNowhere(address))
            continue;
        tellNone(address, files);
        break;
    }
    return nullptr;
}

std::unique_ptr<QorUniverse> fetchModel(IQorinApplication& player, std::string_view path,
                                        const ScriptSource& script)
{
    const std::vector<Str> places = findModelFile(player, path, script);
    return readAndWait(
        player.getModelPlaces(), [&](ModelDownloads& files) { return readModel(player, places, files); },
        showIn(player));
}

// Also one that another program has made.
std::unique_ptr<QorUniverse> readFrom(IQorinApplication& player, const Str& address, ModelDownloads& files)
{
    auto model = openModelFile(address, player.getModelPlaces(), files);
    if (!files.areComplete())
        return nullptr;
    const PlayerSettings& settings = player.getSettings();
    const ModelDownloads::File* const file = files.find(address);
    if (!model && file)
        model = importModelFile(*file, settings.threeDSImport, settings.dxfImport);
    if (model)
        model->addFile(file->place);
    return model;
}

// Whether the model may come into the scene.
LoadStatus admit(IQorinApplication& player, const QorUniverse* model)
{
    if (!model)
        return LoadStatus::NoModel;
    const Str& hash = model->getOwnerPasswordHash();
    if (hash.empty() || isHashOf(hash, player.askForPassword()))
        return LoadStatus::ModelLoaded;
    traceMessage("A protected model is not opened: the host has not given its password");
    return LoadStatus::WrongPassword;
}

} // namespace

LoadStatus openModel(IQorinApplication& player, std::string_view path, const ScriptSource& script)
{
    return showModel(player, fetchModel(player, path, script));
}

LoadStatus addModel(IQorinApplication& player, std::string_view path, const ScriptSource& script)
{
    return mergeModel(player, fetchModel(player, path, script));
}

QorUniverse* getModelInside(IQorinApplication& player, std::string_view path, const ScriptSource& script)
{
    const std::vector<Str> places = findModelFile(player, path, script);
    if (const QorUniRef* const known = player.getUniverse()->multiverse.findByFile(places.front()))
        return known->universe.get();
    Str place;
    FileVersion version;
    auto model = readAndWait(
        player.getModelPlaces(),
        [&](ModelDownloads& files) {
            const auto read = [&](const Str& address) {
                place = address;
                auto inside = openModelFile(address, player.getModelPlaces(), files);
                version = files.findVersion(address);
                return inside;
            };
            return readFirst(places, files, read, tellNoModelInside);
        },
        showIn(player));
    if (!model)
        return nullptr;
    QorMultiverse& models = player.getUniverse()->multiverse;
    if (const QorUniRef* const known = models.findByFile(place)) // where nobody has looked for it before
        return known->universe.get();
    model->setRemoteFileName(place);
    return models.add(std::move(model), path, 0, version).universe.get();
}

std::unique_ptr<QorUniverse> readModelText(IQorinApplication& player, std::string_view text)
{
    return loadModelFromBase64(text, player.getModelPlaces(), showIn(player));
}

std::vector<Str> findModelFile(IQorinApplication& player, std::string_view path, const ScriptSource& script)
{
    std::vector<Str> places = player.findFile(path, script);
    for (Str& place : places)
        place = addressToFetch(place, player.getSettings().forcedRemotePath);
    return places;
}

std::unique_ptr<QorUniverse> readModel(IQorinApplication& player, const std::vector<Str>& places,
                                       ModelDownloads& files)
{
    const auto read = [&](const Str& address) { return readFrom(player, address, files); };
    return readFirst(places, files, read, tellNoModel);
}

LoadStatus showModel(IQorinApplication& player, std::unique_ptr<QorUniverse> model)
{
    const NodeWatch<QorColor> scene(&player.getUniverse()->getDefaultColor());
    const LoadStatus status = admit(player, model.get());
    if (status != LoadStatus::ModelLoaded)
        return status;
    if (scene != &player.getUniverse()->getDefaultColor()) {
        traceMessage("A protected model is not opened: the host has shown another scene meanwhile");
        return LoadStatus::NoModel;
    }
    player.setUniverse(std::move(model));
    player.modelOpened();
    return status;
}

LoadStatus mergeModel(IQorinApplication& player, std::unique_ptr<QorUniverse> model)
{
    const LoadStatus status = admit(player, model.get());
    if (status != LoadStatus::ModelLoaded)
        return status;
    player.getUniverse()->mergeFrom(*model);
    player.getUniverse()->touch();
    player.modelOpened();
    return status;
}

} // namespace qorin
