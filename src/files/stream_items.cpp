#include "files/stream_items.h"

namespace qorin {

StreamItems::Iterator& StreamItems::Iterator::operator++()
{
    const auto read = [&]<class Number>(Number& number) {
        if (rest_.size() < sizeof number)
            return false;
        std::memcpy(&number, rest_.data(), sizeof number);
        rest_ = rest_.subspan(sizeof number);
        return true;
    };
    isAtEnd_ = true;
    if (!read(item_.id))
        return *this;
    std::size_t length = 0;
    if (item_.id >= StreamItem::FirstChunk) {
        std::uint32_t withItself = 0;
        if (!read(withItself) || withItself < sizeof withItself)
            return *this;
        length = withItself - sizeof withItself;
    } else {
        if (item_.id >= item_.valueSizes.size())
            return *this;
        length = item_.valueSizes[item_.id];
    }
    if (length > rest_.size())
        return *this;
    item_.data = rest_.first(length);
    rest_ = rest_.subspan(length);
    isAtEnd_ = false;
    return *this;
}

} // namespace qorin
