#include "reports/worksheet.h"

#include "reports/report_page.h"

#include <utility>

namespace qorin {

WSSheet::WSSheet(Form form) : form_(form), text_(form == Html ? pageTop("Gondolux Assortment Analysis") : "")
{
}

void WSSheet::addLine(const std::vector<WSCell>& cells)
{
    if (form_ == Html)
        return addRow(cells);
    Str line;
    for (const WSCell& cell : cells)
        line.append(&cell == &cells.front() ? "" : "\t").append(cell.text);
    replaceChar(line, '\n', ' ');
    text_ += line + '\n';
}

void WSSheet::addRow(const std::vector<WSCell>& cells)
{
    const bool isHead = !std::exchange(hasHeads_, true);
    const std::string_view tag = isHead ? "th" : "td";
    text_ += "<tr>\n";
    for (const WSCell& cell : cells) {
        text_.append("  <").append(tag);
        if (!cell.background.empty())
            text_.append(" style=background-color:").append(cell.background);
        text_.append(">").append(escapeHtml(cell.text)).append("</").append(tag).append(">\n");
    }
    text_ += "</tr>\n";
}

Str WSSheet::takeText()
{
    if (form_ == Html)
        text_ += "</table>\n\n</body>\n";
    return std::move(text_);
}

} // namespace qorin
