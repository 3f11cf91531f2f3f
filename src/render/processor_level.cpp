#include "render/kernels/kernels.h"

namespace qorin {

namespace {

bool isAllowed = true;

} // namespace

void allowVectorExtensions(bool allowed) { isAllowed = allowed; }

const Kernels& getKernels()
{
    return isAllowed && __builtin_cpu_supports("avx2") ? avx2::kernels : baseline::kernels;
}

} // namespace qorin
