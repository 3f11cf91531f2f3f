#include "files/held_instances.h"

#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <unordered_map>

namespace qorin {

bool holdsTooMuch(const QorUniverse& universe)
{
    constexpr std::uint64_t Most = 1 << 24;
    std::unordered_map<const QorObject*, std::uint64_t> counts;
    const auto isNew = [&](const QorObject& object) { return !counts.contains(&object); };
    for (const QorObject& top : universe.objects) {
        if (!isNew(top))
            continue;
        for (const QorObject* const object : top.collect(isNew)) { // what is shown comes first
            std::uint64_t& count = counts[object];
            for (const SO& instance : object->getSOs())
                if (instance.getObject() && count <= Most)
                    count += 1 + counts.at(instance.getObject());
            if (count > Most)
                return true;
        }
    }
    return false;
}

} // namespace qorin
