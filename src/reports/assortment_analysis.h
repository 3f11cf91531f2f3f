// Shows the planner which products earn their place on the shelves. He chooses a file with the sales of a
// shop, and gets tables, a summary, and a planogram of the best sellers, as his preferences say.
#pragma once

namespace qorin {

class IQorinApplication;

// For a player in planogram mode. The host's event loop runs while the user is asked for files.
void runAssortmentAnalysis(IQorinApplication& player);

} // namespace qorin
