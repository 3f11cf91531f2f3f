// The looks that a view can have, and what is seen in each. Who draws a view, or works in it, asks for that,
// and not which look it is.
#pragma once

#include <span>
#include <string_view>

namespace qorin {

// Older statements count the first four from 0, so a new one comes last.
enum class Shading { Wireframe, Flat, Textured, Realistic, Count };

// What a line of the table does not say is as in the usual look.
struct ShadingEntry {
    Shading shading{};
    std::string_view name; // in statements

    bool hasLines = false;       // the edges of meshes in place of their faces
    bool hasFlatColors = false;  // one on each face, without textures or shine
    bool hasBackground = true;   // the picture and the plane behind the scene, or its colour alone
    bool hasSceneLights = false; // with their shadows and the fog, or the lights to work by
    bool isForPictures = true;   // files and panoramas can have it
};

std::span<const ShadingEntry> allShadings();
const ShadingEntry& entryOf(Shading shading);

} // namespace qorin
