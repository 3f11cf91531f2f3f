// A table of texts, for a browser or for a spreadsheet.
//
//     WSSheet sheet(WSSheet::Html);
//     sheet.addLine({{"Brand"}, {"Revenue"}});      // the first line has the heads
//     sheet.addLine({{"Acme"}, {"12.50", "#c0ffc0"}});
//     sheet.text();
//
// Texts stand in it as they are, since hosts put markup into them.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

struct WSCell {
    Str text;
    std::string_view background = {}; // a colour as HTML has it; a spreadsheet shows none
};

class WSSheet {
public:
    enum Form { Html, TabDelimited };

    explicit WSSheet(Form form) : form_(form) {}

    void addLine(const std::vector<WSCell>& cells);
    Str text() const;

private:
    void addRow(const std::vector<WSCell>& cells);

    const Form form_;
    Str lines_;
};

} // namespace qorin
