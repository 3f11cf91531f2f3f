// What a scene shows, beside what it was made of.
#pragma once

#include "tests/files/foreign_samples.h"

namespace qorin {

class QorUniverse;

// All but the symbols of lights.
SampleFaces facesOf(const QorUniverse& scene);

// In any order. The corners may be off by the tolerance along each axis.
void expectSameFaces(SampleFaces seen, const SampleFaces& wanted, float tolerance);

} // namespace qorin
