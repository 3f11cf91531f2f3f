// The report of how much room each product has in a planogram: its facings, how many pieces these hold, and
// its share of the width of all.
#pragma once

#include "core/str.h"

namespace qorin {

class IQorinApplication;
class QorObject;

Str writePlanogramStatsReport(const QorObject& planogram);

// Asks the user for a file, and writes there what the view shows then.
void savePlanogramStatsReport(IQorinApplication& player);

} // namespace qorin
