#include "platform/file_dialog.h"
#include "tests/platform/events.h"
#include "tests/platform/user.h"

#include <QComboBox>
#include <QDialog>
#include <QDir>
#include <QFile>
#include <QLineEdit>
#include <QListView>
#include <QTemporaryDir>

namespace qorin {
namespace {

class FileDialogTest : public DesktopTest {};

// A name without one of the extensions gets that of the kind that the user has chosen.
TEST_F(FileDialogTest, AnswersTheFileThatTheUserNames)
{
    const QTemporaryDir folder;
    const struct {
        int kind;
        const char *typed, *answer;
    } cases[] = {{0, "a", "a.jpg"},
                 {1, "a", "a.tif"},
                 {0, "a.TIFF", "a.TIFF"},
                 {1, "1.2026", "1.2026.tif"},
                 {0, nullptr, nullptr}};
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
        EXPECT_EQ(askForFile({"Save As", {{"JPEG", "jpg"}, {"TIFF", "tif tiff"}}}, nullptr),
                  c.answer ? folder.filePath(c.answer).toStdString() : Str());
    }
}

TEST_F(FileDialogTest, AnswersTheFolderWhoseWholePathIsTyped)
{
    const QTemporaryDir folder;
    const QString inside = folder.filePath("inside");
    ASSERT_TRUE(QDir().mkdir(inside));
    const User user([&](QWidget& box) {
        const QAbstractItemView& folders = *box.findChild<QListView*>("listView");
        EXPECT_TRUE(waitFor([&] { return folders.model()->rowCount(folders.rootIndex()) == 1; }));
        for (const QString& typed : {folder.path(), inside})
            box.findChild<QLineEdit*>("fileNameEdit")->setText(typed);
        dynamic_cast<QDialog&>(box).accept();
    });
    const FileDialog dialog{"Select Folder", {}, FileDialog::Folder, folder.path().toStdString()};
    EXPECT_EQ(askForFile(dialog, nullptr), inside.toStdString());
}

TEST_F(FileDialogTest, BeginsWhereTheUserHasChosenLast)
{
    const QTemporaryDir folder;
    QString typed = folder.filePath("a.txt");
    for (const char* const answer : {"a.txt", "b.txt"}) {
        const User user([&](QWidget& box) {
            box.findChild<QLineEdit*>("fileNameEdit")->setText(typed);
            dynamic_cast<QDialog&>(box).accept();
        });
        EXPECT_EQ(askForFile({"Save As", {{"Text", "txt"}}}, nullptr), folder.filePath(answer).toStdString());
        typed = "b.txt";
    }
}

// Another box would stand above the dialog.
TEST_F(FileDialogTest, LeavesTheQuestionAboutSeveralFilesToItsCaller)
{
    const QTemporaryDir folder;
    const QString there = folder.filePath("a.txt");
    ASSERT_TRUE(QFile(there).open(QIODevice::WriteOnly));
    int boxes = 0;
    const User user([&](QWidget& box) {
        if (++boxes == 1)
            box.findChild<QLineEdit*>("fileNameEdit")->setText(there);
        dynamic_cast<QDialog&>(box).accept();
    });
    EXPECT_EQ(askForFile({"Save As", {{"Text", "txt"}}, FileDialog::NewFiles}, nullptr), there.toStdString());
    EXPECT_EQ(boxes, 1);
}

TEST_F(FileDialogTest, ShowsTheFilesOfItsKindsBeginningWithTheOneInUse)
{
    const QTemporaryDir folder;
    const QString now = folder.filePath("b.TIFF");
    for (const QString& name : {folder.filePath("a.txt"), now})
        ASSERT_TRUE(QFile(name).open(QIODevice::WriteOnly));
    const User user([&](QWidget& box) {
        const QAbstractItemView& files = *box.findChild<QListView*>("listView");
        EXPECT_TRUE(waitFor([&] { return files.model()->rowCount(files.rootIndex()) == 1; }));
        dynamic_cast<QDialog&>(box).accept();
    });
    const FileDialog dialog{"Open", {{"TIFF", "tif tiff"}}, FileDialog::ExistingFile, now.toStdString()};
    EXPECT_EQ(askForFile(dialog, nullptr), now.toStdString());
}

} // namespace
} // namespace qorin
