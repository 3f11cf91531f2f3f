#include "files/stream_items.h"

namespace qorin {

StreamItems::Iterator& StreamItems::Iterator::operator++()
{
    isAtEnd_ = true;
    const auto id = rest_.readIfThere<std::uint16_t>();
    if (!id)
        return *this;
    item_.id = *id;
    std::size_t length = 0;
    if (item_.id >= StreamItem::FirstChunk) {
        const auto withItself = rest_.readIfThere<std::uint32_t>();
        if (!withItself || *withItself < sizeof *withItself)
            return *this;
        length = *withItself - sizeof *withItself;
    } else {
        if (item_.id >= item_.valueSizes.size())
            return *this;
        length = item_.valueSizes[item_.id];
    }
    if (length > rest_.left())
        return *this;
    item_.data = rest_.take(length);
    isAtEnd_ = false;
    return *this;
}

} // namespace qorin
