// Bays that come from a catalogue as one model: its properties say where products stand in it.
#pragma once

#include "plano/generator.h"

namespace qorin {

// Shelves that nobody sees, in the places where the model has its own.
BayDesign readCustomBay(const QorObject& model);

} // namespace qorin
