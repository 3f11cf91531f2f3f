#include "view/anim_generation.h"

#include "core/file_names.h"
#include "core/numbers.h"
#include "os/files.h"
#include "pictures/picture24.h"
#include "platform/image_files.h"
#include "scene/preparation.h"
#include "scene/qor_animation.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <filesystem>

namespace qorin {

namespace {

// In a second: of a film, and of a planogram's clip.
constexpr int Pictures = 25, Frames = 20;

int lastFrameOf(const QorAnimation& animation) { return animation.getLastFrame() - 1; }

// The last picture is the first that would lie behind the last frame.
int countPictures(const QorAnimation& animation)
{
    const std::int64_t way = lastFrameOf(animation) - animation.getFirstFrame();
    return way < 0 ? 1 : static_cast<int>(way * Pictures / Frames + 2);
}

Str nameOf(std::string_view kind, int number) { return Str(kind) + intToPaddedText(number, 4) + ".jpg"; }

// From 1; 0 for what is called in another way.
int numberOf(std::string_view name, std::string_view kind)
{
    const int number = name.starts_with(kind) ? textToInt(name.substr(kind.size())) : 0;
    return number > 0 && name == nameOf(kind, number) ? number : 0;
}

int numberOf(std::string_view name, IQorinView& view)
{
    if (view.getVisuParams().getStereoMode() != VisuParamsX::BothEyes)
        return numberOf(name, "pic");
    return std::max(numberOf(name, "left"), numberOf(name, "right"));
}

// Others call their pictures so, too. Ours say in a comment what they are, behind the 20 bytes with which the
// JPEG files of the player begin.
constexpr std::size_t CommentPlace = 20;
constexpr std::string_view Comment("\xFF\xFE\0\x19Picture of an animation", 27);

bool isOurs(const Str& path) { return readStart(path, CommentPlace + Comment.size()).ends_with(Comment); }

} // namespace

std::vector<Str> AnimGeneration::findFormerFiles(IQorinView& view, const Str& folder)
{
    const int count = countPictures(view.getApplication().getUniverse()->animation);
    std::vector<Str> files;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const Str path = entry->path();
        const int number = numberOf(fileNameOf(path), view);
        if (number > 0 && (number <= count || isOurs(path)))
            files.push_back(path);
    }
    std::sort(files.begin(), files.end());
    return files;
}

bool AnimGeneration::step()
{
    if (steps_ == 0 && !finishWithPictures(*view_.getApplication().getUniverse()))
        return true;
    const double frame = getAnimation().getFirstFrame() + steps_++ * double{Frames} / Pictures;
    showFrame(std::min<double>(frame, lastFrameOf(getAnimation())));
    if (!savePictures())
        return false;
    const bool isLast = steps_ >= countPictures(getAnimation());
    if (isLast)
        removeRest();
    return !isLast;
}

void AnimGeneration::removeRest()
{
    std::error_code error;
    for (const Str& file : findFormerFiles(view_, folder_))
        if (numberOf(fileNameOf(file), view_) > steps_)
            std::filesystem::remove(file, error);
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
    const Str path = folder_ + '/' + nameOf(kind, steps_);
    const std::unique_ptr<Picture24> picture = view_.renderPicture(size_);
    Str file = picture
                   ? encodeImage(picture->pixels(), ImageFormat::Jpeg, player.getSettings().snapshotQuality)
                   : Str();
    if (!file.empty() && writeWholeFile(path, file.insert(CommentPlace, Comment)))
        return true;
    player.log("The animation's picture \"" + path + "\" cannot be written");
    return false;
}

} // namespace qorin
