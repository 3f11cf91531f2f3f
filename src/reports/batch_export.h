// Saves a picture of each project of the user, in the folder of his preferences.
#pragma once

namespace qorin {

class IQorinApplication;

// Does nothing before he has chosen one.
void startBatchExport(IQorinApplication& player);

} // namespace qorin
