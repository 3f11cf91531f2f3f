// The report of what stands on which shelf: a row for each product, bay after bay, from the highest shelf
// down and then what hangs on pegs. Products that hang on no bay are not in it.
//
// Each is a whole page. Without a planogram it has only the names of its columns.
#pragma once

#include "core/str.h"

namespace qorin {

class IQorinApplication;
class QorObject;

Str writeBrandTable(const QorObject* planogram);
// With the units that each of three stores has.
Str writeStoreUnitsTable(const QorObject* planogram);

// Asks the user for a file, and writes there the one that the host wants. False when it is not there then.
bool savePlanoReport(IQorinApplication& player);

} // namespace qorin
