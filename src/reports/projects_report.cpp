#include "reports/projects_report.h"

#include "plano/elements.h"
#include "plano/host_database.h"
#include "plano/planogram.h"
#include "plano/working_sets.h"
#include "reports/products_across_projects.h"
#include "reports/projects_tour.h"
#include "reports/report_page.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"

namespace qorin {

namespace {

class ProjectsReport final : public ProjectsTour {
public:
    ProjectsReport(IQorinApplication& player, ProjectsSubject subject)
        : ProjectsTour(player),
          subject_(subject)
    {
        ask("SELECT REFERENCE FROM PRODUCT WHERE REFERENCE IS NOT NULL", [this](std::string_view answer) {
            while (!answer.empty())
                data_.addKnownReference(cutValue(answer));
            begin();
        });
    }

private:
    bool isWanted(const std::vector<Project>& projects) override
    {
        data_.setProjectCount(projects.size());
        return true;
    }

    void noteIncomplete(const Project& project) override { data_.addUnreadProject(project.name); }

    void visit(QorUniverse& universe, const Project& project) override
    {
        for (const SO* const column : productColumnsOf(*universe.firstTopObject())) {
            const PropertyMap& product = productInside(*column->getObject())->getProperties();
            if (const Str reference = product.get("reference"); !reference.empty())
                data_.addProduct(reference, product.get("name"), project.name);
        }
    }

    void finish() override
    {
        if (const Str path = askForReportFile(player_); !path.empty())
            saveReport(player_, path,
                       subject_ == ProjectsSubject::AssignedProducts ? data_.writeAssignedProductsReport()
                                                                     : data_.writeEolProductsReport());
    }

    const ProjectsSubject subject_;
    ProductsAcrossProjects data_;
};

} // namespace

void startProjectsReport(IQorinApplication& player, ProjectsSubject subject)
{
    if (player.getPlanogram())
        player.getDatabase().dialogues.start(DBDialogues::ProductsReport,
                                             std::make_unique<ProjectsReport>(player, subject));
}

} // namespace qorin
