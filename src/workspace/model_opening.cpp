#include "workspace/model_opening.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "files/load_session.h"
#include "files/model_files.h"
#include "files/model_import.h"
#include "os/files.h"
#include "platform/digest.h"
#include "scene/multiverse.h"
#include "scene/qor_color.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"

namespace qorin {

namespace {

// Empty when it cannot be had.
Str fetchFile(IQorinApplication& player, std::string_view path)
{
    const Str file = player.resolvePath(path), &base = player.getSettings().forcedRemotePath;
    if (!needsDownload(file, base))
        return file;
    // The host waits in a statement, so no tick shows how far it is.
    return HostWait().fetch(file, base, [&view = player.getView()](float fraction) {
        view.setDownloadProgress(fraction);
        attempt("A frame", [&] { view.runFrame(); });
        view.paintNow();
    });
}

// The user may yet save another scene under the name of the file.
void tellNoModel(const Str& file, const Str& origin)
{
    if (const auto bytes = readWholeFile(file, LoadSession::MaxFileSize))
        rememberIncomplete(*bytes, Loss::Damage);
    traceMessage("The model \"" + withoutUser(origin) + "\" cannot be opened: " +
                 (canReadFile(file) ? "The file is damaged, or no model" : "The file cannot be read"));
}

std::unique_ptr<QorUniverse> fetchModel(IQorinApplication& player, std::string_view path)
{
    const HostWait wait;
    return readModel(player, fetchFile(player, path), player.resolvePath(path));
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

LoadStatus openModel(IQorinApplication& player, std::string_view path)
{
    return showModel(player, fetchModel(player, path));
}

LoadStatus addModel(IQorinApplication& player, std::string_view path)
{
    return mergeModel(player, fetchModel(player, path));
}

QorUniverse* getModelInside(IQorinApplication& player, std::string_view path)
{
    const Str place = addressToFetch(player.resolvePath(path), player.getSettings().forcedRemotePath);
    if (const QorUniRef* const known = player.getUniverse()->multiverse.findByFile(place))
        return known->universe.get();
    const HostWait wait;
    const Str file = fetchFile(player, path);
    if (file.empty())
        return nullptr;
    auto model = openModelFile(file, player.getModelPlaces(), place);
    if (!model) {
        tellNoModel(file, place);
        return nullptr;
    }
    model->setRemoteFileName(place);
    return player.getUniverse()->multiverse.add(std::move(model), path, 0).universe.get();
}

std::unique_ptr<QorUniverse> readModel(IQorinApplication& player, const Str& file, const Str& origin,
                                       ModelDownloads* background)
{
    if (file.empty())
        return nullptr;
    const PlayerSettings& settings = player.getSettings();
    const Str place = addressToFetch(origin, settings.forcedRemotePath);
    auto model = openModelFile(file, player.getModelPlaces(), place, background);
    if (!model)
        model = importModelFile(file, settings.threeDSImport, settings.dxfImport, place);
    if (model)
        model->addFile(place);
    else
        tellNoModel(file, place);
    return model;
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
