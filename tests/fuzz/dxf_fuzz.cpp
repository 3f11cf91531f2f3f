#include "files/dxf_import.h"
#include "files/import_options.h"
#include "objects/preparation.h"
#include "scene/qor_universe.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    const auto universe = qorin::readDXF({reinterpret_cast<const char*>(data), size}, "plan", "", {});
    qorin::prepareUniverseShapes(*universe);
    qorin::finishUniverseLoad(*universe);
    return 0;
}
