// Names with their numbers in the host's database, as that answers them: "12/North store,7/Shop, Berlin". Of
// these, the list takes up those that match a pattern.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

class NumberedNameList {
public:
    struct Entry {
        int number;
        Str name;
        bool operator==(const Entry&) const = default;
    };

    // See core/wildcard.h for the pattern.
    void addMatching(std::string_view text, std::string_view pattern);
    void addIfMatches(int number, std::string_view name, std::string_view pattern);

    const std::vector<Entry>& getEntries() const { return entries_; }

private:
    std::vector<Entry> entries_;
};

} // namespace qorin
