#include "core/exceptions.h"
#include "core/links.h"
#include "core/type.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>
#include <stdexcept>

namespace qorin {
namespace {

class Thing : public virtual Obj {
public:
    Thing() = default;
    explicit Thing(const std::function<void(Thing&)>& construct) { construct(*this); }
    ~Thing() override
    {
        if (atEnd)
            atEnd(*this);
    }

    Links<Thing> parts{*this};
    WeakLinks<Thing> watched{*this};
    Link<Thing> next{*this};
    Link<Thing> previous{*this};
    std::function<void(Thing&)> atEnd;
};

class OtherThing : public Thing {};

int living() { return Type::of<Thing>().countInstances(); }

// Puts an object behind the last one of a chain.
void follow(const Ref<Thing>& last, const Ref<Thing>& thing, bool bothWays)
{
    last->next = thing;
    if (bothWays)
        thing->previous = last;
}

// What the roots lead to, found the slow way.
std::set<const Thing*> reachable(const std::vector<Ref<Thing>>& roots)
{
    std::set<const Thing*> found;
    std::vector<const Thing*> open;
    const auto reach = [&](const Thing* thing) {
        if (thing && found.insert(thing).second)
            open.push_back(thing);
    };
    for (const Ref<Thing>& root : roots)
        reach(root.get());
    while (!open.empty()) {
        const Thing& thing = *open.back();
        open.pop_back();
        reach(thing.next.get());
        reach(thing.previous.get());
        for (int i = 1; i <= thing.parts.count(); ++i)
            reach(thing.parts.elementAt(i));
    }
    return found;
}

// Does anything that can be done with a few things, on and on.
class Tinkerer {
public:
    explicit Tinkerer(unsigned seed) : random_(seed) {}

    std::vector<Ref<Thing>> roots = std::vector<Ref<Thing>>(5);
    bool isDone = false;

    void step()
    {
        if (isDone)
            return;
        Ref<Thing>& root = roots[below(roots.size())];
        Thing* const a = anyThing();
        Thing* const b = anyThing();
        const auto action = below(12);
        if (!a || action == 0) {
            if (living() < 40)
                root = create<Thing>();
            if (root && below(3) == 0)
                root->atEnd = [this](Thing&) { step(); };
            return;
        }
        switch (action) {
        case 1:
            root = nullptr;
            break;
        case 2:
            root = a;
            break;
        case 3:
        case 4:
            a->parts.add(b);
            break;
        case 5:
            a->parts.removeFirst();
            break;
        case 6:
            a->parts.removeAll(*b);
            break;
        case 7:
            a->next = b;
            break;
        case 8:
            a->next = nullptr;
            break;
        case 9:
            a->previous = b;
            break;
        case 10:
            a->watched.add(b);
            break;
        default:
            if (below(8) == 0)
                a->destroy();
        }
    }

private:
    std::size_t below(std::size_t count) { return random_() % count; }

    Thing* anyThing()
    {
        const int position = living() ? 1 + static_cast<int>(below(static_cast<std::size_t>(living()))) : 0;
        return dynamic_cast<Thing*>(Type::of<Thing>().instanceAt(position));
    }

