#include "core/map_dico.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(MapDico, TranslatesBothWays)
{
    MapDico names;
    EXPECT_TRUE(names.add("Walk", "Fly"));
    EXPECT_TRUE(names.add("Stroll", "Fly"));
    EXPECT_FALSE(names.add("Walk", "Run"));
    EXPECT_EQ(names.elts().size(), 2u);

    EXPECT_EQ(names.translate("Walk"), "Fly");
    EXPECT_EQ(names.translate("walk"), "[walk]");
    EXPECT_EQ(names.translate(""), "");
    EXPECT_EQ(names.findSource("Fly"), "Walk");
    EXPECT_EQ(names.findSource("Run"), "");
}

TEST(MapDico, GivesItsDefaultForWhatItDoesNotKnow)
{
    MapDico names("Orbit");
    names.add("Walk", "");
    EXPECT_EQ(names.translate("Fly"), "Orbit");
    EXPECT_EQ(names.translate(""), "Orbit");
    EXPECT_EQ(names.translate("Walk"), "");
}

} // namespace
} // namespace qorin
