#include "scene/multiverse.h"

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

} // namespace

QorMultiverse::QorMultiverse(Refresher& universe) : universe_(universe) {}
QorMultiverse::~QorMultiverse() = default;

QorUniRef& QorMultiverse::add(std::shared_ptr<QorUniverse> universe, std::string_view name, int value)
{
    universe_.touch();
    return uniRefs_.emplace_back(QorUniRef{std::move(universe), Str(name), value});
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

void QorMultiverse::adoptFrom(QorMultiverse& other) { uniRefs_.splice(uniRefs_.end(), other.uniRefs_); }

void QorMultiverse::removeUnused()
{
    std::erase_if(uniRefs_, [](const QorUniRef& uniRef) {
        const auto lists = uniRef.universe->lists();
        return std::none_of(lists.begin(), lists.end(),
                            [](const UniListBase* list) { return list->isUsedElsewhere(); });
    });
}

} // namespace qorin
