// What the runtime core throws. None of it leaves the library: whoever calls in from a host, a timer or a
// thread catches `std::exception` and reports what().
#pragma once

#include "core/str.h"

#include <stdexcept>

namespace qorin {

class Exception : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// An empty reference was used where an object is needed.
class UndefinedExcep : public Exception {
public:
    // The class of the reference says which one it was.
    explicit UndefinedExcep(std::string_view referenceClass)
        : Exception("Undefined Supplier: " + Str(referenceClass))
    {
    }
};

[[noreturn]] void throwUndefinedExcep(std::string_view referenceClass);

} // namespace qorin
