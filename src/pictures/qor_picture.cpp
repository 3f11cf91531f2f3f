#include "pictures/qor_picture.h"

#include "core/file_names.h"
#include "core/hash.h"
#include "core/wake.h"
#include "os/download.h"
#include "pictures/pending_frames.h"
#include "pictures/picture_files.h"
#include "scene/qor_universe.h"

#include <vector>

namespace qorin {

namespace {

// Neither is ever destroyed, since players may live until the process ends.
PendingFrames& pendingFrames()
{
    static PendingFrames& frames = *new PendingFrames;
    return frames;
}

std::vector<QorPicture*>& picturesOnTheirWay()
{
    static std::vector<QorPicture*>& pictures = *new std::vector<QorPicture*>;
    return pictures;
}

} // namespace

QorPicture::~QorPicture()
{
    pendingFrames().drop(*this);
    abandonDownload();
}

QorPicture& QorPicture::operator=(const QorPicture& other)
{
    UniNode::operator=(other);
    setFileName(other.fileName_);
    setRepeatVideo(other.repeatVideo_);
    setVideoData(other.videoData_);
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
    loadPending_ = !fileName_.empty();
    videoData_ = nullptr;
    owner_ = TraceOwnership::current();
    pendingFrames().drop(*this);
    setPicture(nullptr);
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
    if (!file_.empty())
        readFile();
    if (mips_ && wantMips)
        mips_->buildMips();
    if (mips_ && wantBumpMips)
        mips_->buildBumpMips();
}

bool QorPicture::needsLoad(bool wantMips, bool wantBumpMips) const
{
    return !file_.empty() || (mips_ && ((wantMips && !mips_->getMipLevel(1).picture) ||
                                        (wantBumpMips && !mips_->getMipLevel2(1).picture)));
}

void QorPicture::findFile()
{
    if (mips_ || !std::exchange(loadPending_, false))
        return;
    const QorUniverse* universe = getUniverse();
    Str place = resolveStoredPath(fileName_, universe ? universe->getName() : Str());
    if (!isAddress(place)) {
        file_ = std::move(place);
        return;
    }
    download_.emplace(place);
    picturesOnTheirWay().push_back(this);
}

void QorPicture::readFile()
{
    const Str file = std::exchange(file_, {});
    try {
        mips_ = std::make_shared<PictureMips>(loadPicture(file, MaxTexturePixels));
    } catch (const std::exception& reason) {
        tellFailure(reason.what());
    }
}

void QorPicture::tellFailure(const Str& reason) const
{
    const TraceOwnership ownership(owner_.get());
    traceMessage("The picture \"" + withoutUser(fileName_) + "\" cannot be loaded: " + reason);
}

bool QorPicture::takeDownload()
{
    const std::optional<BackgroundDownload::Result> result = download_->take();
    if (!result)
        return false;
    download_.reset();
    file_ = result->file;
    if (file_.empty())
        tellFailure(result->failure);
    else
        touch();
    return true;
}

void QorPicture::abandonDownload()
{
    if (!download_)
        return;
    download_.reset();
    std::erase(picturesOnTheirWay(), this);
}

void QorPicture::takeArrivals()
{
    std::erase_if(picturesOnTheirWay(), [](QorPicture* picture) { return picture->takeDownload(); });
    for (auto& [picture, frame] : pendingFrames().takeAll())
        picture->setPicture(std::move(frame));
}

void QorPicture::setPicture(std::unique_ptr<TruePicture> picture)
{
    abandonDownload();
    file_.clear();
    mips_ = picture ? std::make_shared<PictureMips>(std::move(picture)) : nullptr;
    touch();
}

void QorPicture::setContent(Content content)
{
    setPicture(nullptr);
    mips_ = std::move(content.mips);
    loadPending_ = content.loadPending;
    videoData_ = std::move(content.videoData);
}

bool QorPicture::releaseCache()
{
    if (!mips_)
        return false;
    mips_->releaseChains();
    touch(); // materials remember where the pixels were
    return true;
}

void QorPicture::newFrame(std::span<const std::uint8_t> pixels, PictureSize size)
{
    auto frame = TruePicture::fromVideoFrame(pixels, size);
    if (!frame)
        return;
    pendingFrames().put(*this, std::move(frame));
    wakePlayers();
}

} // namespace qorin
