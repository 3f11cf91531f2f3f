#include "files/dxf_import.h"

#include "scene/qor_universe.h"

namespace qorin {

std::unique_ptr<QorUniverse> readDXF(std::string_view, std::string_view, std::string_view,
                                     const DXFImportOptions&)
{
    return nullptr;
}

} // namespace qorin
