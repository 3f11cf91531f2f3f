#include "files/model_import.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/file_names.h"
#include "files/dxf_import.h"
#include "files/incomplete_files.h"
#include "files/three_ds_import.h"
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

std::unique_ptr<QorUniverse> importModelFile(const ModelDownloads::File& file,
                                             const ThreeDSImportOptions& threeDSOptions,
                                             const DXFImportOptions& dxfOptions)
{
    const bool isDrawing = hasExtension(file.address, "dxf");
    if (!isDrawing && !hasExtension(file.address, "3ds"))
        return nullptr;
    const AutoWaitCursor cursor;
    std::unique_ptr<QorUniverse> universe;
    const bool isWhole = attempt("Importing a model", [&] {
        const Str fullName = bareNameOf(file.address);
        const std::string_view bytes = file.content.getBytes(), name = stripExtension(fullName),
                               folder = directoryOf(file.place);
        universe = isDrawing ? readDXF(bytes, name, folder, dxfOptions)
                             : read3DS(bytes, name, folder, threeDSOptions);
        const bool isCut = isDrawing ? isCutDXF(bytes) : isCut3DS(bytes);
        if (isCut && universe && !showsFaces(*universe))
            universe = nullptr;
        if (!universe)
            return;
        if (isCut) {
            rememberIncomplete(bytes, Loss::Damage);
            tellDamage("The model \"" + file.address + '"');
        }
        prepareUniverseShapes(*universe);
    });
    return isWhole ? std::move(universe) : nullptr;
}

bool isForeignModel(std::string_view file) { return is3DS(file) || isDXF(file); }

} // namespace qorin
