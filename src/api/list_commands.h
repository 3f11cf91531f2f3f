// What every class has whose elements stand in a list with a current one, whatever keeps that list.
#pragma once

#include "api/commands.h"

namespace qorin {

inline Str success(bool well) { return well ? "1" : "0"; }

inline Str formatCount(std::size_t count) { return intToText(static_cast<std::int64_t>(count)); }

// "Delete" and its like. What removes an element answers whether it did or, for an inquiry, whether it could:
// an inquiry gets its answer without a report.
template <class Remove>
auto deletion(Remove remove, std::string_view word = "Delete")
{
    return TableEntry{CommandEntry(word), [=](Call& call, auto* element) {
                          if (!element && !call.isInquiryOnly())
                              call.reportNoCurrentElement();
                          call.result = success(element && remove(call, *element));
                      }};
}

// `list` and `getCurrent` answer the list and its current element for a call, `setCurrent` takes the call and
// the element or null.
template <class T, class GetList, class GetCurrent, class SetCurrent>
std::vector<Command<T>> listFunctions(GetList list, GetCurrent getCurrent, SetCurrent setCurrent)
{
    return {
        function("GetCount", [=](Call& call) { return formatCount(list(call).count()); }),
        function("GetCurrent", [=](Call& call) { return formatElement<T>(getCurrent(call), list(call)); }),
        function("SetCurrent element",
                 [=](Call& call) {
                     const std::optional<T*> element = parseElement(call, list(call));
                     if (element)
                         setCurrent(call, *element);
                     return success(element.has_value());
                 }),
    };
}

} // namespace qorin
