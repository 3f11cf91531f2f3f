// A function that keeps a few plain values: pointers to members, numbers, addresses.
//
//     SmallFunction<int(int)> add = [amount](int value) { return value + amount; };
//
// The tables of commands hold hundreds of them. Copying one copies bytes, so a table takes little code; a
// std::function would bring code of its own for each, to copy it and to destroy it.
#pragma once

#include <cstddef>
#include <functional>
#include <new>
#include <type_traits>

namespace qorin {

// `Capacity` counts the pointers that it can keep.
template <class Signature, std::size_t Capacity = 4>
class SmallFunction;

template <class Result, class... Arguments, std::size_t Capacity>
class SmallFunction<Result(Arguments...), Capacity> {
public:
    SmallFunction() = default;

    template <class F>
    requires std::is_invocable_r_v<Result, const F&, Arguments...> SmallFunction(F function)
        : call_([](const std::byte* kept, Arguments... arguments) -> Result {
              return std::invoke(*std::launder(reinterpret_cast<const F*>(kept)),
                                 std::forward<Arguments>(arguments)...);
          })
    {
        static_assert(std::is_trivially_copyable_v<F> && std::is_trivially_destructible_v<F>);
        static_assert(sizeof(F) <= sizeof kept_ && alignof(F) <= alignof(void*));
        new (kept_) F(function);
    }

    explicit operator bool() const { return call_; }
    Result operator()(Arguments... arguments) const
    {
        return call_(kept_, std::forward<Arguments>(arguments)...);
    }

private:
    alignas(void*) std::byte kept_[Capacity * sizeof(void*)] = {};
    Result (*call_)(const std::byte*, Arguments...) = nullptr;
};

} // namespace qorin
