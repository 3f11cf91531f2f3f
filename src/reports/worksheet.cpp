#include "reports/worksheet.h"

#include "reports/report_page.h"

namespace qorin {

void WSSheet::addLine(const std::vector<WSCell>& cells)
{
    if (form_ == Html)
        return addRow(cells);
    for (const WSCell& cell : cells)
        lines_.append(&cell == &cells.front() ? "" : "\t").append(cell.text);
    lines_ += '\n';
}

void WSSheet::addRow(const std::vector<WSCell>& cells)
{
    const std::string_view tag = lines_.empty() ? "th" : "td";
    lines_ += "<tr>\n";
    for (const WSCell& cell : cells) {
        lines_.append("  <").append(tag);
        if (!cell.background.empty())
            lines_.append(" style=background-color:").append(cell.background);
        lines_.append(">").append(cell.text).append("</").append(tag).append(">\n");
    }
    lines_ += "</tr>\n";
}

Str WSSheet::text() const
{
    if (form_ == TabDelimited)
        return lines_;
    return pageTop("Gondolux Assortment Analysis").append(lines_).append("</table>\n\n</body>\n");
}

} // namespace qorin
