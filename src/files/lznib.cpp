#include "files/lznib.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>

namespace qorin {

namespace {

// How far back a match lies is told in one of these forms, the nearest in the shortest. The lowest bits of
// the number say which one it is.
struct OffsetForm {
    unsigned nibbles;
    std::uint32_t nearest; // less one
    std::uint32_t behind;  // the nearest one that is too far
};
struct OffsetForms {
    unsigned markBits;
    std::span<const OffsetForm> forms;
};

// Where little has come yet, matches are near.
constexpr std::size_t NearPart = 2176;
constexpr OffsetForm NearForms[] = {{2, 0, 128}, {3, 128, 2176}};
constexpr OffsetForm FarForms[] = {{2, 0, 64}, {3, 64, 1088}, {4, 1088, 17472}, {5, 17472, 279615}};
constexpr OffsetForms formsAt(std::size_t position)
{
    return position <= NearPart ? OffsetForms{1, NearForms} : OffsetForms{2, FarForms};
}

// Lengths begin at 3. What a nibble cannot hold goes into a byte, and what that cannot hold into two more.
constexpr std::size_t ShortestMatch = 3, FirstByteLength = 18, FirstLongLength = 273, LongestMatch = 65807;
constexpr std::uint32_t PlainBytes = 0xFFFF;

// Plain bytes come in eights, at least four of these.
constexpr std::size_t PlainUnit = 8, FewestUnits = 4, MostUnits = FewestUnits + 8191;

// Reads units of four bits, the lower half of a byte first.
class NibbleReader {
public:
    explicit NibbleReader(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}

    std::size_t left() const { return 2 * bytes_.size() - position_; }

    // Up to five. Zeros follow behind the end.
    std::uint32_t peek(unsigned nibbles) const
    {
        const std::size_t byte = position_ / 2;
        std::uint32_t window = 0;
        std::memcpy(&window, bytes_.data() + byte, std::min(sizeof window, bytes_.size() - byte));
        return window >> position_ % 2 * 4 & ((1u << 4 * nibbles) - 1);
    }

    bool take(unsigned nibbles, std::uint32_t& value)
    {
        if (nibbles > left())
            return false;
        value = peek(nibbles);
        position_ += nibbles;
        return true;
    }

    // From the next whole byte on; fewer where the end comes before.
    std::span<const std::uint8_t> takeBytes(std::size_t count)
    {
        const std::size_t start = (position_ + 1) / 2;
        const auto bytes = bytes_.subspan(start, std::min(count, bytes_.size() - start));
        position_ = 2 * (start + bytes.size());
        return bytes;
    }

private:
    std::span<const std::uint8_t> bytes_;
    std::size_t position_ = 0;
};

class Unpacker {
public:
    Unpacker(std::span<const std::uint8_t> packed, std::size_t plainSize) : in_(packed), plainSize_(plainSize)
    {
    }

    std::vector<std::uint8_t> run()
    {
        std::uint32_t first = 0;
        if (plainSize_ == 0 || !in_.take(2, first))
            return {};
        plain_.push_back(static_cast<std::uint8_t>(first));
        while (isGoingOn() && readGroup())
            ;
        return std::move(plain_);
    }

private:
    bool isGoingOn() const { return in_.left() >= 2 && plain_.size() < plainSize_; }

    bool readGroup()
    {
        std::uint32_t kinds = 0;
        in_.take(2, kinds);
        isGroupOver_ = false;
        for (unsigned bit = 0x80; bit && !isGroupOver_ && isGoingOn(); bit >>= 1)
            if (!(kinds & bit ? readMatch(kinds) : readByte()))
                return false;
        return true;
    }

    bool readByte()
    {
        std::uint32_t byte = 0;
        in_.take(2, byte);
        plain_.push_back(static_cast<std::uint8_t>(byte));
        return true;
    }

    bool readMatch(std::uint32_t kinds)
    {
        const OffsetForms forms = formsAt(plain_.size());
        const OffsetForm& form = forms.forms[in_.peek(1) & ((1u << forms.markBits) - 1)];
        std::uint32_t offset = 0, length = 0;
        if (!in_.take(form.nibbles, offset) || !in_.take(1, length))
            return false;
        if (length == 15) {
            if (!in_.take(2, length))
                return false;
            if (length == 255) {
                if (!in_.take(4, length))
                    return false;
                if (length == PlainBytes)
                    return readPlainBytes((kinds & 0x7F) + (offset >> 2 & 0x3F) * 128);
                length += FirstLongLength;
            } else {
                length += FirstByteLength;
            }
        } else {
            length += ShortestMatch;
        }
        return copy(std::size_t{offset >> forms.markBits} + form.nearest + 1, length);
    }

