#include "core/property_map.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(PropertyMap, WritesWhatItHasRead)
{
    const struct {
        const char* text;
        const char* written;
    } cases[] = {
        {"b=2,a=1", "a=1,b=2"},
        {"a=1,a=2", "a=1"},
        {"a=b=c,d=", "a=b=c,d="},
        {"=5", "=5"},
        {"a=1,", "a=1"},
        {"a=1,b", "a=1"},
        {"b=1,,a=2", ",a=2,b=1"},
        {" a = 1 ", " a = 1 "},
        {"\xC3\xA9=1,z=2", "z=2,\xC3\xA9=1"},
        {"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(PropertyMap(c.text).toText(), c.written) << c.text;
}

TEST(PropertyMap, KeepsCommasOutOfTheText)
{
    PropertyMap properties("note=old,Note=other");
    properties.set("note", "x,y");
    EXPECT_EQ(properties.get("note"), "x,y");
    EXPECT_EQ(properties.toText(), "Note=other,note=x`y");
    EXPECT_EQ(PropertyMap(properties.toText()).get("note"), "x,y");
    EXPECT_EQ(properties.get("no"), "");
}

TEST(PropertyMap, ChangingOnePropertyCutsNoOther)
{
    const Str longText(5000, 'x');
    PropertyMap properties("note=" + longText + ",kind=shelf," + longText + "=1");
    properties.set("kind", "bay");
    const PropertyMap again(properties.toText());
    EXPECT_EQ(again.get("kind"), "bay");
    EXPECT_EQ(again.get("note"), longText);
    EXPECT_EQ(again.get(longText), "1");
}

} // namespace
} // namespace qorin
