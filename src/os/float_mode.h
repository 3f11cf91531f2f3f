// While a guard lives, its thread treats the tiniest numbers (denormals) as zero. They carry nothing that a
// picture could show, and cost the processor a hundred times the time of others. Everything else is as
// usual: rounding goes to the nearest value, and whoever needs a floor calls one.
#pragma once

#if defined(__x86_64__)
#include <xmmintrin.h>
#endif

namespace qorin {

class FloatModeGuard {
public:
    FloatModeGuard(const FloatModeGuard&) = delete;
    FloatModeGuard& operator=(const FloatModeGuard&) = delete;

#if defined(__x86_64__)
    FloatModeGuard() { _mm_setcsr(ExceptionsMasked | DenormalResultsAreZero | DenormalInputsAreZero); }
    ~FloatModeGuard() { _mm_setcsr(saved_); }

private:
    static constexpr unsigned ExceptionsMasked = 0x1F80, DenormalResultsAreZero = 0x8000,
                              DenormalInputsAreZero = 0x0040;
    unsigned saved_ = _mm_getcsr();
#else
    FloatModeGuard() {}
    ~FloatModeGuard() {}
#endif
};

} // namespace qorin
