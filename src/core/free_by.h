// Frees what a C library has made: std::unique_ptr<CURL, FreeBy<curl_easy_cleanup>>.
#pragma once

#include <type_traits>

namespace qorin {

template <auto Function>
struct FreeBy {
    template <class T>
    void operator()(T* object) const
    {
        if constexpr (std::is_invocable_v<decltype(Function), T*>)
            Function(object);
        else
            Function(&object); // which is to become null
    }
};

} // namespace qorin
