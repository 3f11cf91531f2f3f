#include "files/piece.h"

#include <algorithm>

namespace qorin {

namespace {

std::int32_t lastPlace(const auto& list) { return static_cast<std::int32_t>(list.size()) - 1; }

bool isSame(const QorShape::Content& a, const QorShape::Content& b)
{
    return a.vertices == b.vertices && a.faces == b.faces;
}

std::size_t countOwnBytes(const QorShape::Content& shape)
{
    std::size_t bytes = 0;
    if (!shape.vertices.isShared())
        bytes += shape.vertices->capacity() * sizeof(ShapeVertex);
    if (!shape.faces.isShared()) {
        bytes += shape.faces->capacity() * sizeof(ShapeFace);
        for (const ShapeFace& face : *shape.faces)
            bytes += face.neighbours.capacity() * sizeof(std::uint32_t);
    }
    return bytes;
}

} // namespace

Piece::More& Piece::more()
{
    if (!more_)
        more_ = std::make_unique<More>();
    return *more_;
}

std::int32_t Piece::addItem(const RecordedItem& item)
{
    const std::uint64_t identity = item.getIdentity();
    const auto known = std::ranges::find(items_, identity);
    if (known != items_.end())
        return static_cast<std::int32_t>(known - items_.begin());
    items_.push_back(identity);
    return lastPlace(items_);
}

std::int32_t Piece::addStranger(UniNode& node)
{
    std::vector<std::shared_ptr<Keepsake>>& all = more().strangers;
    auto known = std::ranges::find(all, &node, &Keepsake::get);
    if (known == all.end())
        known = all.insert(known, Keepsake::of(node));
    return FirstStranger - static_cast<std::int32_t>(known - all.begin());
}

std::int32_t Piece::addTrack(const AnimTrack& track)
{
    more().tracks.push_back({track, track.getOrder()});
    return lastPlace(more_->tracks) + 1;
}

Piece::Item Piece::findItem(std::int64_t number) const
{
    if (number >= 0 && number < std::ssize(items_))
        return items_[static_cast<std::size_t>(number)];
    const std::int64_t stranger = FirstStranger - number;
    if (more_ && stranger >= 0 && stranger < std::ssize(more_->strangers))
        return more_->strangers[static_cast<std::size_t>(stranger)]->get();
    return nullptr;
}

const Piece::Track* Piece::findTrack(std::int32_t number) const
{
    return more_ && number >= 1 && number <= std::ssize(more_->tracks)
               ? &more_->tracks[static_cast<std::size_t>(number) - 1]
               : nullptr;
}

void Piece::setContent(QorShape::Content shape) { more().content = std::move(shape); }
void Piece::setContent(QorPicture::Content picture) { more().content = Picture{std::move(picture), nullptr}; }

QorPicture::Content Piece::getPicture() const
{
    const Picture& picture = std::get<Picture>(more_->content);
    QorPicture::Content content = picture.content;
    if (picture.packed)
        content.mips = picture.packed->unpack();
    return content;
}

std::shared_ptr<PictureMips> Piece::unpack() const
{
    const auto* const picture = more_ ? std::get_if<Picture>(&more_->content) : nullptr;
    return picture && picture->packed ? picture->packed->unpack() : nullptr;
}

void Piece::Picture::pack()
{
    constexpr std::size_t LeastGain = 4; // photographs stay as they are
    if (!content.mips || content.mips.use_count() > 1)
        return;
    auto smaller = std::make_shared<PackedPixels>(content.mips);
    if (smaller->countBytes() * LeastGain >= qorin::countBytes(*content.mips))
        return;
    packed = std::move(smaller);
    content.mips = nullptr;
}

bool Piece::Picture::operator==(const Picture& other) const
{
    if (content.videoData != other.content.videoData)
        return false;
    if (content.loadPending || other.content.loadPending)
        return true;
    const auto pixels = [](const Picture& picture) {
        return picture.packed ? picture.packed->findShown() : picture.content.mips;
    };
    return (packed && packed == other.packed) ||
           (pixels(*this) == pixels(other) && (pixels(*this) || (!packed && !other.packed)));
}

void Piece::giveAwayStrangers() const
{
    if (more_)
        for (const auto& stranger : more_->strangers)
            stranger->giveAway();
}

std::size_t Piece::countBytes()
{
    std::size_t bytes = sizeof *this + record.capacity() + items_.capacity() * sizeof items_.front();
    if (!more_)
        return bytes;
    bytes += sizeof *more_;
    for (const Track& track : more_->tracks)
        bytes += sizeof track + track.curve.keys.size() * 2 * sizeof(Vect3);
    if (const auto* const shape = std::get_if<QorShape::Content>(&more_->content))
        bytes += countOwnBytes(*shape);
    if (auto* const picture = std::get_if<Picture>(&more_->content)) {
        picture->pack();
        const QorPicture::Content& content = picture->content;
        if (picture->packed)
            bytes += picture->packed->countBytes();
        else if (content.mips && content.mips.use_count() == 1)
            bytes += qorin::countBytes(*content.mips);
        if (content.videoData && content.videoData.use_count() == 1)
            bytes += content.videoData->bytes.size();
    }
    return bytes;
}

bool Piece::operator==(const Piece& other) const
{
    static const More none;
    const More &mine = more_ ? *more_ : none, &theirs = other.more_ ? *other.more_ : none;
    const auto isSameContent = [&] {
        if (mine.content.index() != theirs.content.index())
            return false;
        if (const auto* const shape = std::get_if<QorShape::Content>(&mine.content))
            return isSame(*shape, std::get<QorShape::Content>(theirs.content));
        const auto* const picture = std::get_if<Picture>(&mine.content);
        return !picture || *picture == std::get<Picture>(theirs.content);
    };
    return kind == other.kind && holder == other.holder && listOrder == other.listOrder &&
           record == other.record && items_ == other.items_ &&
           std::ranges::equal(mine.strangers, theirs.strangers, {}, &Keepsake::get, &Keepsake::get) &&
           mine.tracks == theirs.tracks && isSameContent();
}

} // namespace qorin
