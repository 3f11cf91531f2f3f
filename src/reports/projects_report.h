// Counts the products in all projects of the user, and writes a page about them where he wants it.
#pragma once

#include "reports/products_across_projects.h"
#include "reports/projects_tour.h"

namespace qorin {

class ProjectsReport final : public ProjectsTour {
public:
    enum Subject { AssignedProducts, EolProducts };
    ProjectsReport(IQorinApplication& player, Subject subject);

private:
    void visit(QorUniverse& project, const Str& name) override;
    void finish() override;

    const Subject subject_;
    ProductsAcrossProjects data_;
};

} // namespace qorin
