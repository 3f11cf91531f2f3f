#include "platform/file_dialog.h"
#include "tests/platform/events.h"
#include "tests/platform/user.h"

#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QTemporaryDir>

namespace qorin {
namespace {

class FileDialogTest : public DesktopTest {};

// A name without an extension gets that of the kind that the user has chosen.
TEST_F(FileDialogTest, AnswersTheFileThatTheUserNames)
{
    const QTemporaryDir folder;
    const struct {
        int kind;
        const char *typed, *answer;
    } cases[] = {{0, "a", "a.jpg"}, {1, "a", "a.png"}, {1, "a.gif", "a.gif"}, {0, nullptr, nullptr}};
    for (const auto& c : cases) {
        const User user([&](QWidget& box) {
            auto& dialog = dynamic_cast<QDialog&>(box);
            if (!c.typed)
                return dialog.reject();
            auto* const kinds = box.findChild<QComboBox*>("fileTypeCombo");
            kinds->setCurrentIndex(c.kind);
            emit kinds->textActivated(kinds->currentText());
            box.findChild<QLineEdit*>("fileNameEdit")->setText(folder.filePath(c.typed));
            dialog.accept();
        });
        EXPECT_EQ(askForFile({"Save As", {{"JPEG", "jpg"}, {"PNG", "png"}}}, nullptr),
                  c.answer ? folder.filePath(c.answer).toStdString() : Str());
    }
}

} // namespace
} // namespace qorin
