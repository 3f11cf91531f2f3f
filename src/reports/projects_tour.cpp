#include "reports/projects_tour.h"

#include "core/numbers.h"
#include "core/sql_text.h"
#include "files/incomplete_files.h"
#include "plano/planogram.h"
#include "platform/input_devices.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/model_opening.h"

namespace qorin {

void ProjectsTour::begin()
{
    const Planogram& planogram = *player_.getPlanogram();
    // A name that is null would make the whole value null.
    ask("SELECT CAST(ID AS varchar(10)) + '/' + COALESCE(NAME, '') AS PROJREF FROM PROJECT WHERE "
        "OWNER_NAME=" +
            sqlQuote(planogram.userName),
        [this, pattern = planogram.prefs->projectNamePattern](std::string_view answer) {
            NumberedNameList projects;
            projects.addMatching(answer, pattern);
            projects_ = projects.getEntries();
            for (Project& project : projects_)
                if (project.name.empty())
                    project.name = "Project " + intToText(project.number);
            if (isWanted(projects_))
                goOn([this] { askForNext(); });
        });
}

void ProjectsTour::askForNext()
{
    if (next_ == projects_.size()) {
        waiting_.reset();
        return finish();
    }
    const Project& project = projects_[next_++];
    ask("SELECT DATA FROM PROJECT WHERE ID=" + intToText(project.number),
        [this, project](std::string_view model) { read(project, model); });
}

void ProjectsTour::read(const Project& project, std::string_view model)
{
    const std::shared_ptr<QorUniverse> universe = readModelText(player_, model);
    const bool isThere = universe && universe->firstTopObject();
    if (!isThere || findLoss(model) == Loss::Damage)
        noteIncomplete(project);
    if (isThere)
        return visitWhenReady(universe, project);
    player_.log("The project \"" + project.name + "\" cannot be read");
    goOn([this] { askForNext(); });
}

void ProjectsTour::visitWhenReady(const std::shared_ptr<QorUniverse>& universe, const Project& project)
{
    constexpr int Pause = 50, Silence = 1000; // milliseconds
    const double now = inputDevices().milliseconds(), span = now - std::exchange(lastLook_, now);
    if (!isReady(*universe)) {
        const bool isSilent = QorPicture::getSilence() > Silence;
        patience_ -= isSilent ? span : 0;
        if (!isSilent || patience_ > 0)
            return goOn([this, universe, project] { visitWhenReady(universe, project); }, Pause);
        player_.log("The project \"" + project.name + "\" lacks pictures that have not come");
    }
    visit(*universe, project);
    goOn([this] { askForNext(); });
}

} // namespace qorin
