#include "reports/report_page.h"

#include "os/files.h"
#include "platform/file_dialog.h"
#include "workspace/i_qorin_application.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr std::string_view EndOfTable = "</table>\n", Bottom = R"(
</body>
</html>
)";

} // namespace

ReportPage::ReportPage(const std::vector<Str>& columns) { add(columns, "<b>", "</b>"); }

void ReportPage::addRow(const std::vector<Str>& cells) { add(cells, "", ""); }

void ReportPage::add(const std::vector<Str>& cells, std::string_view before, std::string_view behind)
{
    rows_ += "<tr>\n";
    for (const Str& cell : cells)
        rows_.append("  <td>").append(before).append(escapeHtml(cell)).append(behind).append("</td>\n");
    rows_ += "</tr>\n";
}

void ReportPage::addNote(std::string_view lack)
{
    notes_.append("<p>").append(escapeHtml(lack)).append("</p>\n");
}

void ReportPage::addNote(std::string_view lack, const std::set<Str>& names)
{
    Str list;
    for (const Str& name : names)
        list.append(list.empty() ? ": " : ", ").append(name);
    if (!list.empty())
        addNote(Str(lack) + list);
}

Str ReportPage::text() const
{
    return pageTop("Gondolux Report").append(rows_).append(EndOfTable).append(notes_).append(Bottom);
}

Str escapeHtml(std::string_view text)
{
    Str escaped;
    for (const char c : text) {
        if (c == '<')
            escaped += "&lt;";
        else if (c == '&')
            escaped += "&amp;";
        else if (c == '\n')
            escaped += "<br>";
        else
            escaped += c;
    }
    return escaped;
}

Str pageTop(std::string_view title)
{
    constexpr std::string_view BeforeTitle = R"(<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 4.0 Transitional//EN">

<html>
<head>
<title>)",
                               BehindTitle = R"(</title>
</head>

<body>

<table border="1" cellspacing="2" cellpadding="2">
)";
    return Str(BeforeTitle).append(title).append(BehindTitle);
}

Str askForReportFile(IQorinApplication& player) { return player.askForFile({"Save As", {{"HTML", "html"}}}); }

bool saveReport(IQorinApplication& player, const Str& path, std::string_view text)
{
    // Or a browser that gets the page from a server, and some spreadsheets, would spoil the accents.
    const bool isAscii = std::none_of(text.begin(), text.end(), [](char c) { return c & 0x80; });
    constexpr std::string_view Utf8Mark = "\xEF\xBB\xBF";
    const bool isWritten = writeWholeFile(path, isAscii ? text : Str(Utf8Mark).append(text));
    if (!isWritten)
        player.log("The report \"" + path + "\" cannot be written");
    return isWritten;
}

} // namespace qorin
