#include "workspace/model_opening.h"

#include "core/attempt.h"
#include "core/trace.h"
#include "files/model_files.h"
#include "files/model_import.h"
#include "os/download.h"
#include "os/files.h"
#include "scene/multiverse.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"

namespace qorin {

namespace {

// The host waits for the download in a statement, so no tick shows how far it is.
class ShownProgress final : public IDownloadClient {
public:
    explicit ShownProgress(IQorinView& view) : view_(view) {}
    void progress(float fraction) override
    {
        view_.setDownloadProgress(fraction);
        attempt("A frame", [&] { view_.runFrame(); });
        view_.paintNow();
    }

private:
    IQorinView& view_;
};

// Empty when it cannot be had.
Str fetchFile(IQorinApplication& player, std::string_view path)
{
    Str file = player.resolvePath(path);
    ShownProgress progress(player.getView());
    if (const Str& base = player.getSettings().forcedRemotePath; needsDownload(file, base))
        downloadToCache(&progress, file, base, file);
    return file;
}

void tellNoModel(const Str& file, const Str& origin)
{
    traceMessage("The model \"" + withoutUser(origin) + "\" cannot be opened: " +
                 (canReadFile(file) ? "The file is damaged, or no model" : "The file cannot be read"));
}

} // namespace

LoadStatus openModel(IQorinApplication& player, std::string_view path)
{
    return showModel(player, readModel(player, fetchFile(player, path), player.resolvePath(path)));
}

LoadStatus addModel(IQorinApplication& player, std::string_view path)
{
    return mergeModel(player, readModel(player, fetchFile(player, path), player.resolvePath(path)));
}

QorUniverse* getModelInside(IQorinApplication& player, std::string_view path)
{
    if (const QorUniRef* const known = player.getUniverse()->multiverse.findByName(path))
        return known->universe.get();
    const Str file = fetchFile(player, path), place = player.resolvePath(path);
    if (file.empty())
        return nullptr;
    auto model = openModelFile(file, player.getModelPlaces(),
                               addressToFetch(place, player.getSettings().forcedRemotePath));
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
    if (!model)
        tellNoModel(file, place);
    return model;
}

LoadStatus showModel(IQorinApplication& player, std::unique_ptr<QorUniverse> model)
{
    if (!model)
        return LoadStatus::NoModel;
    player.setUniverse(std::move(model));
    player.modelOpened();
    return LoadStatus::ModelLoaded;
}

LoadStatus mergeModel(IQorinApplication& player, std::unique_ptr<QorUniverse> model)
{
    if (!model)
        return LoadStatus::NoModel;
    player.getUniverse()->mergeFrom(*model);
    player.getUniverse()->touch();
    player.modelOpened();
    return LoadStatus::ModelLoaded;
}

} // namespace qorin
