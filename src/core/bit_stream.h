// Strings of bits, as the system's own codes pack them: the first bit is the lowest bit of the first byte,
// and a field of several bits starts with its lowest.
//
// As stored, a string is its number of bits as 32 bits, then as many bytes as they fill.
#pragma once

#include "core/byte_reader.h"
#include "core/byte_writer.h"

#include <algorithm>

namespace qorin {

// Reads bits one after another. Behind the last one come zeros without end, so that damaged codes yield wrong
// values and never memory that is not theirs. The bytes are not owned.
class BitStream {
public:
    explicit BitStream(ByteReader& reader)
    {
        behind_ = reader.read<std::uint32_t>();
        next_ = reader.take((behind_ + 7) / 8).data();
    }

    std::size_t left() const { return ready_ + behind_; }
    bool atEnd() const { return left() == 0; }

    // The next 32 bits and some more, which stay where they are.
    std::uint64_t peek()
    {
        if (ready_ < 32)
            refill();
        return window_;
    }

    // Takes up to 32 bits of those that peek() has shown.
    void skip(unsigned count)
    {
        window_ >>= count;
        ready_ -= std::min(count, ready_);
    }

    // A field of up to 32 bits.
    std::uint32_t take(unsigned count)
    {
        const std::uint64_t field = peek() & ((std::uint64_t{1} << count) - 1);
        skip(count);
        return static_cast<std::uint32_t>(field);
    }

private:
    void refill()
    {
        if (behind_ >= 64) {
            // A byte that fits only in part does not count yet; the next time puts the same bits there again.
            std::uint64_t bytes;
            std::memcpy(&bytes, next_, sizeof bytes);
            window_ |= bytes << ready_;
            const unsigned whole = (64 - ready_) / 8;
            next_ += whole;
            behind_ -= 8 * whole;
            ready_ += 8 * whole;
            return;
        }
        while (behind_ > 0 && ready_ <= 56) {
            const unsigned count = static_cast<unsigned>(std::min<std::size_t>(behind_, 8));
            window_ |= std::uint64_t{*next_++ & ((1u << count) - 1)} << ready_;
            behind_ -= count;
            ready_ += count;
        }
    }

    std::uint64_t window_ = 0; // the next bits
    unsigned ready_ = 0;       // how many of them count
    const std::uint8_t* next_;
    std::size_t behind_; // how many bits follow those in the window
};

class BitWriter {
public:
    // The lowest `count` bits of the field, 32 at most.
    void write(std::uint32_t field, unsigned count)
    {
        pending_ |= (field & ((std::uint64_t{1} << count) - 1)) << pendingCount_;
        pendingCount_ += count;
        if (pendingCount_ >= 32) {
            words_.push_back(static_cast<std::uint32_t>(pending_));
            pending_ >>= 32;
            pendingCount_ -= 32;
        }
    }

    void store(ByteWriter& out) const
    {
        out.write(static_cast<std::uint32_t>(words_.size() * 32 + pendingCount_));
        out.append({reinterpret_cast<const std::uint8_t*>(words_.data()), words_.size() * 4});
        out.append({reinterpret_cast<const std::uint8_t*>(&pending_), (pendingCount_ + 7) / 8});
    }

private:
    std::vector<std::uint32_t> words_;
    std::uint64_t pending_ = 0;
    unsigned pendingCount_ = 0; // fewer than 32 between two calls
};

} // namespace qorin
