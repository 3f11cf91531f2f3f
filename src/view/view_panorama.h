// The panorama of a view: what lies around its camera, drawn once. Frames that show it cost the same however
// much the scene holds, as long as the camera only turns.
#pragma once

#include "view/render_context.h"

#include <memory>
#include <optional>
#include <string_view>

namespace qorin {

struct PanoramaQuality {
    int size; // pixels of each of the six sides
    bool isBest;
};

class ViewPanorama {
public:
    ViewPanorama();
    ~ViewPanorama();

    // Before each frame of a view that wants a panorama. It goes when the scene has changed or the camera has
    // moved, and a new one is made when both have stood still since the last call: a scene that moves all the
    // time would only be slower with panoramas. Answers whether the next call may make one.
    bool update(const RenderContext& context, const PanoramaQuality& quality);

    // At once. Not every view can have one.
    void make(const RenderContext& context, const PanoramaQuality& quality);
    void drop();

    // What has changed in the scene until now need not be seen in it.
    void stamp(const QorUniverse& universe);

    const TruePicture* get() const { return picture_.get(); } // null when there is none
    bool save(std::string_view path) const;

private:
    struct Subject {
        SceneState scene;
        Vect3 position;
        bool operator==(const Subject&) const = default;
    };

    std::optional<Subject> subject_;
    bool isTried_ = false; // also when that has failed: it would only fail again
    std::unique_ptr<TruePicture> picture_;
};

} // namespace qorin
