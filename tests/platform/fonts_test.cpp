#include "platform/fonts.h"
#include "tests/platform/events.h"

#include <QFont>
#include <QFontMetricsF>

#include <algorithm>

namespace qorin {
namespace {

class FontsTest : public DesktopTest {};

TEST_F(FontsTest, FamiliesAreNamedAsDocumentsNameThem)
{
    const std::vector<Str> families = fontFamilies();
    ASSERT_FALSE(families.empty());
    for (const Str& family : families) {
        EXPECT_EQ(family.find('['), family.npos) << family;
        EXPECT_EQ(std::count(families.begin(), families.end(), family), 1) << family;
        EXPECT_TRUE(fontExists(family)) << family;
    }
    EXPECT_FALSE(fontExists("No Such Family"));
    EXPECT_FALSE(fontExists(""));
}

// Labels of a scene must break and fit as they did where it was made. This fails where neither the fonts nor
// their substitutes are installed; see the package's dependencies.
TEST_F(FontsTest, CommonFamiliesKeepTheirWidths)
{
    const struct {
        const char* family;
        double width; // of the text, for a size of 1
    } cases[] = {{"Arial", 3.557}, {"Times New Roman", 3.111}, {"Courier New", 4.2}};
    for (const auto& [family, width] : cases) {
        QFont font(family);
        font.setPixelSize(1000);
        font.setHintingPreference(QFont::PreferNoHinting);
        EXPECT_NEAR(QFontMetricsF(font).horizontalAdvance("Shelves") / 1000, width, 0.01) << family;
    }
}

} // namespace
} // namespace qorin
