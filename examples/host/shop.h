// Builds a shop of three bays, full of products, with nothing but statements.
#pragma once

#include "products.h"

// The labels of the products are written into the folder, where the player reads them.
void buildShop(const Run& run, const QString& folder);