    bool readPlainBytes(std::size_t moreUnits)
    {
        isGroupOver_ = true;
        const std::size_t count = PlainUnit * (FewestUnits + moreUnits);
        if (count > plainSize_ - plain_.size())
            return false;
        const auto bytes = in_.takeBytes(count);
        plain_.insert(plain_.end(), bytes.begin(), bytes.end());
        return true;
    }

    bool copy(std::size_t distance, std::size_t length)
    {
        const std::size_t position = plain_.size();
        if (distance > position || length > plainSize_ - position)
            return false;
        plain_.resize(position + length);
        std::uint8_t* to = plain_.data() + position;
        const std::uint8_t* const from = to - distance;
        // What is copied may begin with what comes out of it: each round has twice as much to copy from.
        while (length > 0) {
            const std::size_t part = std::min(length, static_cast<std::size_t>(to - from));
            std::memcpy(to, from, part);
            to += part;
            length -= part;
        }
        return true;
    }

    NibbleReader in_;
    const std::size_t plainSize_;
    std::vector<std::uint8_t> plain_;
    bool isGroupOver_ = false;
};

// Finds where the next bytes have stood before.
class MatchFinder {
public:
    explicit MatchFinder(std::span<const std::uint8_t> plain) : plain_(plain)
    {
        latest_.fill(None);
        earlier_.fill(None);
    }

    struct Match {
        std::size_t distance = 0, length = 0;
    };

    // The longest one, and of equal ones the nearest.
    Match find(std::size_t position) const
    {
        // Near matches come first, and after so many a better one is seldom found.
        constexpr int MostTries = 64;
        Match best;
        const std::size_t most = std::min(LongestMatch, plain_.size() - position);
        std::int64_t candidate = latest_[hashAt(position)];
        for (int i = 0; i < MostTries && candidate != None; ++i) {
            const std::size_t distance = position - static_cast<std::size_t>(candidate);
            if (distance > FarForms[3].behind)
                break;
            const std::size_t length = commonLength(static_cast<std::size_t>(candidate), position, most);
            if (length > best.length)
                best = {distance, length};
            if (length == most)
                break;
            const std::int64_t next = earlier_[static_cast<std::size_t>(candidate) % TableSize];
            candidate = next < candidate ? next : std::int64_t{None}; // else its place was taken
        }
        return best;
    }

    void enter(std::size_t position)
    {
        std::int64_t& latest = latest_[hashAt(position)];
        earlier_[position % TableSize] = latest;
        latest = static_cast<std::int64_t>(position);
    }

private:
    static constexpr std::size_t TableSize = 32768;
    static constexpr std::int64_t None = -1;

    std::size_t hashAt(std::size_t position) const
    {
        std::uint32_t four = 0;
        std::memcpy(&four, plain_.data() + position, std::min(sizeof four, plain_.size() - position));
        return four * 2654435761u >> 17;
    }

    std::size_t commonLength(std::size_t a, std::size_t b, std::size_t most) const
    {
        const std::uint8_t* const first = plain_.data() + a;
        const std::uint8_t* const second = plain_.data() + b;
        return static_cast<std::size_t>(std::mismatch(first, first + most, second).first - first);
    }

    std::span<const std::uint8_t> plain_;
    std::array<std::int64_t, TableSize> latest_, earlier_;
};

class Packer {
public:
    explicit Packer(std::span<const std::uint8_t> plain) : plain_(plain), finder_(plain) {}

    std::vector<std::uint8_t> run()
    {
        write(plain_[0], 2);
        finder_.enter(0);
        for (std::size_t position = 1; position < plain_.size();)
            position += addToken(position);
        endGroup();
        writePlainBytes();
        if (plain_.size() == 1)
            write(0xFF, 2); // a group of nothing
        return std::move(packed_);
    }

private:
    using Match = MatchFinder::Match;

    static unsigned nibblesOf(const Match& match, std::size_t position)
    {
        const OffsetForm& form = formOf(match, position);
        return form.nibbles + (match.length < FirstByteLength ? 1 : match.length < FirstLongLength ? 3 : 7);
    }
    static const OffsetForm& formOf(const Match& match, std::size_t position)
    {
        return *std::ranges::find_if(formsAt(position).forms,
                                     [&](const OffsetForm& form) { return match.distance <= form.behind; });
    }

