// Gets a universe ready to be drawn: once after it was loaded, imported or generated, and before each frame.
#pragma once

#include <string_view>

namespace qorin {

class QorColor;
class QorMaterial;
class QorObject;
class QorShape;
class QorUniverse;

// After loading. Brings the content to what the renderer relies on: an object shows either a mesh or other
// objects, lights can be seen, and the work lighting has a light.
void prepareUniverseShapes(QorUniverse& universe);

// For objects that come into a scene later: each shows a mesh or other objects, and lights can be seen.
void normalizeObjectsAndMarkLights(QorUniverse& universe);

// The mesh of an object goes on in one of its own, which is shown at the origin of this one. Then there is
// room for instances beside it.
void moveMeshIntoPart(QorObject& object);

// Before each frame, for a universe, those inside it, and what it shows of another player's. Takes in what
// other threads have brought for its pictures, loads those that are still missing, and works out everything
// that is remembered until something changes, so that the workers which draw only have to read. Costs as much
// as has changed since the last frame.
//
// A picture that lies at an address comes later, as do those that take long: see PictureBatch. When it has
// arrived, the thread that fetched it wakes the players (core/wake.h). The next call here takes it in and
// touches it, so that every view which shows it draws anew.
void finishUniverseLoad(QorUniverse& universe);

// Before the first of these, where nobody is to wait for the disks of this machine: a thread reads the
// pictures that lie beside the scene, and those beside the models inside it. They come as from a server.
void fetchPictures(QorUniverse& universe);

// finishUniverseLoad for somebody who makes a picture that is to last. True when nothing that the scene shows
// is on its way any more: it is there, or cannot be had. Until then, call it again in a later tick.
bool finishWithPictures(QorUniverse& universe);

// Calls finishWithPictures until it is true, or for so many milliseconds. Gives up at once when no picture
// has come for as long: then somebody has waited in vain before.
enum class PictureWait { Finished, TooLong, Cancelled };
PictureWait waitForPictures(QorUniverse& universe, double milliseconds);

// The same for the pictures that belong to this universe, also those that nothing shows.
PictureWait waitForOwnPictures(QorUniverse& universe, double milliseconds);

// A video begins when it is first drawn, and that picture shows none of it. Who waits a moment for the first
// frames, and draws again, has them all.
bool awaitsVideos(QorUniverse& universe);
PictureWait waitForVideos(QorUniverse& universe);

// What finishUniverseLoad does for one mesh. Nothing else is touched, so meshes can be prepared side by side.
void prepareShape(const QorShape& shape);

// The light that a work lighting without any gets.
void addDefaultDirLight(QorUniverse& universe, float intensity);

// A material that shows its colour whatever the light. The colour may be none.
QorMaterial& makeUnlitMaterial(QorUniverse& universe, QorColor* color);

} // namespace qorin
