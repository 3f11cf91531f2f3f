// What this system throws when something given to it cannot be used. None of it leaves the library: whoever
// calls in from a host, a timer or a thread catches `std::exception` and reports what().
#pragma once

#include <stdexcept>

namespace qorin {

class Exception : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

} // namespace qorin