    std::mt19937 random_;
};

// Also when destructors join in: after every step, exactly those live that a root leads to.
TEST(Obj, LivesExactlyAsLongAsARootLeadsToIt)
{
    for (unsigned seed = 0; seed < 50; ++seed) {
        Tinkerer tinkerer(seed);
        for (int step = 0; step < 1500; ++step) {
            tinkerer.step();
            ASSERT_EQ(living(), static_cast<int>(reachable(tinkerer.roots).size()))
                << "seed " << seed << ", step " << step;
        }
        tinkerer.isDone = true;
        tinkerer.roots.clear();
        ASSERT_EQ(living(), 0);
    }
}

TEST(Obj, IsHeldWhileAReferenceMovesAlong)
{
    Ref<Thing> walker = create<Thing>();
    walker->next = create<Thing>();
    walker->next->next = create<Thing>();
    walker = walker->next;
    walker = walker->next;
    EXPECT_EQ(living(), 1);
    EXPECT_FALSE(walker->next);

    walker->next = create<Thing>();
    walker->next->next = create<Thing>();
    walker->next = walker->next->next;
    EXPECT_EQ(living(), 2);
}

TEST(Obj, GoesWithAMillionOthers)
{
    for (const bool bothWays : {false, true}) {
        Ref<Thing> first = create<Thing>();
        Ref<Thing> last = first;
        for (int i = 0; i < 1'000'000; ++i) {
            const Ref<Thing> thing = create<Thing>();
            follow(last, thing, bothWays);
            last = thing;
        }
        first = nullptr;
        EXPECT_EQ(living(), bothWays ? 1'000'001 : 1);
        last = nullptr;
        EXPECT_EQ(living(), 0);
    }
}

TEST(Obj, EmptiesWhatRefersToItWhenItGoes)
{
    const Ref<Thing> watcher = create<Thing>();
    Ref<Thing> thing = create<Thing>();
    const Ref<Thing> other = thing;
    const WeakRef<Thing> weak = thing;
    watcher->next = thing;
    watcher->parts.add(thing);
    watcher->parts.add(watcher);
    watcher->watched.add(thing);

    thing = nullptr;
    EXPECT_TRUE(weak);
    other->destroy();
    EXPECT_FALSE(other || weak || watcher->next);
    EXPECT_EQ(watcher->parts.count(), 1);
    EXPECT_TRUE(watcher->watched.isEmpty());

    const WeakRef<Thing> short_ = create<Thing>();
    EXPECT_FALSE(short_);
    watcher->watched.add(create<Thing>());
    EXPECT_TRUE(watcher->watched.isEmpty());
    watcher->parts.clear();
}

TEST(Obj, LeavesNoTraceWhenItsConstructorThrows)
{
    const Ref<Thing> registry = create<Thing>();
    Ref<Thing> kept;
    const auto construct = [&](Thing& thing) {
        kept = &thing;
        kept = nullptr; // the last reference, but not the end of it
        kept = &thing;
        registry->parts.add(&thing);
        thing.parts.add(create<Thing>());
        thing.parts.add(&thing);
        thing.destroy();
        EXPECT_EQ(living(), 2);
        throw std::runtime_error("no");
    };
    EXPECT_THROW(create<Thing>(construct), std::runtime_error);
    EXPECT_FALSE(kept);
    EXPECT_TRUE(registry->parts.isEmpty());
    EXPECT_EQ(living(), 1);
}

TEST(Obj, IsNotDestroyedAgainAfterAPlainDelete)
{
    const Ref<Thing> holder = create<Thing>();
    const Ref<Thing> thing = create<Thing>();
    holder->parts.add(thing);
    delete thing.get();
    EXPECT_FALSE(thing);
    EXPECT_TRUE(holder->parts.isEmpty());
    EXPECT_EQ(living(), 1);
}

// Destructors may do anything with what still lives, and with the object itself.
TEST(Obj, MayBeReferredToWhileItGoes)
{
    Ref<Thing> saved;
    int ends = 0;
    Ref<Thing> thing = create<Thing>();
    thing->atEnd = [&](Thing& self) {
        ++ends;
        const Ref<Thing> again = &self;
        self.parts.add(again);
        self.destroy();
        saved = again;
    };
    thing = nullptr;
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(saved);
    EXPECT_EQ(living(), 0);
}

// A ring goes together. One of its members is taken out by the first that goes, and keeps what it owns
// itself.
TEST(Obj, StaysWhenSomebodyTakesItInTime)
{
    for (const bool bySomeonesLink : {false, true}) {
        const Ref<Thing> survivor = create<Thing>();
        std::vector<Thing*> ring;
        Ref<Thing> last;
        for (int i = 0; i < 6; ++i) {
            const Ref<Thing> thing = create<Thing>();
            if (last)
                follow(last, thing, true);
            last = thing;
            ring.push_back(thing.get());
        }
        Ref<Thing> saved;
        last->atEnd = [&](Thing&) {
            ring[2]->previous = nullptr;
            if (bySomeonesLink)
                survivor->next = ring[2];
            else
                saved = ring[2];
        };
        last = nullptr;
        EXPECT_EQ(living(), 1 + 3);
        EXPECT_EQ(ring[2]->next->next, ring[4]);
        EXPECT_FALSE(ring[4]->next);
        saved = survivor->next = nullptr;
        EXPECT_EQ(living(), 1);
    }
}

// The first part lives as long as the loop is at it, and takes the second along.
TEST(Obj, MayChangeAListWhenALoopLetsGoOfIt)
{
    const Ref<Thing> whole = create<Thing>();
    for (int i = 0; i < 4; ++i)
        whole->parts.add(create<Thing>());
    whole->parts.first()->atEnd = [&](Thing&) { whole->parts.removeFirst(); };
    const Thing* const expected[] = {whole->parts.elementAt(1), whole->parts.elementAt(3),
                                     whole->parts.elementAt(4)};
    std::vector<const Thing*> seen;
    for (const Thing& part : whole->parts) {
        seen.push_back(&part);
        if (seen.size() == 1)
            whole->parts.removeFirst();
    }
    EXPECT_THAT(seen, testing::ElementsAreArray(expected));
}

TEST(Obj, HandsItsReferencesOver)
{
    const Ref<Thing> holder = create<Thing>();
    const Ref<Thing> old = create<OtherThing>();
    const Ref<OtherThing> choosy = dynamic_cast<OtherThing*>(old.get());
    const Ref<Thing> target = create<Thing>();
    holder->parts.add(old);
    holder->parts.add(holder);
    holder->next = old;
    old->atEnd = [&](Thing&) { EXPECT_EQ(old, target); };

    target->redirectReferencesTo(*target);
    EXPECT_TRUE(target);
    old->redirectReferencesTo(*target);
    EXPECT_EQ(old, target);
    EXPECT_EQ(holder->next, target);
    EXPECT_EQ(holder->parts.first(), target.get());
    EXPECT_FALSE(choosy);
    EXPECT_EQ(Type::of<OtherThing>().countInstances(), 0);
    holder->parts.clear();
}

TEST(Obj, IsMissedWithTheNameOfTheReference)
{
    const auto complaint = [](const auto& reference) -> Str {
        try {
            *reference;
        } catch (const UndefinedExcep& e) {
            return e.what();
        }
        return "";
    };
    const Ref<Thing> thing = create<Thing>();
    EXPECT_EQ(complaint(Ref<Thing>()), "Undefined Supplier: Ref<Thing>");
    EXPECT_EQ(complaint(thing->next), "Undefined Supplier: Link<Thing>");
    EXPECT_EQ(complaint(thing), "");
}

TEST(Obj, RefusesObjectsOfTheWrongClass)
{
    std::vector<Str> traced;
    const TraceListener before = setTraceListener([&](std::string_view text) { traced.emplace_back(text); });

    class Holder : public virtual Obj {
    public:
        Link<OtherThing> link{*this};
        Links<OtherThing> list{*this};
    };
    const Ref<Holder> holder = create<Holder>();
    const Ref<Obj> right = create<OtherThing>();
    const Ref<Obj> wrong = create<Thing>();
    holder->link.setSupplierDownCast(right.get());
    holder->list.addSupplier(right.get());
    EXPECT_THAT(traced, testing::IsEmpty());
    for (Obj* const refused : {wrong.get(), static_cast<Obj*>(nullptr)}) {
        traced.clear();
        holder->link.setSupplierDownCast(refused);
        holder->link.changeSupplier(refused);
        holder->list.addSupplier(refused);
        EXPECT_THAT(traced,
                    testing::ElementsAre("Ref<>::setSupplierDownCast fail", "Ref<>::changeSupplier fail",
                                         "Links<>::addSupplier : imcompatible type"));
        EXPECT_EQ(holder->link, right);
        EXPECT_EQ(holder->list.count(), 1);
    }
    setTraceListener(before);
}

} // namespace
} // namespace qorin
