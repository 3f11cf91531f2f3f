// Plans a shop of three bays: products stand on shelves and on each other, and hang on pegs.
#pragma once

#include "products.h"

// Leaves the player in planogram mode.
void buildPlanogram(const Run& run, const QString& folder);
