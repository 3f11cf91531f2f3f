// The colours of pictures that stand behind everything.
#pragma once

#include "render/backdrop.h"
#include "render/kernels/vectors.h"

namespace qorin::QORIN_LEVEL {

// At eight places of the view.
Vector<F8> colorBackdrop(const Backdrop& backdrop, F8 x, F8 y);

} // namespace qorin::QORIN_LEVEL
