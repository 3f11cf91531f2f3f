#include "core/map_dico.h"

namespace qorin {

bool MapDico::add(std::string_view source, std::string_view image)
{
    if (!bySource_.emplace(source, elts_.size()).second)
        return false;
    byImage_.emplace(image, elts_.size());
    elts_.push_back({Str(source), Str(image)});
    return true;
}

Str MapDico::translate(std::string_view source) const
{
    if (const auto found = bySource_.find(source); found != bySource_.end())
        return elts_[found->second].imgStr;
    if (!defaultImg_.empty() || source.empty())
        return defaultImg_;
    return "[" + Str(source) + "]";
}

Str MapDico::findSource(std::string_view image) const
{
    const auto found = byImage_.find(image);
    return found == byImage_.end() ? Str() : elts_[found->second].srcStr;
}

} // namespace qorin
