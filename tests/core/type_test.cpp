#include "core/text_sequence.h"
#include "core/type.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

class Tool : public virtual Obj {
public:
    virtual int use() const = 0;
};

class Hammer : public Tool {
public:
    int use() const override { return 7; }
};

class Payload : public virtual Obj {};

const CreatableByName<Hammer> creatable;

// Made while the program loads, perhaps before anything else here.
const Ref<Payload> early = create<Payload>();

TEST(Type, MakesObjectsByName)
{
    EXPECT_EQ(createByName<Tool>("Hammer")->use(), 7);
    EXPECT_EQ(createByName<TextElt>("TextElt")->str, "");
    EXPECT_TRUE(createByName<TextSequence>("TextSequence"));
    for (const char* name : {"Payload", "Tool", "hammer", "Hamme", "", "TextElt"})
        EXPECT_FALSE(createByName<Tool>(name)) << name;
    EXPECT_EQ(Type::of<Hammer>().countInstances(), 0);
    EXPECT_EQ(Type::of<TextElt>().countInstances(), 0);

    ASSERT_NE(Type::findByName("Payload"), nullptr);
    EXPECT_FALSE(Type::findByName("Payload")->isCreatable());
    EXPECT_EQ(Type::findByName("Payload"), early->getType());
}

TEST(Type, KnowsItsInstances)
{
    const Type& type = Type::of<Hammer>();
    EXPECT_EQ(type.firstInstance(), nullptr);
    const Ref<Hammer> a = create<Hammer>();
    Ref<Hammer> b = create<Hammer>();
    const Ref<Hammer> c = create<Hammer>();
    EXPECT_EQ(type.instanceAt(2), b.get());
    EXPECT_EQ(type.indexOfInstance(*c), 3);
    b = nullptr;
    EXPECT_EQ(type.countInstances(), 2);
    EXPECT_EQ(type.indexOfInstance(*c), 2);
    EXPECT_EQ(type.nextInstance(*a), c.get());
    EXPECT_EQ(type.nextInstance(*c), a.get());
    for (const int position : {-1, 0, 3})
        EXPECT_EQ(type.instanceAt(position), nullptr) << position;
    EXPECT_EQ(type.indexOfInstance(*early), -1);
    EXPECT_EQ(type.nextInstance(*early), nullptr);
}

} // namespace
} // namespace qorin
