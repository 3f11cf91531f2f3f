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
    product.projects.insert(project);
    ++product.facings;
}

Str ProductsAcrossProjects::writeAssignedProductsReport() const
{
    ReportPage page({"Reference", "Facings"});
    for (const auto& [reference, facings] : knownReferences_)
        page.addRow({reference, intToText(facings)});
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
    return page.text();
}

} // namespace qorin
