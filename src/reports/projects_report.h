// Counts the products in all projects of the user, and writes a page about them where he wants it.
#pragma once

namespace qorin {

class IQorinApplication;

enum class ProjectsSubject { AssignedProducts, EolProducts };
void startProjectsReport(IQorinApplication& player, ProjectsSubject subject);

} // namespace qorin
