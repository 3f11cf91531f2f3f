// A value that its copies share until one of them changes. So a copy of a large one costs nothing, and a copy
// that nobody changes takes no memory.
//
//     SharedValue<std::vector<Vect3>> points, before = points;
//     points.edit().push_back({1, 2, 3});   // `before` keeps what there was
//
// A reference from `edit` is good until the next copy is made. One thread at a time may change or copy values
// that share.
#pragma once

#include <memory>

namespace qorin {

template <class T>
class SharedValue {
public:
    const T& operator*() const { return *value_; }
    const T* operator->() const { return value_.get(); }

    bool isShared() const { return value_.use_count() > 1; }

    T& edit()
    {
        if (isShared())
            value_ = std::make_shared<T>(*value_);
        return *value_;
    }

    bool operator==(const SharedValue& other) const
    {
        return value_ == other.value_ || *value_ == *other.value_;
    }

private:
    std::shared_ptr<T> value_ = std::make_shared<T>();
};

} // namespace qorin
