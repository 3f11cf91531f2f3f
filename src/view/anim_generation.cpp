#include "view/anim_generation.h"

#include "core/numbers.h"
#include "pictures/picture24.h"
#include "platform/picture_files.h"
#include "scene/preparation.h"
#include "scene/qor_animation.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <algorithm>

namespace qorin {

bool AnimGeneration::step()
{
    // A film has 25 pictures a second, and the clip of a planogram 20 frames.
    constexpr double FramesAPicture = 0.8;
    if (steps_ == 0 && !finishWithPictures(*view_.getApplication().getUniverse()))
        return true;
    const double frame = getAnimation().getFirstFrame() + steps_++ * FramesAPicture;
    const int last = getAnimation().getLastFrame() - 1;
    showFrame(std::min<double>(frame, last));
    return savePictures() && frame <= last;
}

bool AnimGeneration::savePictures()
{
    VisuParamsX& camera = view_.getVisuParams();
    if (camera.getStereoMode() != VisuParamsX::BothEyes)
        return savePicture("pic");
    camera.setStereoMode(VisuParamsX::LeftEye);
    bool isSaved = savePicture("left");
    camera.setStereoMode(VisuParamsX::RightEye);
    isSaved = isSaved && savePicture("right");
    camera.setStereoMode(VisuParamsX::BothEyes);
    return isSaved;
}

bool AnimGeneration::savePicture(std::string_view kind)
{
    IQorinApplication& player = view_.getApplication();
    const Str file = Str(kind) + intToPaddedText(steps_, 4) + ".jpg";
    const std::unique_ptr<Picture24> picture = view_.renderPicture(size_);
    if (picture && qorin::savePicture(picture->pixels(), player.resolveNewPath(folder_ + '/' + file),
                                      ImageFormat::Jpeg, player.getSettings().snapshotQuality))
        return true;
    player.log("The animation's picture \"" + file + "\" cannot be written");
    return false;
}

} // namespace qorin
