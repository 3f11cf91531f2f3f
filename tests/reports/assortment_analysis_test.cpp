// A planner who chooses the analysis from the menu, and what he finds in his folder and on his shelves.
#include "os/files.h"
#include "plano/planogram.h"
#include "plano/working_sets.h"
#include "platform/file_dialog.h"
#include "platform/message_box.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

class AssortmentAnalysisTest : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        user.emplace(folder.path());
        for (const char* const statement :
             {"Player SetPlanoEnabled 1", "Plano NewProject", "Plano AddBay",
              "Plano SetUserPreferences referenceColumnIndex=1,categoryColumnIndex=2,valueColumnIndex=3,"
              "assortAnalysisSaveFile=True,aaSaveSummaryReport=True"})
            user->run(statement);
        ASSERT_TRUE(writeWholeFile(folder / "sales.txt", "Reference\tCategory\tRevenue\n"
                                                         "A\tTea/Coffee\t50\n"
                                                         "B\ttea:coffee\t20\n"
                                                         "C\t../Dairy\t30\n"));
    }

    // Answers the dialogs with these files of the folder, and the later ones with none.
    void analyse(std::vector<const char*> files)
    {
        const FileDialogAnswerer dialogs = replaceFileDialogs([&](const FileDialog& dialog) {
            asked.push_back(dialog.title);
            for (const FileDialog::Kind& kind : dialog.kinds)
                asked.back() += ", " + kind.name + " ." + kind.extensions;
            meanwhile();
            const std::size_t number = asked.size() - 1;
            return number < files.size() && files[number] ? folder / files[number] : Str();
        });
        asked.clear();
        user->choose("Assortment Analysis");
        replaceFileDialogs(dialogs);
    }

    std::vector<Str> filesThere() const
    {
        std::vector<Str> names;
        for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
            names.push_back(entry.path().filename());
        return names;
    }
    std::size_t countProducts() { return productColumnsOf(*user->camera().getObject()).size(); }

    const ScratchFolder folder;
    std::vector<Str> asked;
    std::function<void()> meanwhile = [] {}; // while a dialog is open
    std::optional<User> user;
};

