#include "files/model_records.h"
#include "files/model_stream.h"
#include "scene/qor_universe.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
try {
    qorin::LoadSession session({}, nullptr, std::size_t{1} << 29);
    if (const auto stream = qorin::ModelStream::open({data, size}, session))
        qorin::readModel(*stream, {}, session);
    return 0;
} catch (const std::length_error&) { // more than it may take
    return 0;
}
