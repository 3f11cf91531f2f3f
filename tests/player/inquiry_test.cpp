#include "api/command_class.h"
#include "api/command_classes.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// A scene with something for each word: an element of every class, and nothing that keeps it from going.
struct SceneOfAll : User {
    explicit SceneOfAll(const Str& path) : User(path)
    {
        showBoxes();
        for (const char* const statement :
             {"Object[1] Save 'box.qmo'", "ToolsPreferences DragDropMode Versatile", "ColorMap New",
              "ColorMap SetCurrent 0", "SolidTexture New", "SolidTexture SetCurrent 0",
              "Instance SetCurrent 0", "Animation Recording 1", "Instance[0] Position 0,1,0"})
            run(statement);
        for (const CommandClass* const commands : commandClasses())
            run(commands->getWord() + " New 1");
    }
};

bool deletesOrDrops(std::string_view word)
{
    return word.find("Delete") != word.npos || word.starts_with("Destroy") || word.starts_with("Drop");
}

Str statementOf(const CommandClass& commands, std::string_view word)
{
    const bool isObject = commands.getWord() == "Object"; // of which others stand in the scene
    const char* const arguments = word == "Drop" ? " 200,149" : word == "DropObject" ? " box.qmo,0,0,0" : "";
    return (commands.getWord() + (isObject ? "[2] " : "[0] ")).append(word).append(arguments);
}

class InquiryTest : public DesktopTest {
protected:
    const ScratchFolder folder;
};

TEST_F(InquiryTest, ChangesNothingByAnyWordThatDeletesOrDrops)
{
    int words = 0;
    for (const CommandClass* const commands : commandClasses()) {
        for (const CommandWord& command : commands->getCommands()) {
            const std::string_view word = command.entry.getWord();
            if (!deletesOrDrops(word))
                continue;
            ++words;
            const Str statement = statementOf(*commands, word);
            SceneOfAll user(folder.path());
            user.run("Player InquiryOnly 1");
            const std::uint32_t before = user.scene().getChangeId();
            user.run(statement);
            EXPECT_EQ(user.scene().getChangeId(), before) << statement;
            user.run("Player InquiryOnly 0");
            user.run(statement);
            EXPECT_NE(user.scene().getChangeId(), before) << statement << " does nothing here";
        }
    }
    EXPECT_GT(words, 0);
}

TEST_F(InquiryTest, ChangesNothingByWhatTheUserDrops)
{
    SceneOfAll user(folder.path());
    for (const char* const isInquiry : {"1", "0"}) {
        user.run(Str("Player InquiryOnly ") + isInquiry);
        user.drop("Material[0] DragDrop");
        EXPECT_EQ(user.box().getMaterial() == nullptr, *isInquiry == '1');
    }
}

} // namespace
} // namespace qorin
