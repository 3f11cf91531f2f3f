// The menu that the right button opens in a view.
#pragma once

#include "core/str.h"

namespace qorin {

class IQorinApplication;
class Log;
class MenuBuilder;

// Does what the user chooses from it. The host's event loop runs meanwhile.
void showContextMenu(IQorinApplication& player, const Log& errors, void* hostWindow);

// What the planogram's menu has, too.
void addQualityItem(MenuBuilder& menu, IQorinApplication& player);
void addFullScreenItem(MenuBuilder& menu, IQorinApplication& player);
Str playerVersion();
Str buildText();

} // namespace qorin
