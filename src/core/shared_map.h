// A map from numbers to pointers, or to what can be none as these can. Its copies share all that is the same
// in them: a copy costs nothing, a change some hundred bytes, and who compares two looks only at what is
// different.
//
//     SharedMap<Name> now;
//     now.set(7, name("seven"));
//     const SharedMap<Name> before = now;
//     now.set(7, name("7"));                 // `before` still has "seven"
//     SharedMap<Name>::compare(before, now, [](std::uint64_t key, const Name& then, const Name& now) { ...
//     });
//     const SharedMap<Name> both = SharedMap<Name>::merge(mine, before, now);
//
// One thread at a time may use maps that share.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <utility>

namespace qorin {

template <class Value>
class SharedMap {
    // A number is taken apart into digits, and each digit chooses a branch. Small numbers need few.
    static constexpr int Bits = 4;
    static constexpr std::size_t Width = std::size_t{1} << Bits;

    struct Knot {
        virtual ~Knot() = default;
    };
    using Link = std::shared_ptr<Knot>;
    struct Fork final : Knot {
        std::array<Link, Width> branches;
    };
    struct Leaf final : Knot {
        std::array<Value, Width> values{};
    };

public:
    // None for a number that has no value.
    const Value& find(std::uint64_t key) const
    {
        if (!fits(key, height_))
            return None;
        const Knot* knot = root_.get();
        for (int level = height_; knot && level > 0; --level)
            knot = static_cast<const Fork*>(knot)->branches[digit(key, level)].get();
        return valueIn(knot, digit(key, 0));
    }

    void set(std::uint64_t key, Value value)
    {
        while (!fits(key, height_))
            grow();
        Link* link = &root_;
        for (int level = height_; level > 0; --level)
            link = &own<Fork>(*link).branches[digit(key, level)];
        own<Leaf>(*link).values[digit(key, 0)] = std::move(value);
    }

    void erase(std::uint64_t key)
    {
        if (find(key))
            eraseIn(root_, height_, key);
    }

    // Calls `visit` with each number whose values differ, and both of them. What the copies share is passed
    // over.
    template <class Visit>
    static void compare(const SharedMap& a, const SharedMap& b, Visit visit)
    {
        const int height = std::max(a.height_, b.height_);
        compareIn(a.grown(height).get(), b.grown(height).get(), height, 0, visit);
    }

    // What `mine` is when it changes as another one has, from `before` to `after`. Where it differs from
    // `before`, it stays as it is. This, too, looks only at what is different.
    static SharedMap merge(const SharedMap& mine, const SharedMap& before, const SharedMap& after)
    {
        SharedMap merged;
        merged.height_ = std::max({mine.height_, before.height_, after.height_});
        merged.root_ = mergeIn(mine.grown(merged.height_), before.grown(merged.height_),
                               after.grown(merged.height_), merged.height_);
        return merged;
    }

private:
    static constexpr bool fits(std::uint64_t key, int height)
    {
        const int bits = Bits * (height + 1);
        return bits >= 64 || key >> bits == 0;
    }
    static constexpr std::size_t digit(std::uint64_t key, int level)
    {
        return static_cast<std::size_t>(key >> (Bits * level)) % Width;
    }

    // For more digits.
    void grow()
    {
        if (root_) {
            auto fork = std::make_shared<Fork>();
            fork->branches[0] = std::move(root_);
            root_ = std::move(fork);
        }
        ++height_;
    }

    Link grown(int height) const
    {
        SharedMap high = *this;
        while (high.height_ < height)
            high.grow();
        return high.root_;
    }

    // What another map has as well is copied before it changes.
    template <class Kind>
    static Kind& own(Link& link)
    {
        if (!link)
            link = std::make_shared<Kind>();
        else if (link.use_count() != 1)
            link = std::make_shared<Kind>(static_cast<const Kind&>(*link));
        return static_cast<Kind&>(*link);
    }

    static bool isEmpty(const auto& places)
    {
        return std::ranges::none_of(places, [](const auto& place) { return bool(place); });
    }

    // An empty knot goes.
    static void eraseIn(Link& link, int level, std::uint64_t key)
    {
        const auto eraseFrom = [&](auto& places, auto eraseThere) {
            eraseThere(places[digit(key, level)]);
            if (isEmpty(places))
                link = nullptr;
        };
        if (level == 0)
            eraseFrom(own<Leaf>(link).values, [](Value& value) { value = Value(); });
        else
            eraseFrom(own<Fork>(link).branches, [&](Link& branch) { eraseIn(branch, level - 1, key); });
    }

    static const Value& valueIn(const Knot* knot, std::size_t place)
    {
        return knot ? static_cast<const Leaf*>(knot)->values[place] : None;
    }

    static const Link& branchIn(const Knot* knot, std::size_t place)
    {
        return knot ? static_cast<const Fork*>(knot)->branches[place] : NoLink;
    }

    template <class Visit>
    static void compareIn(const Knot* a, const Knot* b, int level, std::uint64_t keys, Visit& visit)
    {
        if (a == b)
            return;
        for (std::size_t place = 0; place < Width; ++place) {
            const std::uint64_t key = keys << Bits | place;
            if (level > 0) {
                compareIn(branchIn(a, place).get(), branchIn(b, place).get(), level - 1, key, visit);
                continue;
            }
            const Value &inA = valueIn(a, place), &inB = valueIn(b, place);
            if (!(inA == inB))
                visit(key, inA, inB);
        }
    }

    static Link mergeIn(const Link& mine, const Link& before, const Link& after, int level)
    {
        if (mine == before)
            return after;
        if (before == after || mine == after)
            return mine;
        if (level == 0) {
            auto leaf = std::make_shared<Leaf>();
            for (std::size_t place = 0; place < Width; ++place) {
                const Value& own = valueIn(mine.get(), place);
                leaf->values[place] = own == valueIn(before.get(), place) ? valueIn(after.get(), place) : own;
            }
            return shareIn(leaf, leaf->values, mine, after, valueIn);
        }
        auto fork = std::make_shared<Fork>();
        for (std::size_t place = 0; place < Width; ++place)
            fork->branches[place] = mergeIn(branchIn(mine.get(), place), branchIn(before.get(), place),
                                            branchIn(after.get(), place), level - 1);
        return shareIn(fork, fork->branches, mine, after, branchIn);
    }

    // A new knot, unless one of those that are there holds the same.
    static Link shareIn(const Link& knot, const auto& places, const Link& mine, const Link& after,
                        const auto& findIn)
    {
        if (isEmpty(places))
            return nullptr;
        for (const Link* const known : {&mine, &after}) {
            std::size_t place = 0;
            while (place < Width && places[place] == findIn(known->get(), place))
                ++place;
            if (place == Width)
                return *known;
        }
        return knot;
    }

    static inline const Value None{};
    static inline const Link NoLink{};

    Link root_;
    int height_ = 0; // digits behind the first one
};

} // namespace qorin
