// How often each product stands in the projects of a planner, and which of those products the database does
// not know any more.
#pragma once

#include "core/encoding.h"

#include <map>
#include <set>

namespace qorin {

struct UnknownProduct {
    Str name; // the first one met
    std::set<Str> projects = {};
    int facings = 0;
};

class ProductsAcrossProjects {
public:
    void addKnownReference(std::string_view reference) { knownReferences_.try_emplace(Str(reference)); }

    // One column of a product in a project.
    void addProduct(const Str& reference, const Str& name, const Str& project);

    // The pages: how many columns there are of each known product, and where the unknown ones stand.
    Str writeAssignedProductsReport() const;
    Str writeEolProductsReport() const;

private:
    std::map<Str, int, LessIgnoringCase> knownReferences_;
    std::map<Str, UnknownProduct, LessIgnoringCase> unknownProducts_;
};

} // namespace qorin
