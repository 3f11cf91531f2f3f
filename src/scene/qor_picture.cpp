#include "scene/qor_picture.h"

#include "core/addresses.h"
#include "core/chrono.h"
#include "core/encoding.h"
#include "core/exceptions.h"
#include "core/file_names.h"
#include "core/hash.h"
#include "os/files.h"
#include "os/shared_files.h"
#include "pictures/picture_room.h"
#include "platform/picture_files.h"
#include "scene/qor_universe.h"

#include <bit>
#include <limits>
#include <map>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace qorin {

namespace {

// Where the frames of each video go: to the picture that has taken the player last, since a snapshot may have
// kept it for another one. Workers open videos side by side.
class Screens {
public:
    void put(VideoPlayer& player, QorPicture& picture)
    {
        const std::lock_guard lock(mutex_);
        pictures_[&player] = &picture;
    }

    // False when the player has gone on to another picture.
    bool remove(VideoPlayer& player, const QorPicture& picture)
    {
        const std::lock_guard lock(mutex_);
        const auto place = pictures_.find(&player);
        if (place == pictures_.end() || place->second != &picture)
            return false;
        pictures_.erase(place);
        return true;
    }

    std::vector<QorPicture*> getPictures()
    {
        const std::lock_guard lock(mutex_);
        std::vector<QorPicture*> pictures;
        for (const auto& [player, picture] : pictures_)
            pictures.push_back(picture);
        return pictures;
    }

private:
    std::mutex mutex_;
    std::unordered_map<VideoPlayer*, QorPicture*> pictures_;
};

// None of these is ever destroyed, since players may live until the process ends.
Screens& screens()
{
    static Screens& all = *new Screens;
    return all;
}

// Pictures that have found no room in memory. Workers look for it side by side.
class HomelessPictures {
public:
    // Answers whether it is the first one of its owner.
    bool add(QorPicture& picture, const TraceOwner* owner)
    {
        const std::lock_guard lock(mutex_);
        const bool isFirst =
            std::ranges::none_of(owners_, [&](const auto& entry) { return entry.second == owner; });
        owners_[&picture] = owner;
        return isFirst;
    }
    void remove(QorPicture& picture)
    {
        const std::lock_guard lock(mutex_);
        owners_.erase(&picture);
    }
    std::vector<QorPicture*> get()
    {
        const std::lock_guard lock(mutex_);
        std::vector<QorPicture*> pictures;
        for (const auto& [picture, owner] : owners_)
            pictures.push_back(picture);
        return pictures;
    }

private:
    std::mutex mutex_;
    std::unordered_map<QorPicture*, const TraceOwner*> owners_;
};

HomelessPictures& homelessPictures()
{
    static HomelessPictures& all = *new HomelessPictures;
    return all;
}

std::vector<QorPicture*>& picturesOnTheirWay()
{
    static std::vector<QorPicture*>& pictures = *new std::vector<QorPicture*>;
    return pictures;
}

double latestNews = 0; // of a file at an address, on the steady clock

bool isVideoFile(std::string_view path)
{
    return hasExtension(path, "MP4") || hasExtension(path, "MPG") || hasExtension(path, "MPEG");
}

// A model could not hold a longer one.
VideoData readVideo(const Str& path)
{
    constexpr std::size_t MostBytes = std::numeric_limits<std::uint32_t>::max();
    auto file = readWholeFile(path, MostBytes);
    if (!file)
        throw Exception("There is no such file, or it is too large");
    return VideoFile::share(std::move(*file));
}

QorPicture::Content whenThereIs(const NoPictureRoom& lacked)
{
    return {.loadPending = true, .lackedBytes = lacked.bytes};
}

// From any thread. Pictures of one file share what it holds.
QorPicture::Content readFile(const Str& path, bool wantMips)
try {
    static auto& pictures = *new SharedFiles<FileIdentity, PictureMips>;
    static auto& videos = *new SharedFiles<FileIdentity, const VideoFile>;
    QorPicture::Content content;
    if (isVideoFile(path))
        content.videoData = videos.get(findIdentity(path), [&] { return readVideo(path); });
    else
        content.mips = pictures.get(findIdentity(path), [&] {
            PictureRoom room;
            auto mips = std::make_shared<PictureMips>(loadPicture(path, MaxTexturePixels, &room));
            if (wantMips)
                mips->buildMips(); // before others draw it
            return mips;
        });
    return content;
} catch (const NoPictureRoom& lack) { // the file is a picture, so the cache may keep it
    return whenThereIs(lack);
}

bool areAlike(const TruePicture& a, const TruePicture& b)
{
    constexpr int MostLost = 8; // of 255, in a model that keeps its pictures well
    if (a.getSize() != b.getSize())
        return false;
    const ConstPixelView one = a.pixels(), other = b.pixels();
    for (int y = 0; y < one.height; ++y)
        if (!std::equal(one.row(y), one.row(y) + 3 * one.width, other.row(y),
                        [](int p, int q) { return std::abs(p - q) <= MostLost; }))
            return false;
    return true;
}

// With what a file was last compared. To read hundreds of pictures takes long, and a host may save every
// minute.
struct Comparison {
    std::weak_ptr<PictureMips> pixels;
    bool areAlike;
};
std::map<FileIdentity, Comparison>& comparisons()
{
    static auto& all = *new std::map<FileIdentity, Comparison>;
    return all;
}

} // namespace

