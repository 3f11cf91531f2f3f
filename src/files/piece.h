// What a snapshot keeps of one thing: a node, an instance in an object, or the scene as a whole. Snapshots
// share the pieces that are the same in them, so a change costs what it changes.
//
// The record of a piece is the one that files have. It refers to other things by their places in lists that
// stand beside it, so it stays the same, whatever comes and goes around them.
#pragma once

#include "files/packed_pixels.h"
#include "scene/anim_value.h"
#include "scene/keepsake.h"
#include "scene/qor_picture.h"
#include "scene/qor_shape.h"
#include "scene/qor_universe.h"

#include <variant>

namespace qorin {

class Piece {
public:
    // Nodes have the place of their list in QorUniverse::lists(), but for the default ones, which no snapshot
    // needs.
    static constexpr std::uint8_t NodeKinds = QorUniverse::ListCount - 2, Instance = NodeKinds,
                                  Whole = NodeKinds + 1;
    std::uint8_t kind = Whole;

    // In place of an identity.
    static constexpr std::uint64_t WholeScene = 0;

    std::uint64_t holder = 0;    // of an instance: the object in which it stands
    std::uint64_t listOrder = 0; // of a node

    std::vector<std::uint8_t> record;

    // These answer the number by which the record refers to something.
    std::int32_t addItem(const RecordedItem& item); // of the same scene
    std::int32_t addStranger(UniNode& node);
    std::int32_t addTrack(const AnimTrack& track); // from 1

    const std::vector<std::uint64_t>& getItems() const { return items_; } // by identity

    // Whom a number means: an identity, or a node of another scene, which is null when it has gone since.
    using Item = std::variant<std::uint64_t, UniNode*>;
    Item findItem(std::int64_t number) const;

    struct Track {
        AnimCurve curve;
        std::uint64_t order;
        bool operator==(const Track&) const = default;
    };
    const Track* findTrack(std::int32_t number) const;

    // A mesh or a picture, which the scene goes on with. So it takes memory here only once that has another
    // one.
    void setContent(QorShape::Content shape);
    void setContent(QorPicture::Content picture);
    const QorShape::Content& getShape() const { return std::get<QorShape::Content>(more_->content); }
    QorPicture::Content getPicture() const;

    // While somebody has the answer, whoever reads the picture needs no memory for it.
    std::shared_ptr<PictureMips> unpack() const;

    // See Keepsake::giveAway.
    void giveAwayStrangers() const;

    // What goes with this piece, where only snapshots have it any more. Pixels may be packed for that.
    std::size_t countBytes();

    // Whether the things are the same. A picture whose file nobody has looked for yet is the same as when
    // that has been read.
    bool operator==(const Piece& other) const;

private:
    struct Picture {
        QorPicture::Content content;
        std::shared_ptr<PackedPixels> packed; // in place of its pixels

        void pack();
        bool operator==(const Picture& other) const;
    };

    // Most pieces have none of it.
    struct More {
        std::vector<std::shared_ptr<Keepsake>> strangers;
        std::vector<Track> tracks;
        std::variant<std::monostate, QorShape::Content, Picture> content;
    };
    More& more();

    static constexpr std::int32_t FirstStranger = -2; // by this number, the next one by -3

    std::vector<std::uint64_t> items_;
    std::unique_ptr<More> more_;
};

// How maps of pieces refer to one.
class PieceRef {
public:
    PieceRef() = default;
    explicit PieceRef(std::shared_ptr<Piece> piece) : piece_(std::move(piece)) {}

    explicit operator bool() const { return piece_ != nullptr; }
    Piece* operator->() const { return piece_.get(); }
    Piece& operator*() const { return *piece_; }
    bool operator==(const PieceRef& other) const
    {
        return piece_ == other.piece_ || (piece_ && other.piece_ && *piece_ == *other.piece_);
    }

private:
    std::shared_ptr<Piece> piece_;
};

} // namespace qorin
