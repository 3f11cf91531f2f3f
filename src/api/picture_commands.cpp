// The class "Picture".
#include "api/command_classes.h"
#include "api/drag_commands.h"
#include "api/node_commands.h"
#include "scene/qor_picture.h"

namespace qorin {

namespace {

// The host waits for the file here, and not the first frame that shows it. For a server nobody waits.
void setFileName(Call& call, QorPicture& picture, const Str& name)
{
    picture.setFileName(nameToKeep(call, name, picture.getUniverse()->getName()));
    picture.load(true, false);
}

template <bool (QorPicture::*control)(VideoPlayer::Mode)>
Str controlVideo(Call& call, QorPicture& picture)
{
    return success((picture.*control)(call.isInquiryOnly() ? VideoPlayer::OnlyAsk : VideoPlayer::DoIt));
}

} // namespace

const CommandClass& pictureCommands()
{
    static const CommandClass commands = nodeClass(
        "Picture", &QorUniverse::pictures, "PICTURE",
        {
            property(
                "FileName", as::fileName, &QorPicture::getFileName, setFileName,
                "The path of an image or a video, which is loaded at once, or its address, from where it "
                "comes in the background. When that fails, the picture stays empty and the error log says "
                "why."),
            property("RepeatVideo", as::boolean, &QorPicture::getRepeatVideo, &QorPicture::setRepeatVideo,
                     "Whether a video begins again at its end."),
            elementFunction(
                "GetIsVideo", "0",
                [](Call&, const QorPicture& picture) { return success(picture.getVideoData() != nullptr); },
                "Whether the file is a video."),
            elementFunction("PauseVideo", "0", controlVideo<&QorPicture::pauseVideo>,
                            "Lets a video that plays stand still."),
            elementFunction(
                "PlayVideo", "0", controlVideo<&QorPicture::playVideo>,
                "Lets a video go on that is paused, or begin again that was stopped or has ended. "
                "A new one plays by itself."),
            elementFunction("StopVideo", "0", controlVideo<&QorPicture::stopVideo>,
                            "Ends a video. Its last picture stays."),
            elementFunction("DragDrop", "0", dragNode<DPictureDAD>,
                            "Puts the picture in the user's hand. Dropped on a view, it becomes its "
                            "background."),
            elementFunction("Drop x,y", "0", dropNode<DPictureDAD>,
                            "Makes the picture the background, as its drop on this view would."),
        });
    return commands;
}

} // namespace qorin
