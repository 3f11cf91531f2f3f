// A small dictionary of names: the former ones of commands and mouse tools, the codes of products. Every
// source has one image; an image may belong to several sources.
#pragma once

#include "core/str.h"

#include <map>
#include <vector>

namespace qorin {

struct MapElt {
    Str srcStr;
    Str imgStr;
};

class MapDico {
public:
    // The default stands for the image of every source that is not in the dictionary.
    explicit MapDico(Str defaultImg = {}) : defaultImg_(std::move(defaultImg)) {}

    // False, and nothing changes, when the source has an image already.
    bool add(std::string_view source, std::string_view image);

    bool contains(std::string_view source) const { return bySource_.find(source) != bySource_.end(); }

    // Without an image or a default, the source comes back in square brackets, so that what is missing shows.
    Str translate(std::string_view source) const;

    // Of several sources with that image, the first one added; empty when there is none.
    Str findSource(std::string_view image) const;

    // In the order of their adding.
    const std::vector<MapElt>& elts() const { return elts_; }

private:
    using Index = std::map<Str, std::size_t, std::less<>>;

    Str defaultImg_;
    std::vector<MapElt> elts_;
    Index bySource_;
    Index byImage_;
};

} // namespace qorin
