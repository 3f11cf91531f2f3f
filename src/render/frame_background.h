// Finds out what is seen where the scene is not: a colour, a picture, a panorama, or a plane behind the
// things of the scene.
#pragma once

#include "render/back_plane.h"
#include "render/backdrop.h"
#include "render/frame_data.h"

#include <memory>
#include <vector>

namespace qorin {

struct FrameRequest;

class FrameBackground {
public:
    // The frame reads what is kept here until the release. A panorama that takes the place of the scene
    // leaves no root to be drawn, and a plane is one more.
    void prepare(const FrameRequest& request, FrameData& frame, std::vector<PlacedRoot>& roots);
    void release();

private:
    Backdrop findBackdrop(const FrameRequest& request, const FrameView& view, bool hasFog) const;
    void addPlane(const FrameRequest& request, const FrameView& view, float depth,
                  std::vector<PlacedRoot>& roots);

    Backdrop backdrop_;
    std::unique_ptr<BackPlane> plane_; // once one was seen
};

} // namespace qorin
