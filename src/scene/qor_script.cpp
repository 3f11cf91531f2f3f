#include "scene/qor_script.h"

#include "scene/qor_universe.h"

namespace qorin {

UniListBase& QorScript::listIn(QorUniverse& universe) const { return universe.scripts; }

void QorScript::setCode(std::string_view code) { set(code_, code); }

} // namespace qorin
