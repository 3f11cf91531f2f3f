// Builds a shop of one bay with three shelves and products on them, with nothing but statements.
#pragma once

#include <QString>

#include <functional>

// Runs a statement, and answers its result.
using Run = std::function<QString(const QString&)>;

void buildShop(const Run& run);
