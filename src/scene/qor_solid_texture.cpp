#include "scene/qor_solid_texture.h"

#include "scene/qor_universe.h"

namespace qorin {

UniListBase& QorSolidTexture::listIn(QorUniverse& universe) const { return universe.solidTextures; }

} // namespace qorin
