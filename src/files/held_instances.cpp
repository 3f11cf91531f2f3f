#include "files/held_instances.h"

#include "objects/qor_object.h"
#include "scene/qor_universe.h"

#include <unordered_map>

namespace qorin {

namespace {

class HeldInstances {
public:
    bool areTooMany(const QorUniverse& universe)
    {
        return std::any_of(universe.objects.begin(), universe.objects.end(),
                           [this](const QorObject& object) { return count(object) > Most; });
    }

private:
    static constexpr std::uint64_t Most = 1 << 24;

    // In a file, what is shown comes first. In the models inside it may be anywhere.
    std::uint64_t count(const QorObject& object)
    {
        for (const SO& instance : object.getSOs())
            if (instance.getObject() && !counts_.contains(instance.getObject()))
                for (const QorObject* held : instance.getObject()->getContents())
                    counts_[held] = sum(*held);
        return counts_[&object] = sum(object);
    }

    std::uint64_t sum(const QorObject& object) const
    {
        std::uint64_t sum = 0;
        for (const SO& instance : object.getSOs())
            if (instance.getObject() && sum <= Most)
                sum += 1 + counts_.at(instance.getObject());
        return sum;
    }

    std::unordered_map<const QorObject*, std::uint64_t> counts_;
};

} // namespace

bool holdsTooMuch(const QorUniverse& universe) { return HeldInstances().areTooMany(universe); }

} // namespace qorin
