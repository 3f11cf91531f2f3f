#include "files/three_ds_import.h"

#include "files/three_ds_reader.h"
#include "scene/lighting.h"
#include "scene/qor_universe.h"

namespace qorin {

std::unique_ptr<QorUniverse> read3DS(std::string_view file, std::string_view name, std::string_view folder,
                                     const ThreeDSImportOptions& options)
{
    std::optional<ThreeDSChunk> main = ThreeDSChunk::firstOf(file);
    if (!is3DS(file))
        return nullptr;

    auto universe = std::make_unique<QorUniverse>(folder);
    universe->workLighting.setSaturation(1);
    universe->workLighting.setAmbientIntensity(0.2f);
    universe->realLighting.setSaturation(1);
    universe->realLighting.setAmbientIntensity(0);
    ThreeDSReader(*universe, name, options).read(*main);
    return universe;
}

bool is3DS(std::string_view file)
{
    constexpr std::uint16_t MainChunk = 0x4D4D;
    const std::optional<ThreeDSChunk> main = ThreeDSChunk::firstOf(file);
    return main && main->getId() == MainChunk;
}

bool isCut3DS(std::string_view file)
{
    const std::optional<ThreeDSChunk> main = ThreeDSChunk::firstOf(file);
    return main && main->isCut();
}

} // namespace qorin
