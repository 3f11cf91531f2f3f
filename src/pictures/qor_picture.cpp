#include "pictures/qor_picture.h"

#include "scene/qor_universe.h"

namespace qorin {

UniListBase& QorPicture::listIn(QorUniverse& universe) const { return universe.pictures; }

} // namespace qorin
