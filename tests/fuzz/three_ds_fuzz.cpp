#include "files/import_options.h"
#include "files/three_ds_import.h"
#include "scene/preparation.h"
#include "scene/qor_universe.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
try {
    const auto universe = qorin::read3DS({reinterpret_cast<const char*>(data), size}, "shelf", "", {});
    if (universe) {
        qorin::prepareUniverseShapes(*universe);
        qorin::finishUniverseLoad(*universe);
    }
    return 0;
} catch (const std::length_error&) { // more than it may take
    return 0;
}
