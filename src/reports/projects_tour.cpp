#include "reports/projects_tour.h"

#include "core/numbers.h"
#include "core/sql_text.h"
#include "files/model_files.h"
#include "plano/planogram.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"

namespace qorin {

void ProjectsTour::begin()
{
    const Planogram& planogram = *player_.getPlanogram();
    ask("SELECT CAST(ID AS varchar(10)) + '/' + NAME AS PROJREF FROM PROJECT WHERE OWNER_NAME=" +
            sqlQuote(planogram.userName),
        [this, pattern = planogram.prefs->filenamesPattern](std::string_view answer) {
            NumberedNameList projects;
            projects.addMatching(answer, pattern);
            projects_ = projects.getEntries();
            goOn([this] { askForNext(); });
        });
}

void ProjectsTour::askForNext()
{
    if (next_ == projects_.size()) {
        waiting_.reset();
        return finish();
    }
    const NumberedNameList::Entry& project = projects_[next_++];
    ask("SELECT DATA FROM PROJECT WHERE ID=" + intToText(project.number),
        [this, name = project.name](std::string_view model) { read(name, model); });
}

void ProjectsTour::read(const Str& name, std::string_view model)
{
    const std::shared_ptr<QorUniverse> project = loadModelFromBase64(model, player_.getModelPlaces());
    if (project && project->firstTopObject())
        return visitWhenReady(project, name);
    player_.log("The project \"" + name + "\" cannot be read");
    goOn([this] { askForNext(); });
}

void ProjectsTour::visitWhenReady(const std::shared_ptr<QorUniverse>& project, const Str& name)
{
    constexpr int Pause = 50; // milliseconds
    if (!isReady(*project))
        return goOn([this, project, name] { visitWhenReady(project, name); }, Pause);
    visit(*project, name);
    goOn([this] { askForNext(); });
}

} // namespace qorin
