#include "plano/planogram.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

class AliasReferenceUpdateTest : public DesktopTest {
protected:
    // What the host is told to write, when its database knows these products and aliases.
    static Str update(const Str& products, const Str& aliases)
    {
        User user;
        const auto answer = [&](const Str& table, const Str& text) {
            EXPECT_TRUE(waitFor([&] { return !user.events.empty() && user.events.back().ends_with(table); }))
                << table;
            user.events.clear();
            user.run("Plano DBQueryCommandOK " + text);
        };
        user.run("Player SetPlanoEnabled 1");
        user.run("Plano UpdateAliasReferences");
        constexpr const char* WithCode = " WHERE (PRODUCT_CODE IS NOT NULL) AND (PRODUCT_CODE <> '')";
        answer(Str("FROM PRODUCT") + WithCode, products);
        const DBDialogues& dialogues = user.player->getDatabase().dialogues;
        if (dialogues.isUnderWay(DBDialogues::AliasUpdate))
            answer(Str("FROM ALIAS") + WithCode, aliases);
        EXPECT_FALSE(dialogues.isUnderWay(DBDialogues::AliasUpdate));
        const auto batch = user.player->getDatabase().commands.takeBatch();
        return batch.value_or("");
    }
};

TEST_F(AliasReferenceUpdateTest, GivesCodesTheReferencesOfTheirProducts)
{
    const auto set = [](const Str& reference, const Str& ean) {
        return "UPDATE ALIAS SET PRODUCT_REFERENCE = '" + reference + "' WHERE EAN = '" + ean + "'@@";
    };
    EXPECT_EQ(update("A/1=R1, a/1=R2,B/2=R'3,E/5=", "9=A/1,9=B/2, O'K=b/2,5=E/5,6=,7=C/3, "),
              set("R1", "9") + set("R''3", "O''K") + set("", "7"));
    EXPECT_EQ(update("", "9=A/1"), "") << "the database has failed";
}

} // namespace
} // namespace qorin
