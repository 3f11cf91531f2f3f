#include "view/planogram_clip.h"

#include "core/angles.h"
#include "plano/planogram.h"
#include "reports/replace_files.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "view/anim_generation.h"
#include "view/anim_loop.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/undo.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

void lookThroughLens(VisuParamsX& camera)
{
    camera.setFieldOfView(camera_limits::ImageWidth, toRadians(55));
    camera.setEyesSeparation(0.0375f);
}

// Puts the camera back at the end.
class ClipPlayback final : public Procedure {
public:
    ClipPlayback(VisuParamsX& camera, std::unique_ptr<Procedure> playback)
        : camera_(camera),
          before_(camera),
          playback_(std::move(playback))
    {
        lookThroughLens(camera);
    }
    ~ClipPlayback() override
    {
        camera_.setPosition(before_.getPosition());
        camera_.setOrientation(before_.getOrientation());
        camera_.setFocalLength(before_.getFocalLength());
        camera_.setViewWidth(before_.getViewWidth());
        camera_.setEyesSeparation(before_.getEyesSeparation());
    }

    bool step() override { return playback_->step(); }
    bool isFilm() const override { return true; }

private:
    VisuParamsX& camera_;
    const VisuParamsAttributes before_;
    const std::unique_ptr<Procedure> playback_;
};

void play(IQorinView& view, std::unique_ptr<Procedure> playback)
{
    view.setRunningCommand(nullptr); // which may be a clip, and puts the camera back
    view.getApplication().getUniverse()->animation.setRecording(false);
    view.setRunningCommand(std::make_unique<ClipPlayback>(view.getVisuParams(), std::move(playback)));
}

} // namespace

void editClip(IQorinApplication& player, int frame)
{
    lookThroughLens(player.getView().getVisuParams());
    QorAnimation& animation = player.getUniverse()->animation;
    changeWithUndo(player, [&] { animation.setFrameRate(20); });
    animation.setRecording(true);
    animation.setCurrentFrame(frame);
}

void previewClip(IQorinApplication& player)
{
    play(player.getView(), std::make_unique<AnimLoop>(player.getView()));
}

void generateClip(IQorinApplication& player)
{
    const std::optional<Str> folder = findPicturesFolder(player);
    if (!folder)
        return;
    const auto alive = player.hold();
    IQorinView& view = player.getView();
    const PictureSize size = player.getPlanogram()->prefs->picDims;
    if (mayReplaceFiles(player, AnimGeneration::findFormerFiles(view, *folder)))
        play(view, std::make_unique<AnimGeneration>(view, *folder, size));
}

} // namespace qorin
