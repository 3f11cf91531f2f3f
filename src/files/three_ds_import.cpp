#include "files/three_ds_import.h"

#include "scene/qor_universe.h"

namespace qorin {

std::unique_ptr<QorUniverse> read3DS(std::string_view, std::string_view, std::string_view,
                                     const ThreeDSImportOptions&)
{
    return nullptr;
}

} // namespace qorin
