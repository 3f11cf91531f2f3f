#include "files/group_bit_decoder.h"

namespace qorin {

std::int32_t GroupBitDecoder::decode()
{
    if (left_ == 0) {
        lengthWidth_ = stream_.take(2) + 2;
        groupLength_ = stream_.take(lengthWidth_);
        left_ = 24;
    }
    --left_;

    const bool usesGroupLength = stream_.take(1) != 0;
    const unsigned length = usesGroupLength ? groupLength_ : stream_.take(lengthWidth_);
    if (length == 0)
        return 0;
    const std::uint32_t code = stream_.take(length - 1) | std::uint32_t{1} << (length - 1);
    const auto magnitude = static_cast<std::int32_t>(code / 2);
    return code % 2 ? -magnitude : magnitude;
}

} // namespace qorin
