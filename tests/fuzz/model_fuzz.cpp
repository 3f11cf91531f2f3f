#include "files/lznib.h"
#include "files/model_records.h"
#include "files/model_stream.h"
#include "scene/qor_universe.h"

// Small inputs that unpack to much would take most of the time.
constexpr std::size_t MostPlain = 1 << 20;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    qorin::unpackLznib({data, size}, MostPlain);
    qorin::LoadSession session;
    if (const auto stream = qorin::ModelStream::open({data, size}, session))
        qorin::readModel(*stream, {}, session);
    return 0;
}
