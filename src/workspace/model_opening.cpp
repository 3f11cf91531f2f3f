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

std::unique_ptr<QorUniverse> fetchModel(IQorinApplication& player, std::string_view path)
{
    const Str address = findModelFile(player, path);
    return readAndWait(
        player.getModelPlaces(), [&](ModelDownloads& files) { return readModel(player, address, files); },
        showIn(player));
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
    const Str address = findModelFile(player, path);
    if (const QorUniRef* const known = player.getUniverse()->multiverse.findByFile(address))
        return known->universe.get();
    FileVersion version;
    auto model = readAndWait(
        player.getModelPlaces(),
        [&](ModelDownloads& files) {
            auto read = openModelFile(address, player.getModelPlaces(), files);
            if (!read && files.areComplete())
                tellNoModel(address, files);
            version = files.findVersion(address);
            return read;
        },
        showIn(player));
    if (!model)
        return nullptr;
    model->setRemoteFileName(address);
    return player.getUniverse()->multiverse.add(std::move(model), path, 0, version).universe.get();
}

std::unique_ptr<QorUniverse> readModelText(IQorinApplication& player, std::string_view text)
{
    return loadModelFromBase64(text, player.getModelPlaces(), showIn(player));
}

Str findModelFile(IQorinApplication& player, std::string_view path)
{
    return addressToFetch(player.resolvePath(path), player.getSettings().forcedRemotePath);
}

std::unique_ptr<QorUniverse> readModel(IQorinApplication& player, const Str& address, ModelDownloads& files)
{
    auto model = openModelFile(address, player.getModelPlaces(), files);
    if (!files.areComplete())
        return nullptr;
    const PlayerSettings& settings = player.getSettings();
    if (const ModelDownloads::File* const file = model ? nullptr : files.find(address))
        model = importModelFile(*file, settings.threeDSImport, settings.dxfImport);
    if (model)
        model->addFile(withoutUser(address));
    else
        tellNoModel(address, files);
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
