#include "scene/multiverse.h"

#include "core/addresses.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

template <class Condition>
const QorUniRef* findFirst(const std::list<QorUniRef>& uniRefs, Condition condition)
{
    const auto found = std::find_if(uniRefs.begin(), uniRefs.end(), condition);
    return found == uniRefs.end() ? nullptr : &*found;
}

bool isCurrent(const QorUniRef& uniRef)
{
    return uniRef.file == findVersion(uniRef.universe->getRemoteFileName());
}

bool areAllCurrentInside(QorUniverse& universe)
{
    return std::ranges::all_of(universe.withAllInside(), [](const QorUniverse* each) {
        return std::ranges::all_of(each->multiverse.getUniRefs(), isCurrent);
    });
}

} // namespace

QorMultiverse::QorMultiverse(Refresher& universe) : universe_(universe) {}
QorMultiverse::~QorMultiverse() = default;

QorUniRef& QorMultiverse::add(std::shared_ptr<QorUniverse> universe, std::string_view name, int value,
                              const std::optional<FileVersion>& file)
{
    universe_.touch();
    FileVersion version = file ? *file : findVersion(universe->getRemoteFileName());
    return uniRefs_.emplace_back(QorUniRef{std::move(universe), Str(name), value, false, std::move(version)});
}

const QorUniRef* QorMultiverse::findByName(std::string_view name) const
{
    return findFirst(uniRefs_,
                     [&](const QorUniRef& uniRef) { return uniRef.name == name && !uniRef.isMissing; });
}

const QorUniRef* QorMultiverse::findByValue(int value) const
{
    return findFirst(uniRefs_, [&](const QorUniRef& uniRef) { return uniRef.value == value; });
}

const QorUniRef* QorMultiverse::findByFile(const Str& place) const
{
    const FileVersion file = findVersion(withoutUser(place));
    return findFirst(uniRefs_, [&](const QorUniRef& uniRef) {
        return uniRef.file == file && !uniRef.isMissing && areAllCurrentInside(*uniRef.universe);
    });
}

int QorMultiverse::indexOf(const QorUniverse& universe) const
{
    int index = 0;
    for (const QorUniRef& uniRef : uniRefs_) {
        if (uniRef.universe.get() == &universe)
            return index;
        ++index;
    }
    return -1;
}

void QorMultiverse::bringBack(const std::list<QorUniRef>& before)
{
    auto next = uniRefs_.begin();
    for (const QorUniRef& model : before) {
        const auto known = std::find_if(
            next, uniRefs_.end(), [&](const QorUniRef& uniRef) { return uniRef.universe == model.universe; });
        if (known == uniRefs_.end())
            uniRefs_.insert(next, model);
        else if (known == next)
            ++next;
        else
            uniRefs_.splice(next, uniRefs_, known);
    }
}

// They stand behind those of before.
void QorMultiverse::removeAllBut(const std::list<QorUniRef>& before)
{
    if (uniRefs_.size() <= before.size())
        return;
    uniRefs_.erase(std::next(uniRefs_.begin(), static_cast<std::ptrdiff_t>(before.size())), uniRefs_.end());
    universe_.touch();
}

} // namespace qorin
