// Asks the user what is to be behind the scene.
#pragma once

namespace qorin {

class IQorinApplication;

void chooseBackgroundColor(IQorinApplication& player);
void chooseBackgroundPicture(IQorinApplication& player);

} // namespace qorin
