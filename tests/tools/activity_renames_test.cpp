#include "tools/activity_renames.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(ActivityRenames, TranslateFormerNamesOnly)
{
    EXPECT_EQ(activityClass("CameraOrbit"), "ObsOrbit");
    EXPECT_EQ(activityClass("ObsOrbit"), "[ObsOrbit]");
    EXPECT_EQ(activityClass(""), "");
    EXPECT_EQ(formerActivityName("ObsOrbit"), "CameraOrbit");
    EXPECT_EQ(formerActivityName("CameraOrbit"), "");
}

} // namespace
} // namespace qorin
