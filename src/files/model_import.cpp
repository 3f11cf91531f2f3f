#include "files/model_import.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/file_names.h"
#include "files/dxf_import.h"
#include "files/incomplete_files.h"
#include "files/three_ds_import.h"
#include "os/files.h"
#include "platform/cursor.h"
#include "scene/preparation.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

bool showsFaces(const QorUniverse& universe)
{
    const QorObject* const shown = universe.firstTopObject();
    return shown && shown->getCounts().polygons > 0;
}

} // namespace

std::unique_ptr<QorUniverse> importModelFile(const Str& path, const ThreeDSImportOptions& threeDSOptions,
                                             const DXFImportOptions& dxfOptions, std::string_view origin)
{
    const bool isDrawing = hasExtension(path, "dxf");
    if (!isDrawing && !hasExtension(path, "3ds"))
        return nullptr;
    const AutoWaitCursor cursor;
    std::unique_ptr<QorUniverse> universe;
    const bool isWhole = attempt("Importing a model", [&] {
        constexpr std::size_t LargestFile = std::size_t{1} << 31;
        const std::optional<Str> file = readWholeFile(path, LargestFile);
        if (!file)
            return;
        // The scene may be saved, and keeps the folder with the names of its pictures.
        const Str place = origin.empty() ? path : withoutUser(Str(origin));
        const std::string_view name = stripExtension(fileNameOf(place)), folder = directoryOf(place);
        universe = isDrawing ? readDXF(*file, name, folder, dxfOptions)
                             : read3DS(*file, name, folder, threeDSOptions);
        const bool isCut = isDrawing ? isCutDXF(*file) : isCut3DS(*file);
        if (isCut && universe && !showsFaces(*universe))
            universe = nullptr;
        if (!universe)
            return;
        if (isCut) {
            rememberIncomplete(*file, Loss::Damage);
            tellDamage("The model \"" + place + '"');
        }
        prepareUniverseShapes(*universe);
        finishUniverseLoad(*universe);
    });
    return isWhole ? std::move(universe) : nullptr;
}

} // namespace qorin
