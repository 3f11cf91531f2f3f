// Instances that are to hang on others, as a file or a snapshot says.
//
// Whoever hangs is told of each move of what it hangs on. So the highest ones are hung up first, or long
// chains would take for ever.
#pragma once

#include "scene/so.h"

#include <unordered_map>
#include <vector>

namespace qorin {

struct Hanger {
    SO *child, *parent = nullptr;
    ParentHookReference* parentHook = nullptr;
    ChildHookReference* childHook = nullptr;

    bool isWhole() const { return child && parent && parentHook && childHook; }
};

class Hangers {
public:
    // An instance hangs in one place. What else a file says of it is damaged, and so is what lacks an end.
    void add(const Hanger& hanger);
    void attach();

private:
    struct Entry {
        Hanger hanger;
        bool isDone = false;
    };
    Entry* find(const SO& child);

    std::vector<Entry> entries_;
    std::unordered_map<const SO*, std::size_t> places_;
};

} // namespace qorin
