#include "scene/qor_noise_generator.h"

#include "scene/qor_universe.h"

namespace qorin {

UniListBase& QorNoiseGenerator::listIn(QorUniverse& universe) const { return universe.noiseGenerators; }

} // namespace qorin
