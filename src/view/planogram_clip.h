// A short film of a planogram. The user goes to one of its frames, moves the camera and the products to where
// they are then, and goes on to the next. Later he watches it, or writes it as pictures.
#pragma once

namespace qorin {

class IQorinApplication;

// The animation records from now on: whatever is moved is there at this frame.
void editClip(IQorinApplication& player, int frame);

// Escape ends them. Afterwards the view is as before, and whoever looks around in it changes no frame.
void previewClip(IQorinApplication& player);
void generateClip(IQorinApplication& player); // into the folder of the preferences, and in their size

} // namespace qorin
