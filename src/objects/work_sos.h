// A passing selection of instances in the order of a key: the bays of a shop from left to right, the shelves
// of a bay by height. It must not outlive a change that removes instances.
#pragma once

#include <algorithm>
#include <vector>

namespace qorin {

class SO;

struct WorkSO {
    SO* so;
    float key;
};

class WorkSOs {
public:
    // Before those of the same key.
    void insertSorted(SO& so, float key)
    {
        const auto place =
            std::lower_bound(elts_.begin(), elts_.end(), key,
                             [](const WorkSO& element, float value) { return element.key < value; });
        elts_.insert(place, {&so, key});
    }

    std::size_t count() const { return elts_.size(); }
    const WorkSO& operator[](std::size_t index) const { return elts_[index]; }
    auto begin() const { return elts_.begin(); }
    auto end() const { return elts_.end(); }

private:
    std::vector<WorkSO> elts_;
};

} // namespace qorin