    // Answers how many bytes it stands for.
    std::size_t addToken(std::size_t position)
    {
        Match match = finder_.find(position);
        if (match.length < ShortestMatch || nibblesOf(match, position) >= 2 * match.length)
            match = {0, 1};
        if (groupSize_ == 0)
            groupStart_ = position;
        group_[groupSize_++] = match;
        // Long runs of the same bytes need not be found from everywhere.
        constexpr std::size_t MostEntered = 56;
        for (std::size_t i = 0; i < std::min(match.length, MostEntered); ++i)
            finder_.enter(position + i);
        if (groupSize_ == group_.size())
            endGroup();
        return match.length;
    }

    // Groups of single bytes wait: many of them are stored as they are.
    void endGroup()
    {
        const bool isWhole = groupSize_ == group_.size();
        const auto isByte = [](const Match& match) { return match.distance == 0; };
        if (isWhole && std::ranges::all_of(group_, isByte)) {
            plainStart_ = plainUnits_ == 0 ? groupStart_ : plainStart_;
            if (++plainUnits_ == MostUnits)
                writePlainBytes();
        } else if (groupSize_ > 0) {
            writePlainBytes();
            writeGroup(std::span(group_).first(groupSize_), groupStart_);
        }
        groupSize_ = 0;
    }

    void writePlainBytes()
    {
        // Before that, announcing them costs more than it saves.
        constexpr std::size_t FewestWorthwhile = 8;
        if (plainUnits_ < FewestWorthwhile) {
            constexpr std::array<Match, PlainUnit> Bytes{
                {{0, 1}, {0, 1}, {0, 1}, {0, 1}, {0, 1}, {0, 1}, {0, 1}, {0, 1}}};
            for (std::size_t i = 0; i < plainUnits_; ++i)
                writeGroup(Bytes, plainStart_ + i * PlainUnit);
        } else {
            const std::size_t more = plainUnits_ - FewestUnits;
            write(0x80 | more % 128, 2);
            write(more / 128 * 4, 2);
            writeLength(PlainBytes + FirstLongLength);
            if (isHalfByteFree_)
                write(0xF, 1);
            const auto bytes = plain_.subspan(plainStart_, plainUnits_ * PlainUnit);
            packed_.insert(packed_.end(), bytes.begin(), bytes.end());
        }
        plainUnits_ = 0;
    }

    void writeGroup(std::span<const Match> tokens, std::size_t position)
    {
        unsigned kinds = 0xFFu >> tokens.size();
        for (std::size_t i = 0; i < tokens.size(); ++i)
            kinds |= tokens[i].distance ? 0x80u >> i : 0;
        write(kinds, 2);
        for (const Match& token : tokens) {
            if (token.distance)
                writeMatch(token, position);
            else
                write(plain_[position], 2);
            position += token.length;
        }
    }

    void writeMatch(const Match& match, std::size_t position)
    {
        const OffsetForms forms = formsAt(position);
        const OffsetForm& form = formOf(match, position);
        const auto mark = static_cast<std::size_t>(&form - forms.forms.data());
        write((match.distance - 1 - form.nearest) << forms.markBits | mark, form.nibbles);
        writeLength(match.length);
    }

    void writeLength(std::size_t length)
    {
        if (length < FirstByteLength) {
            write(length - ShortestMatch, 1);
        } else if (length < FirstLongLength) {
            write(15 | (length - FirstByteLength) << 4, 3);
        } else {
            write(0xFFF, 3);
            write(length - FirstLongLength, 4);
        }
    }

    void write(std::size_t value, unsigned nibbles)
    {
        for (; nibbles > 0; --nibbles, value >>= 4) {
            if (isHalfByteFree_)
                packed_.back() |= static_cast<std::uint8_t>((value & 0xF) << 4);
            else
                packed_.push_back(value & 0xF);
            isHalfByteFree_ = !isHalfByteFree_;
        }
    }

    std::span<const std::uint8_t> plain_;
    MatchFinder finder_;
    std::vector<std::uint8_t> packed_;
    bool isHalfByteFree_ = false;

    std::array<Match, 8> group_; // a single byte has no distance
    std::size_t groupSize_ = 0, groupStart_ = 0;
    std::size_t plainStart_ = 0, plainUnits_ = 0; // groups of single bytes that wait
};

} // namespace

std::vector<std::uint8_t> packLznib(std::span<const std::uint8_t> plain)
{
    if (plain.empty())
        return {};
    return std::make_unique<Packer>(plain)->run(); // half a megabyte is much for a host's stack
}

std::vector<std::uint8_t> unpackLznib(std::span<const std::uint8_t> packed, std::size_t plainSize)
{
    return Unpacker(packed, plainSize).run();
}

} // namespace qorin
