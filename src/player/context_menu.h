// The menu that the right button opens in a view.
#pragma once

namespace qorin {

class IQorinApplication;
class Log;

// Does what the user chooses from it. The host's event loop runs meanwhile.
void showContextMenu(IQorinApplication& player, const Log& errors, void* hostWindow);

} // namespace qorin