QorPicture::~QorPicture()
{
    setPlayer(nullptr);
    abandonDownload();
    stopAwaitingRoom();
    keepText({});
}

QorPicture& QorPicture::operator=(const QorPicture& other)
{
    UniNode::operator=(other);
    setFileName(other.fileName_);
    setText(other.text_);
    setRepeatVideo(other.repeatVideo_);
    setVideoData(other.videoData_);
    if (other.mips_ && !other.videoData_) { // the file may have gone since
        mips_ = other.mips_;
        loadPending_ = false;
    }
    return *this;
}

bool QorPicture::isSameAs(const UniNode& other) const
{
    const auto* picture = dynamic_cast<const QorPicture*>(&other);
    return picture && !fileName_.empty() && picture->fileName_ == fileName_ &&
           picture->videoData_ == videoData_;
}

std::optional<std::size_t> QorPicture::valueHash() const
{
    return fileName_.empty() ? std::nullopt : std::optional(hashTogether(fileName_));
}

UniListBase& QorPicture::listIn(QorUniverse& universe) const { return universe.pictures; }

void QorPicture::setFileName(std::string_view name)
{
    if (!store(fileName_, name))
        return;
    keepText({});
    beginAnew();
}

void QorPicture::setText(const std::optional<PictureText>& text)
{
    if (!keepText(text))
        return;
    if (text_)
        fileName_.clear();
    beginAnew();
}

// Nobody could read more than a page of it.
bool QorPicture::keepText(const std::optional<PictureText>& text)
{
    constexpr std::size_t MostLetters = 2000;
    std::optional<PictureText> kept = text;
    if (kept && kept->words.size() > MostLetters)
        kept->words = cutToLength(kept->words, MostLetters);
    texts_ -= text_ ? 1 : 0;
    const bool isOther = store(text_, kept);
    texts_ += text_ ? 1 : 0;
    return isOther;
}

void QorPicture::beginAnew()
{
    owner_ = TraceOwnership::current();
    setVideoData(nullptr);
    setPicture(nullptr);
    loadPending_ = text_ || !fileName_.empty();
}

void QorPicture::setRepeatVideo(bool repeat)
{
    set(repeatVideo_, repeat);
    if (player_)
        player_->setRepeat(repeat);
}

void QorPicture::setVideoData(VideoData data)
{
    if (!store(videoData_, std::move(data)))
        return;
    setPlayer(nullptr);
    isVideoNew_ = videoData_ != nullptr;
    loadPending_ = false;
    touch();
}

Str QorPicture::findPlace() const
{
    const QorUniverse* const universe = getUniverse();
    return findNamedFile(fileName_, universe ? universe->getName() : Str());
}

