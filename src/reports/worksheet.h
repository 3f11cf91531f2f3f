// A table of texts, for a browser or for a spreadsheet.
//
//     WSSheet sheet(WSSheet::Html);
//     sheet.addLine({{"Brand"}, {"Revenue\nRank"}}); // the first line has the heads
//     sheet.addLine({{"Acme"}, {"1", "#c0ffc0"}});
//     sheet.takeText();
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

struct WSCell {
    WSCell(Str content, std::string_view color = {}) : text(std::move(content)), background(color) {}

    Str text;                    // where a line ends in it, a spreadsheet gets a blank
    std::string_view background; // as HTML has it; a spreadsheet shows none
};

class WSSheet {
public:
    enum Form { Html, TabDelimited };

    explicit WSSheet(Form form);

    void addLine(const std::vector<WSCell>& cells);
    // The whole page or text, for once.
    Str takeText();

private:
    void addRow(const std::vector<WSCell>& cells);

    const Form form_;
    Str text_;
    bool hasHeads_ = false;
};

} // namespace qorin
