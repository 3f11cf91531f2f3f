// The property strings that scene elements carry: 'colour=red,note=two words', pairs of a key and a value.
//
// A PropertyMap lives for one reading or one change of such a text:
//     PropertyMap properties(element.properties());
//     properties.set("Name", name);
//     element.setProperties(properties.toText());
// Keys are told apart by letter case, and blanks belong to keys and values.
#pragma once

#include "core/str.h"

#include <utility>
#include <vector>

namespace qorin {

// A value as such a text holds it, for those who write one in an order of their own: a comma would end the
// pair, so a backquote stands for it. Hence a backquote comes back as a comma.
Str toPropertyValue(std::string_view value);

class PropertyMap {
public:
    // The first of several equal keys counts. What has no "=" belongs to the next key, and is dropped at the
    // end.
    explicit PropertyMap(std::string_view text);

    // Empty when the key is absent: an empty value and none look the same.
    Str get(std::string_view key) const;
    // Whether `get` would answer this value. Costs no copy of it, for those who ask thousands of elements.
    bool has(std::string_view key, std::string_view value) const;
    // For words of the system itself, which hold no comma.
    std::string_view getWord(std::string_view key) const;
    void set(std::string_view key, std::string_view value);

    // The pairs in the byte order of their keys.
    Str toText() const;

private:
    // Values as toPropertyValue makes them. By their keys, and in one piece of memory: a planogram asks ten
    // thousand elements for each step of a drag.
    using Pairs = std::vector<std::pair<Str, Str>>;
    Pairs pairs_;

    Pairs::const_iterator find(std::string_view key) const;
};

} // namespace qorin