TEST_F(AssortmentAnalysisTest, WritesFilesAndFillsShelves)
{
    analyse({"sales.txt", "out.html", "summary.txt"});
    EXPECT_THAT(asked, ElementsAre("Open File, Tab-delimited text .txt",
                                   "Save Analysis As, HTML .html, Tab-delimited text .txt",
                                   "Save Summary Report As, Text .txt"));
    EXPECT_THAT(filesThere(),
                UnorderedElementsAre("sales.txt", "summary.txt", "out.html", "out Tea_Coffee.html",
                                     "out tea_coffee 2.html", "out .._Dairy.html"));
    EXPECT_THAT(*readWholeFile(folder / "out tea_coffee 2.html", 10'000), HasSubstr("<td>B</td>"));

    EXPECT_TRUE(waitFor([&] {
        user->run("Plano DBQueryCommandOK "); // the database knows none of them
        return countProducts() == 2;
    })) << "which make up the 80 % of best sellers";
    user->player->undo();
    EXPECT_EQ(countProducts(), 0u);
    EXPECT_EQ(baysOf(*user->camera().getObject()).size(), 1u);
}

TEST_F(AssortmentAnalysisTest, LeavesOutWhatThePlannerCancels)
{
    analyse({nullptr});
    EXPECT_EQ(asked.size(), 1u);
    analyse({"sales.txt", nullptr, "summary.txt"});
    EXPECT_EQ(asked.size(), 3u);
    EXPECT_THAT(filesThere(), UnorderedElementsAre("sales.txt", "summary.txt"));
    EXPECT_TRUE(user->player->getDatabase().dialogues.isUnderWay(DBDialogues::Placement));
}

TEST_F(AssortmentAnalysisTest, ReplacesFilesOnlyWhenThePlannerWantsThat)
{
    const Str main = folder / "out.html", dairy = folder / "out .._Dairy.html", text = folder / "out.txt";
    for (const Str& path : {main, dairy, text})
        ASSERT_TRUE(writeWholeFile(path, "mine"));
    std::vector<Str> questions;
    Answer answer = Answer::No;
    const MessageBoxAnswerer boxes = replaceMessageBoxes([&](const MessageBox& box) {
        questions.push_back(box.text);
        return answer;
    });
    analyse({"sales.txt", "out.html"});
    EXPECT_EQ(readWholeFile(main, 10'000), "mine");
    EXPECT_THAT(filesThere(), UnorderedElementsAre("sales.txt", "out.html", "out .._Dairy.html", "out.txt"));
    answer = Answer::Yes;
    analyse({"sales.txt", "out.html"});
    analyse({"sales.txt", "out.txt"});
    replaceMessageBoxes(boxes);
    EXPECT_THAT(*readWholeFile(dairy, 10'000), HasSubstr("<td>C</td>"));
    EXPECT_THAT(questions, ElementsAre(EndsWith("?\n\nout.html\nout .._Dairy.html"), questions.front(),
                                       "This file exists already. Replace it?\n\nout.txt"));
}

TEST_F(AssortmentAnalysisTest, TellsWhatItCannotReadOrWrite)
{
    analyse({"lost.txt", "out.html"});
    EXPECT_EQ(asked.size(), 1u);
    EXPECT_THAT(user->player->getLog().text(), HasSubstr("lost.txt\" cannot be read"));
    user->run("Plano BrandsDefinitionFile 'brands.txt'");
    user->run("Plano CategoriesDefinitionFile 'sizes.csv'");
    ASSERT_TRUE(writeWholeFile(folder / "sizes.csv", "Category;Width;Height;Depth\nTea;5;5;5\n"));
    analyse({"sales.txt", "lost/out.html", "summary.txt"});
    EXPECT_THAT(user->player->getLog().text(), HasSubstr("lost/out.html\" cannot be written"));
    EXPECT_THAT(user->player->getLog().text(), HasSubstr("brands.txt\" cannot be read"));
    EXPECT_THAT(user->player->getLog().text(), HasSubstr("sizes.csv\" cannot be read"));
    EXPECT_TRUE(fileExists(folder / "summary.txt"));
}

TEST_F(AssortmentAnalysisTest, TellsThatAFileHasNoSales)
{
    const struct {
        const char *file, *missing, *choices = "referenceColumnIndex=1";
    } cases[] = {
        {"Reference;Category;Revenue\nA;Tea;50\n",
         ":\n\nreference (column A)\ncategory (column B)\nrevenue (column C)\n\nThe file must be"},
        {"PK\x03\x04\t5\nA\tTea\t50\n",
         ":\n\nreference (column A)\ncategory (column B)\nrevenue (column C)\n\n"},
        {"Reference\tCategory\tRevenue\n\tTea\t50\n", ":\n\nreference (column A)\n\n"},
        {"Reference\tRevenue\tCategory\nA\t50\tBest Tea\n", ":\n\nrevenue (column C)\n\n"},
        {"Name\tCategory\tRevenue\nMilk\tDairy\t50\n", ":\n\nreference (column F)\nbrand (column G)\n\n",
         "referenceColumnIndex=6,descriptionColumnIndex=1,brandColumnIndex=7"},
        {"Reference\tCategory\tRevenue\nA\tTea\t50\n", "Choose first which column",
         "referenceColumnIndex=0,descriptionColumnIndex=0,brandColumnIndex=0"},
    };
    std::vector<Str> told;
    const MessageBoxAnswerer boxes = replaceMessageBoxes([&](const MessageBox& box) {
        told.push_back(box.text);
        return Answer::No;
    });
    for (const auto& [file, missing, choices] : cases) {
        ASSERT_TRUE(writeWholeFile(folder / "wrong.txt", file));
        told.clear();
        user->run("Plano SetUserPreferences " + Str(choices));
        analyse({"wrong.txt", "out.html", "summary.txt"});
        EXPECT_THAT(told, ElementsAre(HasSubstr(missing)));
        EXPECT_EQ(asked.size(), 1u) << "for no file to write";
        EXPECT_FALSE(user->player->getDatabase().dialogues.isUnderWay(DBDialogues::Placement));
    }
    replaceMessageBoxes(boxes);
}

TEST_F(AssortmentAnalysisTest, WritesWhatItCanBeforeItTellsWhyNothingIsPlaced)
{
    std::vector<Str> told;
    const MessageBoxAnswerer boxes = replaceMessageBoxes([&](const MessageBox& box) {
        EXPECT_TRUE(fileExists(folder / "summary.txt"));
        told.push_back(box.text);
        return Answer::No;
    });
    ASSERT_TRUE(writeWholeFile(folder / "pieces.txt", "Reference\tCategory\tPieces\nA\tTea\t50\n"));
    const struct {
        const char *choices, *missing;
    } cases[] = {{"valueColumnIndex=0,quantityColumnIndex=3", "revenue"},
                 {"assortmentAnalysisSourceType=1,quantityColumnIndex=3", "unit price"},
                 {"referenceColumnIndex=0,brandColumnIndex=1", "references or descriptions"}};
    for (const auto& [choices, missing] : cases) {
        user->run("Plano SetUserPreferences " + Str(choices));
        told.clear();
        analyse({"pieces.txt", "out.txt", "summary.txt"});
        EXPECT_THAT(*readWholeFile(folder / "out.txt", 10'000), HasSubstr("\nA\tTea\t1\t50\t100"));
        EXPECT_THAT(told,
                    ElementsAre("Choose first which column has the " + Str(missing) + " of the products."));
        EXPECT_FALSE(user->player->getDatabase().dialogues.isUnderWay(DBDialogues::Placement));
        for (const char* const name : {"out.txt", "out Tea.txt", "summary.txt"})
            std::filesystem::remove(folder / name);
    }
    replaceMessageBoxes(boxes);
}

TEST_F(AssortmentAnalysisTest, GoesOnWhateverTheHostDoesMeanwhile)
{
    meanwhile = [&] {
        user->run("Plano SetUserPreferences referenceColumnIndex=3,aaSaveSummaryReport=False");
        user->run("Model New");
        user->run("Player SetPlanoEnabled 0");
    };
    analyse({"sales.txt", "out.txt", "summary.txt"});
    EXPECT_THAT(*readWholeFile(folder / "out .._Dairy.txt", 10'000), HasSubstr("\nC\t1\t30.00"));
    EXPECT_TRUE(fileExists(folder / "summary.txt"));

    user->run("Player SetPlanoEnabled 1");
    user->run("Plano SetUserPreferences referenceColumnIndex=1,valueColumnIndex=3,aaSaveSummaryReport=True");
    meanwhile = [&] {
        if (asked.size() == 2)
            user->player->close();
    };
    analyse({"sales.txt", "late.txt", "late summary.txt"});
    EXPECT_EQ(asked.size(), 2u) << "nobody is there who could be asked";
    EXPECT_FALSE(fileExists(folder / "late.txt"));
}

} // namespace
} // namespace qorin
