#include "core/list.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace qorin {
namespace {

struct Thing : Node {
    using Node::Node;
};

class ListTest : public testing::Test {
protected:
    Thing& add(const Str& name) { return things.addTail(std::make_unique<Thing>(name)); }

    Str order() const
    {
        Str names;
        for (const Thing& thing : things)
            names += thing.getName() + ' ';
        return names;
    }

    List<Thing> things;
};

TEST_F(ListTest, KeepsItsOrderAndPositions)
{
    Thing& b = add("b");
    add("d");
    things.insertAfter(std::make_unique<Thing>("c"), b);
    things.addHead(std::make_unique<Thing>("a"));
    EXPECT_EQ(order(), "a b c d ");
    EXPECT_EQ(things.position(b), 2u);
    EXPECT_EQ(things.nodeAt(4)->getName(), "d");
    EXPECT_EQ(things.nodeAt(0), nullptr);
    EXPECT_EQ(things.nodeAt(5), nullptr);

    things.insertBefore(std::make_unique<Thing>("x"), b);
    EXPECT_EQ(things.position(b), 3u);
    things.remove(*things.nodeAt(1));
    EXPECT_EQ(things.position(b), 2u);
    EXPECT_EQ(things.nodeAt(things.count())->getName(), "d");
}

TEST_F(ListTest, HasNoPositionForNodesOfOthers)
{
    add("a");
    List<Thing> others;
    const Thing& foreign = others.addTail(std::make_unique<Thing>("a"));
    EXPECT_EQ(things.position(foreign), 0u);
    EXPECT_EQ(others.position(foreign), 1u);
    EXPECT_EQ(things.position(foreign), 0u);
}

TEST_F(ListTest, PositionsHoldWhateverComesAndGoes)
{
    std::vector<Thing*> expected;
    std::minstd_rand random;
    for (int step = 0; step < 3000; ++step) {
        const std::size_t place = random() % (expected.size() + 1);
        const auto at = expected.begin() + static_cast<std::ptrdiff_t>(place);
        // First the list grows, then it shrinks. In between, some come in the middle.
        if (at != expected.end() && random() % 3 < (step < 1000 ? 1u : 2u)) {
            things.remove(**at);
            expected.erase(at);
        } else if (at != expected.end() && random() % 8 == 0) {
            expected.insert(at, &things.insertBefore(std::make_unique<Thing>(), **at));
        } else {
            expected.push_back(&add(""));
        }
        if (expected.empty())
            continue;
        const std::size_t asked = random() % expected.size();
        ASSERT_EQ(things.nodeAt(asked + 1), expected[asked]) << "step " << step;
        ASSERT_EQ(things.position(*expected.back()), expected.size()) << "step " << step;
    }
}

TEST_F(ListTest, NodesMayGoWhileTheyAreVisited)
{
    for (const char* name : {"a", "b", "c"})
        add(name);
    for (Thing& thing : things)
        if (thing.getName() != "b")
            things.remove(thing);
    EXPECT_EQ(order(), "b ");
}

TEST_F(ListTest, FindsTheFirstOfANameInListOrder)
{
    Thing& second = add("Red");
    Thing& third = add("RED");
    EXPECT_EQ(things.findName("RED"), &third);
    EXPECT_EQ(things.findName("red"), nullptr);
    EXPECT_EQ(things.findName("red", false), &second);

    Thing& first = things.addHead(std::make_unique<Thing>("RED"));
    EXPECT_EQ(things.findName("RED"), &first);
    things.remove(first);
    EXPECT_EQ(things.findName("RED"), &third);
    third.setName("Blue");
    EXPECT_EQ(things.findName("RED"), nullptr);
    EXPECT_EQ(things.findName("Blue"), &third);
}

TEST_F(ListTest, FindsTheFirstInWhateverOrderNamesAreGiven)
{
    std::minstd_rand random;
    const auto anyName = [&] { return Str(random() % 4 == 0 ? "Red" : random() % 2 == 0 ? "RED" : "Blue"); };
    for (int step = 0; step < 3000; ++step) {
        Thing* const thing = things.nodeAt(random() % (things.count() + 1));
        if (!thing)
            add(anyName());
        else if (step % 16 == 0)
            things.insertBefore(std::make_unique<Thing>(anyName()), *thing);
        else if (step % 16 == 1)
            things.remove(*thing);
        else
            thing->setName(anyName());

        for (const Str& name : {Str("Red"), Str("RED"), Str("Blue")}) {
            Thing* first = things.getFirst();
            while (first && first->getName() != name)
                first = things.next(*first);
            ASSERT_EQ(things.findName(name), first) << "step " << step;
        }
    }
}

TEST_F(ListTest, NodesWithoutANameAreNotFound)
{
    Thing& thing = add("");
    EXPECT_EQ(things.findName(""), nullptr);
    thing.setName("now");
    EXPECT_EQ(things.findName("now"), &thing);
    thing.setName("");
    EXPECT_EQ(things.findName("now"), nullptr);
}

TEST_F(ListTest, UniqueNamesFollowTheHighestNumber)
{
    EXPECT_EQ(things.makeUniqueName("Box"), "Box1");
    for (const char* name : {"Box", "Box3", "Box7a"})
        add(name);
    EXPECT_EQ(things.makeUniqueName("Box"), "Box4");
    EXPECT_EQ(things.makeUniqueName("Box99"), "Box4");
    Thing& highest = add("Box0099999999999999999999");
    EXPECT_EQ(things.makeUniqueName("Box"), "Box100000000000000000000");
    things.remove(highest);
    EXPECT_EQ(things.makeUniqueName("Box"), "Box4");
}

TEST_F(ListTest, UniqueNamesStayWithinTheLimitAndFree)
{
    const Str longName = "a1" + Str(ListBase::MaxNameLength - 2, 'b');
    add(longName);
    const Str unique = things.makeUniqueName(longName);
    EXPECT_EQ(unique.size(), ListBase::MaxNameLength);
    EXPECT_EQ(things.findName(unique), nullptr);

    const Str free = things.firstFreeName(longName);
    EXPECT_EQ(free.size(), ListBase::MaxNameLength);
    EXPECT_EQ(things.findName(free), nullptr);

    // The next number has one digit too many.
    add(Str(ListBase::MaxNameLength, '9'));
    EXPECT_EQ(things.makeUniqueName("9"), "1");
}

TEST_F(ListTest, FreeNamesFillTheGaps)
{
    add("Box3");
    EXPECT_EQ(things.firstFreeName("Ball"), "Ball");
    EXPECT_EQ(things.firstFreeName("Box3"), "Box");
    add("Box");
    EXPECT_EQ(things.firstFreeName("Box3"), "Box1");
    Thing& box1 = add("Box1");
    add("Box2");
    EXPECT_EQ(things.firstFreeName("Box"), "Box4");
    things.remove(box1);
    EXPECT_EQ(things.firstFreeName("Box"), "Box1");
    add("7");
    EXPECT_EQ(things.firstFreeName("7"), "1");
}

TEST(NumberedName, OrdersByNumberNotByText)
{
    const char* ordered[] = {"Abc", "Box", "Box0", "Box2", "Box10", "Box99999999999999999999999"};
    for (std::size_t i = 0; i + 1 < std::size(ordered); ++i) {
        EXPECT_LT(compareNumberedNames(ordered[i], ordered[i + 1]), 0) << ordered[i];
        EXPECT_GT(compareNumberedNames(ordered[i + 1], ordered[i]), 0) << ordered[i];
    }
    EXPECT_EQ(compareNumberedNames("Box7", "Box007"), 0);
}

} // namespace
} // namespace qorin
