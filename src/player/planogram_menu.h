// The menu of the right button in planogram mode.
#pragma once

namespace qorin {

class IQorinApplication;
class MenuBuilder;

void fillPlanogramMenu(MenuBuilder& menu, IQorinApplication& player);

} // namespace qorin
