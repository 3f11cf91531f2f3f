#include "core/class_name.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>

namespace qorin {

Str className(const std::type_info& type)
{
    const std::unique_ptr<char, decltype(&std::free)> readable(
        abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), &std::free);
    Str name = readable ? readable.get() : type.name();
    for (const std::string_view space : {"qorin::", "(anonymous namespace)::"})
        for (auto at = name.find(space); at != Str::npos; at = name.find(space, at))
            name.erase(at, space.size());
    return name;
}

} // namespace qorin
