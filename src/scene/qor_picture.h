// A picture of a scene, as materials, backgrounds and labels show it. It names an image file and loads it
// when it is first needed, draws a text, or is given its pixels; a video gives it one frame after the other.
//
// A file at an address is fetched and read in the background, and the scene shows without it until it has
// come. So are files of this machine where nobody is to wait for its disks. Deleting the picture or giving it
// another name abandons the transfer.
//
// All pictures together may take the memory that this machine can spare. What finds no room stays empty, and
// comes when there is some.
//
// The renderer reads the picture and its chains while the user-interface thread waits, so everything here
// belongs to that thread.
#pragma once

#include "core/trace.h"
#include "os/background_download.h"
#include "pictures/video_player.h"
#include "scene/text_picture.h"
#include "scene/uni_node.h"

namespace qorin {

class QorPicture : public UniNode {
public:
    QorPicture() = default;
    ~QorPicture() override;

    // The copy names the same file, and shows what was loaded from there. A video begins anew.
    QorPicture& operator=(const QorPicture& other);

    bool isSameAs(const UniNode& other) const override;
    std::optional<std::size_t> valueHash() const override;
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    // A path, which starts from the universe's folder when it is a relative one, or an address.
    const Str& getFileName() const { return fileName_; }
    void setFileName(std::string_view name);
    // Where the file is: a path on this system, or an address.
    Str findPlace() const;

    // In place of a file.
    const std::optional<PictureText>& getText() const { return text_; }
    void setText(const std::optional<PictureText>& text);
    // The text, before the first frame that shows it. With many of them, each gets fewer pixels.
    void draw();

    // Whether a file on this system holds what is shown here, but for the little that a model loses of it:
    // the name may lead to another one by now. True of what nobody has loaded yet.
    bool isHeldBy(const Str& file) const;

    // Whether a video begins again at its end.
    bool getRepeatVideo() const { return repeatVideo_; }
    void setRepeatVideo(bool repeat);

    // The file of a video, read or come inside a model; null for a still picture. The next load begins to
    // play it.
    const VideoData& getVideoData() const { return videoData_; }
    void setVideoData(VideoData data);

    // False for a still picture, and for a file that cannot be played. See VideoPlayer.
    bool playVideo(VideoPlayer::Mode mode) { return player_ && player_->play(mode); }
    bool pauseVideo(VideoPlayer::Mode mode) { return player_ && player_->pause(mode); }
    bool stopVideo(VideoPlayer::Mode mode) { return player_ && player_->stop(mode); }

    // A video waits until a frame shows it. Any thread that draws one may say so.
    bool isVideoUnseen() const { return player_ && !player_->hasAppeared(); }
    bool awaitsVideo() const { return player_ && player_->awaitsFrame(); } // which has been seen
    void appear() const noexcept
    {
        if (player_)
            player_->appear();
    }

    // Before a frame is drawn. A file that could not be loaded is told to the trace, and not tried again
    // until the name changes. For many pictures see PictureBatch.
    void load(bool wantMips, bool wantBumpMips);

    // The first step of `load`, and whether there is more to do than that. The rest changes nothing but this
    // picture, so that the workers can do it for several at a time.
    void findFile();

    bool hasFileToRead() const { return !file_.empty(); }

    // In place of the first step or of the second one: a thread reads the file, also one of this machine.
    void fetch();

    bool needsLoad(bool wantMips, bool wantBumpMips) const;

    // Whether the file is being fetched.
    bool isOnItsWay() const { return download_.has_value(); }

    // Milliseconds since a file was last asked for or has come, for any picture of the process.
    static double getSilence();

    // Before a frame is drawn: gives every picture of the process what other threads have brought for it, be
    // it a file or a frame of a video, and lets those try again that may find room in memory now. All of
    // them, since a scene may show pictures of another player's, who draws nothing himself.
    static void takeArrivals();

    // Null takes the picture away.
    void setPicture(std::unique_ptr<TruePicture> picture);
    void sharePixels(std::shared_ptr<PictureMips> pixels);

    // The pixels, and whether the file is still to be looked for: all that a picture has besides its name and
    // its settings. Another one can go on with it, and loads nothing again. Only one of them may be drawn. A
    // video goes on where it is.
    struct Content {
        std::shared_ptr<PictureMips> mips = {}; // null for the frame of a video, which the player knows
        bool loadPending = false;
        VideoData videoData = {};
        std::shared_ptr<VideoPlayer> player = {};
        std::int64_t lackedBytes = 0; // of memory: the file is read when there are so many
    };
    Content getContent() const;
    void setContent(Content content);

    // Null when there is none, or not yet.
    const TruePicture* getPicture() const { return mips_ ? &mips_->picture() : nullptr; }

    // What to sample at that scale of the picture, and of its bump map; without a picture when the chain is
    // not there.
    MipLevel getMipLevel(float scale) const { return mips_ ? mips_->getMipLevel(scale) : MipLevel(); }
    MipLevel getMipLevel2(float scale) const { return mips_ ? mips_->getMipLevel2(scale) : MipLevel(); }

protected:
    void cameFrom(const QorUniverse& source) override;

private:
    bool keepText(const std::optional<PictureText>& text);
    void beginAnew();
    bool takePending();
    Str takePendingPlace();
    void fetchFrom(const Str& place);
    void takeFile(Content content);
    void openVideo();
    void setPlayer(std::shared_ptr<VideoPlayer> player);
    void takeFrame();
    void tell(const Str& news, const Str& place = {}) const; // each thing may have its front.png
    bool takeDownload();
    void abandonDownload();
    void awaitRoom(std::int64_t bytes);
    void stopAwaitingRoom();
    static void retryWhereRoomIs();

    Str fileName_;
    std::optional<PictureText> text_;
    static inline std::size_t texts_ = 0; // of all pictures, which share the memory
    bool repeatVideo_ = true;
    VideoData videoData_;
    bool isVideoNew_ = false; // nobody has tried to play it yet
    std::shared_ptr<VideoPlayer> player_;
    bool hasToldStandstill_ = false;
    bool loadPending_ = false; // nobody has looked for the file yet
    std::optional<BackgroundDownload> download_;
    std::shared_ptr<Content> fetched_;  // by the download, to which it belongs meanwhile
    Str file_;                          // found, and to be read
    std::int64_t lackedBytes_ = 0;      // of memory; nobody tries again before there are so many
    std::shared_ptr<TraceOwner> owner_; // who has named the file, and hears of it when it cannot be loaded
    std::shared_ptr<PictureMips> mips_;
};

} // namespace qorin
