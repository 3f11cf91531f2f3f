#include "reports/projects_report.h"

#include "plano/elements.h"
#include "plano/working_sets.h"
#include "reports/report_page.h"
#include "scene/qor_universe.h"

namespace qorin {

ProjectsReport::ProjectsReport(IQorinApplication& player, Subject subject)
    : ProjectsTour(player),
      subject_(subject)
{
    ask("SELECT REFERENCE FROM PRODUCT WHERE REFERENCE IS NOT NULL", [this](std::string_view answer) {
        while (!answer.empty())
            data_.addKnownReference(cutAt(answer, ','));
        begin();
    });
}

void ProjectsReport::visit(QorUniverse& project, const Str& name)
{
    for (const SO* const column : productColumnsOf(*project.firstTopObject())) {
        const PropertyMap& product = productInside(*column->getObject())->getProperties();
        if (const Str reference = product.get("reference"); !reference.empty())
            data_.addProduct(reference, product.get("name"), name);
    }
}

void ProjectsReport::finish()
{
    if (const Str path = askForReportFile(player_); !path.empty())
        saveReport(player_, path,
                   subject_ == AssignedProducts ? data_.writeAssignedProductsReport()
                                                : data_.writeEolProductsReport());
}

} // namespace qorin