bool QorPicture::isHeldBy(const Str& file) const
try {
    if (!mips_ && !videoData_)
        return true;
    const FileIdentity version = findIdentity(file);
    if (const auto known = comparisons().find(version);
        mips_ && known != comparisons().end() && known->second.pixels.lock() == mips_)
        return known->second.areAlike;
    const Content there = readFile(file, false);
    if (there.lackedBytes > 0)
        return false;
    if (videoData_ || !there.mips)
        return there.videoData == videoData_;
    const bool isHeld = there.mips == mips_ || areAlike(there.mips->picture(), mips_->picture());
    std::erase_if(comparisons(), [](const auto& entry) { return entry.second.pixels.expired(); });
    comparisons()[version] = {mips_, isHeld};
    return isHeld;
} catch (const std::exception&) {
    return false;
}

// What is loaded stays so: only the way to the file is another one.
void QorPicture::cameFrom(const QorUniverse& source)
{
    if (source.getName() != getUniverse()->getName())
        fileName_ = absoluteStoredPath(fileName_, source.getName());
}

void QorPicture::load(bool wantMips, bool wantBumpMips)
{
    findFile();
    try {
        if (hasFileToRead())
            takeFile(readFile(std::exchange(file_, {}), wantMips));
        if (std::exchange(isVideoNew_, false))
            openVideo();
    } catch (const std::exception& reason) {
        tell(Str("cannot be loaded: ") + reason.what());
    }
    if (mips_ && wantMips)
        mips_->buildMips();
    if (mips_ && wantBumpMips && lackedBytes_ == 0)
        try {
            mips_->buildBumpMips();
        } catch (const NoPictureRoom& lack) {
            awaitRoom(lack.bytes);
        }
}

bool QorPicture::needsLoad(bool wantMips, bool wantBumpMips) const
{
    return hasFileToRead() || isVideoNew_ ||
           (mips_ && ((wantMips && !mips_->getMipLevel(1).picture) ||
                      (wantBumpMips && !mips_->getMipLevel2(1).picture)));
}

void QorPicture::findFile()
{
    Str place = takePendingPlace();
    if (isAddress(place))
        fetchFrom(place);
    else if (!place.empty())
        file_ = std::move(place);
}

void QorPicture::fetch()
{
    if (const Str place = hasFileToRead() ? std::exchange(file_, {}) : takePendingPlace(); !place.empty())
        fetchFrom(place);
}

// False when there is nothing to be loaded, or nothing any more.
bool QorPicture::takePending() { return !mips_ && lackedBytes_ == 0 && std::exchange(loadPending_, false); }

// A text goes on waiting until it is drawn.
Str QorPicture::takePendingPlace() { return !text_ && takePending() ? findPlace() : Str(); }

// About 640 x 480 pixels. A large shop has thousands of products, whose letters are small on the screen:
// there all get less, so that they have room in memory.
void QorPicture::draw()
try {
    if (!text_ || !takePending())
        return;
    constexpr float Most = 640 * 480, ForAll = 16e6f, Least = 300;
    const float pixels = std::min(Most, ForAll / static_cast<float>(std::bit_ceil(texts_)));
    if (pixels >= Least) // else nobody could read it
        mips_ = drawText(*text_, pixels);
} catch (const NoPictureRoom& lack) {
    takeFile(whenThereIs(lack));
}

void QorPicture::fetchFrom(const Str& place)
{
    fetched_ = std::make_shared<Content>();
    download_.emplace(place, BackgroundDownload::AtTheEnd,
                      [fetched = fetched_](const Str& file) { *fetched = readFile(file, true); });
    latestNews = steadyMilliseconds();
    picturesOnTheirWay().push_back(this);
}

void QorPicture::takeFile(Content content)
{
    mips_ = std::move(content.mips);
    videoData_ = std::move(content.videoData);
    isVideoNew_ = videoData_ != nullptr;
    loadPending_ = content.loadPending;
    if (content.lackedBytes > 0)
        awaitRoom(content.lackedBytes);
}

// Once somebody knows that there is no room, more pictures without any are no news.
void QorPicture::awaitRoom(std::int64_t bytes)
{
    lackedBytes_ = bytes;
    if (homelessPictures().add(*this, owner_.get()))
        tell("stays empty, and so may others, until there is memory for it: the pictures take all that this "
             "machine can spare");
}

