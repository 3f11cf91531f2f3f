// File names made of what a database or a list calls things. Such a name may hold a way out of the folder, or
// characters that some file system refuses, and two things may have the same one.
//
//     NewFileNames names;
//     names.make("Tea/Coffee");    // Tea_Coffee
//     names.make("Tea:Coffee");    // Tea_Coffee 2
#pragma once

#include "core/str.h"

#include <set>

namespace qorin {

class NewFileNames {
public:
    // Without an extension. No longer than leaves room for one, and for a few words before it.
    Str make(std::string_view name);

private:
    std::set<Str> taken_; // in small letters, which some file systems do not tell from capitals
};

} // namespace qorin
