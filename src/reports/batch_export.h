// Saves a picture of each project of the user, in the folder of his preferences.
#pragma once

#include "core/new_file_names.h"
#include "reports/projects_tour.h"

namespace qorin {

class BatchExport final : public ProjectsTour {
public:
    explicit BatchExport(IQorinApplication& player);

private:
    bool isReady(QorUniverse& project) override;
    void visit(QorUniverse& project, const Str& name) override;

    const Str folder_;
    NewFileNames names_;
};

} // namespace qorin
