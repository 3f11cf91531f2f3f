// Turns a list of products from a spreadsheet into statements for the host's product database. There are tabs
// between the columns; the first line has their names, in any order and letter case.
#pragma once

#include "core/str.h"

#include <string_view>
#include <vector>

namespace qorin {

struct ProductInsertion {
    Str reference;
    Str statement;
};

struct ProductList {
    std::vector<ProductInsertion> products;
    std::vector<int> unreadLines; // numbers of those that lack something or have no number where one belongs
};

// For the user who has chosen a list of something else.
inline constexpr std::string_view NeededColumns = "REFERENCE, BRAND, PRODUCTLINE, NAME, WIDTH, DEPTH, HEIGHT";

ProductList readProductList(std::string_view text);

} // namespace qorin
