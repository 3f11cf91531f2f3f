// Builds a shop of three bays, full of products, with nothing but statements.
#pragma once

#include <QString>

#include <functional>

// Runs a statement, and answers its result.
using Run = std::function<QString(const QString&)>;

// The labels of the products are written into the folder, where the player reads them.
void buildShop(const Run& run, const QString& folder);
