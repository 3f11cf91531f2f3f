#include "files/stream_items.h"

namespace qorin {

StreamItems::Iterator& StreamItems::Iterator::operator++()
{
    isAtEnd_ = true;
    ByteReader rest = rest_;
    const auto id = rest.readIfThere<std::uint16_t>();
    if (!id)
        return *this;
    item_.id = *id;
    std::size_t length = 0;
    if (item_.id >= StreamItem::FirstChunk) {
        const auto withItself = rest.readIfThere<std::uint32_t>();
        if (!withItself || *withItself < sizeof *withItself)
            return *this;
        length = *withItself - sizeof *withItself;
    } else {
        if (item_.id >= item_.valueSizes.size())
            return *this;
        length = item_.valueSizes[item_.id];
    }
    if (length > rest.left())
        return *this;
    item_.data = rest.take(length);
    rest_ = rest;
    isAtEnd_ = false;
    return *this;
}

} // namespace qorin
