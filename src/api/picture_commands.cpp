// The class "Picture".
#include "api/command_classes.h"
#include "api/drag_commands.h"
#include "api/node_commands.h"
#include "pictures/qor_picture.h"

namespace qorin {

namespace {

// The host waits for the file here, and not the first frame that shows it. For a server nobody waits.
void setFileName(QorPicture& picture, const Str& name)
{
    picture.setFileName(name);
    picture.load(true, false);
}

// Videos cannot be played yet, so no picture holds one.
Str refuseVideo(Call&, QorPicture&) { return "0"; }

} // namespace

const CommandClass& pictureCommands()
{
    static const CommandClass commands = nodeClass(
        "Picture", &QorUniverse::pictures, "PICTURE",
        {
            property(
                "FileName", as::text, &QorPicture::getFileName, setFileName,
                "The path of an image, which is loaded at once, or its address, from where it comes in the "
                "background. When that fails, the picture stays empty and the error log says why."),
            property("RepeatVideo", as::boolean, &QorPicture::getRepeatVideo, &QorPicture::setRepeatVideo),
            elementFunction("GetIsVideo", "0", refuseVideo),
            elementFunction("PauseVideo", "0", refuseVideo),
            elementFunction("PlayVideo", "0", refuseVideo),
            elementFunction("StopVideo", "0", refuseVideo),
            elementFunction("DragDrop", "0", dragNode<DPictureDAD>,
                            "Puts the picture in the user's hand. Dropped on a view, it becomes its "
                            "background."),
            elementFunction("Drop x,y", "0", dropNode<DPictureDAD>, "Drops it on this one."),
        });
    return commands;
}

} // namespace qorin
