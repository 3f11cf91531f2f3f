// Panoramas made from a scene: what lies around a camera, drawn once. A frame that shows one in place of the
// scene costs the same however much the scene holds, as long as the camera only turns.
#pragma once

#include "render/render_frame.h"

#include <string_view>

namespace qorin {

// The faces of the cube around the request's camera, side by side: see backdrop.h. Each is `size` pixels wide
// and high. The light is kept as it is, since the frames that show it apply the tones. Null when it takes
// too long, or the user has pressed Escape.
std::unique_ptr<TruePicture> renderPanorama(Renderer& renderer, const FrameRequest& request, int size);

// As a JPEG, which the background of a scene can show again. True when it is in the file.
bool savePanorama(const TruePicture& panorama, std::string_view path);

// The size of a face that takes a moment to draw, and no more. Narrow views look soft with it.
int choosePanoramaSize(PictureSize view, float focalLength);

} // namespace qorin
