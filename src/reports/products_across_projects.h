// How often each product stands in the projects of a planner, and which of those products the database does
// not know any more.
#pragma once

#include "core/encoding.h"

#include <map>
#include <set>

namespace qorin {

class ReportPage;

struct UnknownProduct {
    Str name; // the first one met that is not empty
    std::set<Str> projects = {};
    int facings = 0;
};

class ProductsAcrossProjects {
public:
    void addKnownReference(std::string_view reference) { knownReferences_.try_emplace(Str(reference)); }

    // One column of a product in a project.
    void addProduct(const Str& reference, const Str& name, const Str& project);
    // So many there are, and some of them cannot be read, or only in part.
    void setProjectCount(std::size_t count) { projectCount_ = count; }
    void addUnreadProject(const Str& project) { unreadProjects_.insert(project); }

    // The pages: how many columns there are of each known product, and where the unknown ones stand. Each
    // says at its end what it lacks.
    Str writeAssignedProductsReport() const;
    Str writeEolProductsReport() const;

private:
    void addNotesTo(ReportPage& page) const;

    std::map<Str, int, LessIgnoringCase> knownReferences_;
    std::map<Str, UnknownProduct, LessIgnoringCase> unknownProducts_;
    std::size_t projectCount_ = 0;
    std::set<Str> unreadProjects_;
};

} // namespace qorin