void QorPicture::stopAwaitingRoom()
{
    if (std::exchange(lackedBytes_, 0) > 0)
        homelessPictures().remove(*this);
}

void QorPicture::retryWhereRoomIs()
{
    constexpr double Pause = 1000; // milliseconds
    static double nextLook = 0;
    const std::vector<QorPicture*> pictures = homelessPictures().get();
    if (pictures.empty() || steadyMilliseconds() < nextLook)
        return;
    std::int64_t room = PictureRoom::find();
    for (QorPicture* const picture : pictures)
        if (picture->lackedBytes_ <= room) {
            room -= picture->lackedBytes_;
            picture->stopAwaitingRoom();
            picture->touch();
        }
    nextLook = steadyMilliseconds() + Pause;
}

void QorPicture::openVideo()
{
    setPlayer(std::make_shared<VideoPlayer>(videoData_));
    hasToldStandstill_ = false;
    player_->setRepeat(repeatVideo_);
    player_->play(VideoPlayer::DoIt);
}

void QorPicture::setPlayer(std::shared_ptr<VideoPlayer> player)
{
    // What nobody else keeps ends at once, and does not first finish what it reads.
    if (player_ && screens().remove(*player_, *this) && player_.use_count() > 1)
        player_->setScreen(false);
    player_ = std::move(player);
    if (!player_)
        return;
    screens().put(*player_, *this);
    player_->setScreen(true);
}

void QorPicture::takeFrame()
{
    if (auto frame = player_->takeFrame()) {
        mips_ = std::move(frame);
        touch();
    }
    if (player_->lacksMemory() && !std::exchange(hasToldStandstill_, true))
        tell("stands still, since the other videos take all the memory that they may have");
}

void QorPicture::tell(const Str& news, const Str& place) const
{
    const TraceOwnership ownership(owner_.get());
    traceMessage("The picture \"" + withoutUser(place.empty() ? fileName_ : place) + "\" " + news);
}

bool QorPicture::takeDownload()
{
    const std::optional<Download> result = download_->take();
    if (!result)
        return false;
    download_.reset();
    latestNews = steadyMilliseconds();
    const auto fetched = std::exchange(fetched_, nullptr);
    if (result->file.empty()) {
        tell("cannot be loaded: " + result->failure, result->place);
    } else {
        takeFile(std::move(*fetched));
        touch();
    }
    return true;
}

double QorPicture::getSilence() { return steadyMilliseconds() - latestNews; }

void QorPicture::abandonDownload()
{
    if (!download_)
        return;
    download_.reset();
    fetched_.reset();
    std::erase(picturesOnTheirWay(), this);
}

void QorPicture::takeArrivals()
{
    const QorUniverse::OnlyShown onlyShown;
    std::erase_if(picturesOnTheirWay(), [](QorPicture* picture) { return picture->takeDownload(); });
    for (QorPicture* const picture : screens().getPictures())
        picture->takeFrame();
    retryWhereRoomIs();
}

void QorPicture::setPicture(std::unique_ptr<TruePicture> picture)
{
    sharePixels(picture ? std::make_shared<PictureMips>(std::move(picture)) : nullptr);
}

void QorPicture::sharePixels(std::shared_ptr<PictureMips> pixels)
{
    abandonDownload();
    stopAwaitingRoom();
    file_.clear();
    mips_ = std::move(pixels);
    touch();
}

QorPicture::Content QorPicture::getContent() const
{
    if (text_) // which is drawn again
        return {.loadPending = true};
    const bool isFrame = player_ && player_->getFrame() == mips_;
    return {isFrame ? nullptr : mips_, loadPending_ || isOnItsWay() || hasFileToRead(), videoData_, player_,
            lackedBytes_};
}

void QorPicture::setContent(Content content)
{
    setPicture(nullptr);
    setVideoData(std::move(content.videoData));
    setPlayer(std::move(content.player));
    isVideoNew_ = isVideoNew_ && !player_;
    mips_ = player_ && !content.mips ? player_->getFrame() : std::move(content.mips);
    loadPending_ = content.loadPending;
    if (content.lackedBytes > 0)
        awaitRoom(content.lackedBytes);
}

} // namespace qorin
