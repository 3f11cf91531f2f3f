#include "files/model_places.h"

#include "core/addresses.h"

namespace qorin {

namespace {

Str movedTo(const Str& folder, const Str& place, const Str& from)
{
    return place.starts_with(from) ? folder + place.substr(from.size()) : place;
}

} // namespace

Str ModelPlaces::withUser(const Str& place) const
{
    return movedTo(folder, place, qorin::withoutUser(folder));
}

Str ModelPlaces::withoutUser(const Str& place) const
{
    return movedTo(qorin::withoutUser(folder), place, folder);
}

} // namespace qorin
