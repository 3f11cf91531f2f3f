// The class "Snapshot".
#include "api/command_classes.h"
#include "api/commands.h"
#include "core/file_names.h"
#include "files/host_wait.h"
#include "pictures/picture24.h"
#include "plano/planogram.h"
#include "platform/cursor.h"
#include "platform/file_dialog.h"
#include "platform/image_clipboard.h"
#include "platform/picture_files.h"
#include "scene/preparation.h"
#include "workspace/i_qorin_view.h"
#include "workspace/player_settings.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr int MaxSide = 20'000, MaxQuality = 100;

// A text of so many pixels has 400 MB, and the host gets it in twice as many. Larger pictures go into files.
constexpr std::int64_t MaxTextPixels = std::int64_t{1} << 26;

PictureSize getDimensions(IQorinApplication& player) { return player.getSettings().snapshotSize; }
int getQuality(IQorinApplication& player) { return player.getSettings().snapshotQuality; }

void setDimensions(IQorinApplication& player, PictureSize size)
{
    player.getSettings().snapshotSize = {std::clamp(size.width, 1, MaxSide),
                                         std::clamp(size.height, 1, MaxSide)};
}

void setQuality(IQorinApplication& player, int quality)
{
    player.getSettings().snapshotQuality = std::clamp(quality, 0, MaxQuality);
}

void setDimensionsWithoutAnswer(Call& call, IQorinApplication& player)
{
    if (const std::optional<PictureSize> size = as::pictureSize.parse(call))
        setDimensions(player, *size);
}

void setQualityByNumber(Call& call, IQorinApplication& player)
{
    setQuality(player, textToInt(restOfStatement(call)));
}

std::unique_ptr<Picture24> render(Call& call)
{
    const PictureWait wait = waitForPictures(*call.player.getUniverse(), HostWait::LongestWait);
    if (wait == PictureWait::Cancelled)
        return nullptr;
    if (wait == PictureWait::TooLong)
        call.player.log("A snapshot was made without pictures that have not come from their addresses");
    return call.player.getView().renderPicture(getDimensions(call.player));
}

// Whatever the name does not tell becomes a JPEG file.
ImageFormat formatOf(std::string_view path)
{
    constexpr std::pair<std::string_view, ImageFormat> Formats[] = {{"bmp", ImageFormat::Bmp},
                                                                    {"gif", ImageFormat::Gif},
                                                                    {"tif", ImageFormat::Tiff},
                                                                    {"png", ImageFormat::Png}};
    for (const auto& [extension, format] : Formats)
        if (hasExtension(path, extension))
            return format;
    return ImageFormat::Jpeg;
}

bool renderInto(Call& call, std::string_view path)
{
    const AutoWaitCursor cursor;
    const std::unique_ptr<Picture24> picture = render(call);
    const bool isSaved =
        picture && savePicture(picture->pixels(), path, formatOf(path), getQuality(call.player));
    if (!isSaved)
        call.report("The picture cannot be written to", path);
    return isSaved;
}

Str renderToPath(Call& call)
{
    const std::optional<Str> path = as::fileName.parse(call);
    return success(path && !path->empty() && renderInto(call, call.player.resolveNewPath(*path)));
}

Str renderToFile(Call& call)
{
    const Planogram* const planogram = call.player.getPlanogram();
    const Str path = call.player.askForFile({.title = "Save As",
                                             .kinds = {{"JPEG", "jpg jpeg"},
                                                       {"CompuServe Graphics Interchange", "gif"},
                                                       {"Portable Network Graphics", "png"},
                                                       {"Tagged Image File Format", "tif"},
                                                       {"Windows Bitmap", "bmp"}},
                                             .start = planogram ? planogram->prefs->defaultFolder : ""});
    return success(!path.empty() && renderInto(call, path));
}

Str renderToClipboard(Call& call)
{
    const AutoWaitCursor cursor;
    const std::unique_ptr<Picture24> picture = render(call);
    if (picture)
        copyToClipboard(picture->pixels());
    return success(picture != nullptr);
}

Str renderToString(Call& call)
{
    if (getDimensions(call.player).pixels() > MaxTextPixels)
        return {};
    const std::unique_ptr<Picture24> picture = render(call);
    if (!picture)
        return {};

    static constexpr char Digits[] = "0123456789ABCDEF";
    const PictureSize size = picture->getSize();
    Str text = intToText(size.width) + '/' + intToText(size.height) + '/';
    const std::size_t start = text.size();
    text.resize(start + 6 * static_cast<std::size_t>(size.pixels()));
    char* out = text.data() + start;
    const ConstPixelView pixels = std::as_const(*picture).pixels();
    for (int y = 0; y < size.height; ++y) {
        const std::uint8_t* pixel = pixels.row(y);
        for (int x = 0; x < size.width; ++x, pixel += pixels.pixelStep) {
            for (const int component : {2, 1, 0}) { // red first
                *out++ = Digits[pixel[component] >> 4];
                *out++ = Digits[pixel[component] & 15];
            }
        }
    }
    return text;
}

} // namespace

const CommandClass& snapshotCommands()
{
    static const CommandClass commands = ClassCommands<IQorinApplication>(
        "Snapshot", [](Call& call) { return &call.player; },
        {
            property("Dimensions", as::pictureSize, getDimensions, setDimensions,
                     "The size of the picture, whatever that of the window."),
            property("Quality", as::integer, getQuality, setQuality,
                     "Of JPEG files: the higher, the larger and the better."),
            function(
                "RenderToPath 'file'", renderToPath,
                "Writes a picture of what the window shows, and answers 1 when the file is there. Its name "
                "says of which kind it is: .png, .gif, .tif, .bmp, and JPEG for all others. There is none of "
                "a wireframe, nor of several million things at once. Images that are on their way from a "
                "server are waited for, half a minute at most. Escape ends it, with the answer 0."),
            withoutArguments("0", function("RenderToFile", renderToFile,
                                           "Asks the user for a file, and writes the picture there.")),
            withoutArguments("0", function("RenderToClipboard", renderToClipboard)),
            withoutArguments("",
                             function("RenderToString", renderToString,
                                      "The picture as text: width/height/, and six hexadecimal digits for "
                                      "each pixel, the lowest row first. Empty when it would be larger than "
                                      "67 million pixels.")),
            deprecatedSetter("SetDimensions width,height", setDimensionsWithoutAnswer),
            deprecatedSetter("SetQuality integer", setQualityByNumber),
        });
    return commands;
}

} // namespace qorin
