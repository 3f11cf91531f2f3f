#include "core/property_map.h"

#include <algorithm>

namespace qorin {

Str toPropertyValue(std::string_view value)
{
    Str stored(value);
    replaceChar(stored, ',', '`');
    return stored;
}

PropertyMap::PropertyMap(std::string_view text)
{
    while (text.find('=') != std::string_view::npos) {
        const std::string_view key = cutAt(text, '=');
        pairs_.emplace(key, cutAt(text, ','));
    }
}

Str PropertyMap::get(std::string_view key) const
{
    const auto found = pairs_.find(key);
    if (found == pairs_.end())
        return {};
    Str value = found->second;
    replaceChar(value, '`', ',');
    return value;
}

bool PropertyMap::has(std::string_view key, std::string_view value) const
{
    const auto found = pairs_.find(key);
    if (found == pairs_.end())
        return value.empty();
    return std::equal(found->second.begin(), found->second.end(), value.begin(), value.end(),
                      [](char stored, char wanted) { return (stored == '`' ? ',' : stored) == wanted; });
}

void PropertyMap::set(std::string_view key, std::string_view value)
{
    pairs_.insert_or_assign(Str(key), toPropertyValue(value));
}

Str PropertyMap::toText() const
{
    Str text;
    for (const auto& [key, value] : pairs_) {
        if (!text.empty())
            text += ',';
        text.append(key).append("=").append(value);
    }
    return text;
}

} // namespace qorin
