#include "reports/products_across_projects.h"

#include "core/numbers.h"
#include "reports/report_page.h"

namespace qorin {

void ProductsAcrossProjects::addProduct(const Str& reference, const Str& name, const Str& project)
{
    if (const auto known = knownReferences_.find(reference); known != knownReferences_.end()) {
        ++known->second;
        return;
    }
    UnknownProduct& product = unknownProducts_.try_emplace(reference, UnknownProduct{name}).first->second;
    if (product.name.empty())
        product.name = name;
    product.projects.insert(project);
    ++product.facings;
}

// A database that has failed answers nothing, too.
void ProductsAcrossProjects::addNotesTo(ReportPage& page) const
{
    if (knownReferences_.empty())
        page.addNote("The database has named no products.");
    if (projectCount_ == 0)
        page.addNote("The database has named no projects.");
    // Their references are but the names of files, and may be wrong.
    std::set<Str> undescribed;
    for (const auto& [reference, product] : unknownProducts_)
        if (product.name.empty())
            undescribed.insert(reference);
    page.addNote(NoDescription, undescribed);
    page.addNote("These projects cannot be read, or only in part, and may have more products",
                 unreadProjects_);
}

Str ProductsAcrossProjects::writeAssignedProductsReport() const
{
    ReportPage page({"Reference", "Facings"});
    for (const auto& [reference, facings] : knownReferences_)
        page.addRow({reference, intToText(facings)});
    addNotesTo(page);
    return page.text();
}

Str ProductsAcrossProjects::writeEolProductsReport() const
{
    ReportPage page({"Reference", "Description", "Project(s)", "Facings"});
    for (const auto& [reference, product] : unknownProducts_) {
        Str projects;
        for (const Str& project : product.projects)
            projects.append(projects.empty() ? "" : ",").append(project);
        page.addRow({reference, product.name, projects, intToText(product.facings)});
    }
    addNotesTo(page);
    return page.text();
}

} // namespace qorin
