// The frames of a view's window. There is one for each change, a refined one as soon as nothing has changed
// for a moment, and then none: a still scene costs nothing. A frame that would hold the window for longer
// than a second leaves some of its tiles to the next ones.
//
//     if (const auto wait = frames.update(*pane, context))
//         ...                                      // call again after so many milliseconds
#pragma once

#include "core/chrono.h"
#include "scene/camera.h"
#include "view/render_context.h"
#include "view/scene_painter.h"
#include "workspace/i_qorin_view.h"

#include <optional>

namespace qorin {

class Pane;

class Frames {
public:
    // Shows a new frame if one is due. The scene must be ready (finishUniverseLoad). Answers when the next
    // one will be due if nothing changes.
    std::optional<int> update(Pane& pane, const RenderContext& context);

    // Shows how far a download is, on top of the latest frame, to somebody who waits in the middle of a
    // change. So the scene is left alone, and a large one holds nobody up.
    void showProgress(Pane& pane, Color24 background);

    // What frames are made with goes until the next one. Where the scene is at rest, it has gone already.
    void releaseMemory() { painter_.releaseMemory(); }

    AntialiasingMode getAntialiasing() const { return antialiasing_; }
    void setAntialiasing(AntialiasingMode mode) { antialiasing_ = mode; }

    // Refines all frames, whatever the mode is.
    bool hasHighQuality() const { return hasHighQuality_; }
    void setHighQuality(bool high) { hasHighQuality_ = high; }

    // From 0 to 1; below that there is none.
    void setDownloadProgress(float fraction) { downloadProgress_ = fraction; }

    // The latest one; null before the first.
    const Picture24* getPicture() const { return picture_.get(); }

    int getCount() const { return count_; }

    // Milliseconds that the latest frames took.
    float getAverageDelay() const { return delays_.getAverage(); }
    void clearDelays() { delays_.clear(); }

private:
    // What a frame depends on.
    struct Subject {
        SceneState scene;
        VisuParamsAttributes camera;
        PictureSize size;
        float downloadProgress = -1;
        bool operator==(const Subject&) const = default;
    };

    void draw(Pane& pane, const RenderContext& context, bool goesOn);
    void show(Pane& pane) const;

    ScenePainter painter_;
    // One is enough: it is painted while the event loop runs, and drawn into while that waits.
    std::shared_ptr<Picture24> picture_;

    std::optional<Subject> shown_;
    bool isRefined_ = false, showsPanorama_ = false;
    bool areTilesMissing_ = false;
    double lastChange_ = 0;
    AntialiasingMode antialiasing_ = AntialiasingMode::Auto;
    bool hasHighQuality_ = false;
    float downloadProgress_ = -1;
    int count_ = 0;
    SampleWindow delays_{10, 1};
};

} // namespace qorin
