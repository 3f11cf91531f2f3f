#include "core/exceptions.h"

namespace qorin {

void throwUndefinedExcep(std::string_view referenceClass) { throw UndefinedExcep(referenceClass); }

} // namespace qorin
