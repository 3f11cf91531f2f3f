#include "core/links.h"
#include "core/text_sequence.h"
#include "core/type.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace qorin {
namespace {

using testing::ElementsAre;

Ref<TextSequence> sequence(std::initializer_list<std::string_view> texts)
{
    Ref<TextSequence> made = create<TextSequence>();
    for (const std::string_view text : texts)
        made->addText(text);
    return made;
}

std::vector<Str> textsOf(const TextSequence& sequence)
{
    std::vector<Str> texts;
    for (const TextElt& elt : sequence.elts)
        texts.push_back(elt.str);
    return texts;
}

TEST(Links, KeepTheirOrder)
{
    const Ref<TextSequence> texts = sequence({"a", "b", "c"});
    texts->prependText("first");
    EXPECT_THAT(textsOf(*texts), ElementsAre("first", "a", "b", "c"));

    Links<TextElt>& elts = texts->elts;
    const Ref<TextElt> b = elts.elementAt(3);
    elts.add(b);
    EXPECT_EQ(elts.count(), 5);
    EXPECT_EQ(elts.countOf(*b), 2);
    EXPECT_EQ(elts.positionOf(*b), 3);
    for (const int position : {-1, 0, 6})
        EXPECT_EQ(elts.elementAt(position), nullptr) << position;

    elts.removeAll(*b);
    EXPECT_EQ(elts.positionOf(*b), -1);
    EXPECT_FALSE(elts.contains(*b));
    elts.removeLast();
    EXPECT_THAT(textsOf(*texts), ElementsAre("first", "a"));
    elts.removeFirst();
    elts.removeFirst();
    elts.removeFirst();
    elts.removeLast();
    EXPECT_TRUE(elts.isEmpty());
    EXPECT_EQ(elts.last(), nullptr);
}

// An object in two lists of one owner is found in each by itself.
TEST(Links, AreToldApartWithinOneOwner)
{
    class Shelf : public virtual Obj {
    public:
        Links<TextElt> front{*this}, back{*this};
    };
    const Ref<Shelf> shelf = create<Shelf>();
    const Ref<TextElt> both = create<TextElt>("both");
    shelf->front.add(both);
    shelf->back.add(both);
    shelf->back.add(create<TextElt>("back"));
    EXPECT_TRUE(shelf->back.containsAll(shelf->front));
    EXPECT_FALSE(shelf->front.containsAll(shelf->back));
    shelf->front.removeAll(*both);
    EXPECT_EQ(shelf->back.countOf(*both), 1);
    shelf->back.destroyAll();
    EXPECT_FALSE(both);
}

// A loop goes on with what is left behind the element that it is at.
TEST(Links, MayChangeWhileTheyAreWalkedThrough)
{
    using Change = void (*)(Ref<TextSequence> & texts, TextElt & at);
    const std::pair<Change, std::vector<Str>> cases[] = {
        {[](auto& texts, auto& at) { texts->elts.removeAll(at); }, {"a", "b", "c", "d"}},
        {[](auto&, auto& at) { at.destroy(); }, {"a", "b", "c", "d"}},
        {[](auto& texts, auto&) { texts->elts.removeFirst(); }, {"a", "b", "c", "d"}},
        {[](auto& texts, auto&) { texts->elts.removeLast(); }, {"a", "b"}},
        {[](auto& texts, auto&) { texts->elts.clear(); }, {"a"}},
        {[](auto& texts, auto&) { texts = nullptr; }, {"a"}},
        {[](auto& texts, auto& at) {
             if (at.str == "d")
                 texts->addText("e");
         },
         {"a", "b", "c", "d", "e"}},
    };
    for (const auto& [change, expected] : cases) {
        Ref<TextSequence> texts = sequence({"a", "b", "c", "d"});
        std::vector<Str> seen;
        for (TextElt& elt : texts->elts) {
            seen.push_back(elt.str);
            change(texts, elt);
        }
        EXPECT_EQ(seen, expected);
    }
}

TEST(TextSequence, ComparesTexts)
{
    struct Case {
        Ref<TextSequence> a, b;
        bool containsAll, same;
    };
    const Case cases[] = {
        {sequence({}), sequence({}), true, true},
        {sequence({"a"}), sequence({}), true, false},
        {sequence({}), sequence({"a"}), false, false},
        {sequence({"a", "b"}), sequence({"b", "a"}), true, false},
        {sequence({"a"}), sequence({"a", "a"}), true, false},
        {sequence({"a", "b"}), sequence({"a", "b"}), true, true},
        {sequence({"a", "b"}), sequence({"a", "B"}), false, false},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(containsAllTexts(*c.a, *c.b), c.containsAll) << &c - cases;
        EXPECT_EQ(sameTexts(*c.a, *c.b), c.same) << &c - cases;
    }
    EXPECT_TRUE(cases[3].a->containsText("b"));
    EXPECT_FALSE(cases[3].a->containsText("B"));
}

} // namespace
} // namespace qorin
