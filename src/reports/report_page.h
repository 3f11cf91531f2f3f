// A report as planners hand it on: an HTML page with one table.
//
//     ReportPage page({"Reference", "Facings"});
//     page.addRow({"A1", "12"});
//     page.addNote("These projects cannot be read", {"Tea"}); // where it lacks something
//     saveReport(player, path, page.text());
//
// These are written so:
//
//     plano_report.h          "Plano SaveReport": what stands on which shelf
//     planogram_stats.h       "New Generation Report" in the menu: how much room each product has
//     projects_report.h       "Assigned Products Report" and its like: products in all projects of the user
#pragma once

#include "core/str.h"

#include <set>
#include <vector>

namespace qorin {

class IQorinApplication;

class ReportPage {
public:
    explicit ReportPage(const std::vector<Str>& columns);

    void addRow(const std::vector<Str>& cells);
    // Behind the table: what the page lacks, and of whom. Nothing where a list of names is empty.
    void addNote(std::string_view lack);
    void addNote(std::string_view lack, const std::set<Str>& names);
    Str text() const;

private:
    void add(const std::vector<Str>& cells, std::string_view before, std::string_view behind);

    Str rows_, notes_;
};

// Of products that only their references tell.
inline constexpr std::string_view NoDescription = "No model that can be read says what these products are";

// A text of a file, a model or a database as it stands in a page, where it is no markup.
Str escapeHtml(std::string_view text);

// What a page with one table begins with, up to its first row.
Str pageTop(std::string_view title);

// Where the user wants a report; empty when he wants none.
Str askForReportFile(IQorinApplication& player);

// The whole text or nothing. The error log tells when it cannot be written.
bool saveReport(IQorinApplication& player, const Str& path, std::string_view text);

} // namespace qorin
