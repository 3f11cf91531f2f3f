#include "core/property_map.h"

#include <algorithm>

namespace qorin {

namespace {

bool isBefore(const std::pair<Str, Str>& pair, std::string_view key) { return pair.first < key; }

} // namespace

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
        pairs_.emplace_back(key, cutAt(text, ','));
    }
    std::ranges::stable_sort(pairs_, {}, &Pairs::value_type::first);
    const auto haveOneKey = [](const auto& a, const auto& b) { return a.first == b.first; };
    pairs_.erase(std::unique(pairs_.begin(), pairs_.end(), haveOneKey), pairs_.end());
}

PropertyMap::Pairs::const_iterator PropertyMap::find(std::string_view key) const
{
    const auto found = std::lower_bound(pairs_.begin(), pairs_.end(), key, isBefore);
    return found != pairs_.end() && found->first == key ? found : pairs_.end();
}

Str PropertyMap::get(std::string_view key) const
{
    const auto found = find(key);
    if (found == pairs_.end())
        return {};
    Str value = found->second;
    replaceChar(value, '`', ',');
    return value;
}

bool PropertyMap::has(std::string_view key, std::string_view value) const
{
    const auto found = find(key);
    if (found == pairs_.end())
        return value.empty();
    return std::equal(found->second.begin(), found->second.end(), value.begin(), value.end(),
                      [](char stored, char wanted) { return (stored == '`' ? ',' : stored) == wanted; });
}

std::string_view PropertyMap::getWord(std::string_view key) const
{
    const auto found = find(key);
    return found == pairs_.end() ? std::string_view() : found->second;
}

void PropertyMap::set(std::string_view key, std::string_view value)
{
    const auto place = std::lower_bound(pairs_.begin(), pairs_.end(), key, isBefore);
    if (place != pairs_.end() && place->first == key)
        place->second = toPropertyValue(value);
    else
        pairs_.emplace(place, key, toPropertyValue(value));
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
