// Statements of a planner's panel that ask him something, tell the host's database something, or change what
// he may want back.
#include "core/base64.h"
#include "plano/free_room.h"
#include "plano/planogram.h"
#include "plano/working_sets.h"
#include "platform/color_dialog.h"
#include "platform/file_dialog.h"
#include "platform/message_box.h"
#include "scene/background.h"
#include "scene/qor_color.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/plano/shop.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Texts = std::vector<Str>;

class PlanogramStatementsTest : public DesktopTest {
protected:
    PlanogramStatementsTest()
        : files_(replaceFileDialogs([this](const FileDialog& dialog) {
              asked.push_back(dialog.title + (dialog.kinds.empty() ? "" : ": " + dialog.kinds[0].name));
              meanwhile();
              return answer;
          })),
          colors_(replaceColorDialogs([this](Color24) {
              meanwhile();
              return color;
          })),
          boxes_(replaceMessageBoxes([this](const MessageBox& box) {
              asked.push_back(box.title + ": " + box.text);
              return box.kind == MessageBox::YesNoCancel ? Answer::Cancel : Answer::Yes;
          }))
    {
    }
    ~PlanogramStatementsTest() override
    {
        replaceFileDialogs(files_);
        replaceColorDialogs(colors_);
        replaceMessageBoxes(boxes_);
    }

    void SetUp() override
    {
        DesktopTest::SetUp();
        user.emplace(folder.path());
        run("Player SetPlanoEnabled 1");
        run("Plano NewProject");
    }

    Str run(const Str& statement) { return user->run(statement); }

    // What the host's database gets next.
    Texts takeBatch()
    {
        const Str event = "ExecuteDBNonQueryCommandsUpdateMaster ";
        Texts statements;
        const auto isBatch = [&](const Str& heard) { return heard.starts_with(event); };
        const auto found = [&] { return std::find_if(user->events.begin(), user->events.end(), isBatch); };
        if (!waitFor([&] { return found() != user->events.end(); }))
            return statements;
        Str batch = found()->substr(event.size());
        user->events.clear();
        for (std::size_t end; (end = batch.find("@@")) != Str::npos; batch.erase(0, end + 2))
            statements.push_back(batch.substr(0, end));
        EXPECT_EQ(batch, "") << "every statement ends with the separator";
        return statements;
    }

    Str write(const char* name, std::string_view text)
    {
        std::ofstream(folder / name, std::ios::binary) << text;
        return folder / name;
    }

    // The index of the first instance of a part of the planogram.
    Str find(std::string_view type)
    {
        int index = 0;
        for (const SO& instance : user->camera().getObject()->getSOs()) {
            if (instance.getObject()->getUserDataValue("type") == type)
                return std::to_string(index);
            ++index;
        }
        ADD_FAILURE() << "There is no " << type;
        return {};
    }

    const ScratchFolder folder;
    Texts asked;
    std::function<void()> meanwhile = [] {}; // while a dialog is open
    Str answer;
    std::optional<Color24> color;
    std::optional<User> user;

private:
    const FileDialogAnswerer files_;
    const ColorDialogAnswerer colors_;
    const MessageBoxAnswerer boxes_;
};

TEST_F(PlanogramStatementsTest, SendAProductListToTheDatabase)
{
    answer = write("list.txt", "REFERENCE\tBRAND\tLEVEL3\tNAME\tWIDTH\tDEPTH\tHEIGHT\n"
                               "1\tAcme\tSoups\tCr\xE8me\t1\t2\t3\n"
                               "2@@DROP\tAcme\tSoups\tPea\t1\t2\t3\n");
    EXPECT_EQ(run("Plano CreateDB"), "");
    EXPECT_THAT(asked, ElementsAre("Open: TAB separated values"));
    EXPECT_EQ(run("Plano GetPendingDBCommands"), "2");
    EXPECT_THAT(
        takeBatch(),
        ElementsAre("INSERT INTO PRODUCT "
                    "(reference,brand,productline,name,width,depth,height,primitive,texture_front,"
                    "stackable,category) VALUES('1','Acme','Soups','Cr\xC3\xA8me',1,2,3,'box','','0','0')",
                    "INSERT INTO ZGENCOMMANDS (name,args) VALUES('BuildProduct','1')"));

    answer = write("quoted.txt", "REFERENCE\tBRAND\tLEVEL3\tNAME\tWIDTH\tDEPTH\tHEIGHT\n"
                                 "3\tAcme\tDairy\t\"Milch, 3,5 %\"\t\"6,5\"\t2\t3\n");
    run("Plano CreateDB");
    run("Plano DBCommandOK");
    EXPECT_THAT(takeBatch(), Contains(HasSubstr("'Dairy','Milch, 3,5 %',6.5,2,3,")));
}

TEST_F(PlanogramStatementsTest, TellWhyNoProductGoesToTheDatabase)
{
    Str incomplete = "REFERENCE\tBRAND\n";
    for (int i = 0; i < 500; ++i)
        incomplete += "1\tAcme\n";
    for (const auto& [path, why] :
         {std::pair{write("list.txt", incomplete), "No line of \"list.txt\" has all that a product needs"},
          {write("list.csv", "REFERENCE;BRAND\n1;Acme\n"), "must be a text with tabs"},
          {folder / "gone.txt", "gone.txt\" cannot be read"}}) {
        answer = path;
        asked.clear();
        run("Plano CreateDB");
        EXPECT_THAT(asked, ElementsAre("Open: TAB separated values", HasSubstr(why)));
    }
    EXPECT_THAT(user->player->getLog().text(),
                HasSubstr("in lines \"2, 3, 4, 5, 6, 7, 8, 9, 10, 11 and 490 more\""));
    EXPECT_EQ(run("Plano GetPendingDBCommands"), "0");
}

TEST_F(PlanogramStatementsTest, SendAFileInPiecesOfWhichEachIsAcknowledged)
{
    const struct {
        std::size_t size, pieces;
        Texts told; // nothing of the last piece when it goes together with the end
    } cases[] = {{0, 0, {}},
                 {60'000, 1, {"Uploading it's new 0 %"}},
                 {60'001, 2, {"Uploading it's new 0 %"}},
                 {150'000, 3, {"Uploading it's new 0 %", "Uploading it's new 40 %"}}};
    for (const auto& [size, pieces, expected] : cases) {
        Str bytes(size, '\0');
        for (std::size_t i = 0; i < size; ++i)
            bytes[i] = static_cast<char>(i * i >> 5);
        EXPECT_EQ(run("Plano UploadFile '" + write("file.bin", bytes) + "','it''s new'"), "1");
        Texts statements, told;
        while (run("Plano GetPendingDBCommands") != "0") {
            const Texts batch = takeBatch();
            ASSERT_FALSE(batch.empty());
            statements.insert(statements.end(), batch.begin(), batch.end());
            if (const Str status = run("Plano GetStatusMsg"); !status.empty())
                told.push_back(status);
            run("Plano DBCommandOK");
        }
        ASSERT_EQ(statements.size(), pieces + 2) << size;
        EXPECT_EQ(statements.front(), "INSERT INTO ZGENCOMMANDS (name,args) VALUES('OpenFile','it''s new')");
        EXPECT_EQ(statements.back(), "INSERT INTO ZGENCOMMANDS (name,args) VALUES('CloseFile','')");
        Str received;
        for (std::size_t i = 0; i < pieces; ++i) {
            const Str beginning = "INSERT INTO ZGENCOMMANDS (name,args) VALUES('WriteToFile','";
            const Str& statement = statements[i + 1];
            ASSERT_TRUE(statement.starts_with(beginning));
            received +=
                base64Decode(statement.substr(beginning.size(), statement.size() - beginning.size() - 2))
                    .value_or("");
        }
        EXPECT_TRUE(received == bytes) << size;
        EXPECT_EQ(told, expected) << size;
    }
    EXPECT_EQ(run("Plano UploadFile 'none.bin','new'"), "0");
    EXPECT_EQ(run("Plano UploadFile '" + (folder / "file.bin") + "','a@@b'"), "0");
    EXPECT_EQ(run("Plano ZGenCommand 'Move','a@@b'"), "0");
    EXPECT_EQ(run("Plano GetPendingDBCommands"), "0");
}

TEST_F(PlanogramStatementsTest, AskTheUser)
{
    const Str file = write("prices, new.txt", "text");
    const struct {
        const char *statement, *question;
        const Str &answer, result;
        const char* query;
        Str value;
    } cases[] = {
        {"SelectFile", "Select File", file, file, "GetBase", "1"},
        {"SelectFile", "Select File", "/none", "", "GetBase", "1"},
        {"SelectPriceList", "Open: Tab-delimited text", file, "", "PriceListFile", file},
        {"SelectPriceList", "Open: Tab-delimited text", "", "", "PriceListFile", file},
        {"SelectBrandsDefinitionFile", "Open: Tab-delimited text", file, "", "BrandsDefinitionFile", file},
        {"SelectCategoriesDefinitionFile", "Open: Tab-delimited text", file, "", "CategoriesDefinitionFile",
         file},
        {"SelectDefaultFolder", "Select Folder", folder.path(), "", "DefaultFolder", folder.path()},
        {"QuestionBox 1,Save, or not?", "Gondolux: Save, or not?", "", "2", "GetBase", "1"},
        {"QuestionBox 0,Save?", "Gondolux: Save?", "", "1", "GetBase", "1"},
    };
    for (const auto& test : cases) {
        asked.clear();
        answer = test.answer;
        EXPECT_EQ(run(Str("Plano ") + test.statement), test.result) << test.statement;
        EXPECT_THAT(asked, ElementsAre(test.question));
        EXPECT_EQ(run(Str("Plano ") + test.query), test.value) << test.statement;
    }

    run("Plano PickShelvesColor");
    EXPECT_EQ(run("Plano GetShelvesColor"), "rgb(255,255,255)") << "he wants no other one";
    color = Color24::rgb(1, 2, 3);
    run("Plano PickShelvesColor");
    EXPECT_EQ(run("Plano GetShelvesColor"), "rgb(1,2,3)");
    run("Plano PickBayMainColor");
    EXPECT_EQ(run("Plano GetBayMainColor"), "rgb(1,2,3)");
}

// The host's own buttons work while a dialog is open.
TEST_F(PlanogramStatementsTest, MayBeOvertakenWhileTheUserThinks)
{
    answer = write("list.txt", "REFERENCE\tBRAND\tLEVEL3\tNAME\tWIDTH\tDEPTH\tHEIGHT\n1\ta\tb\tc\t1\t2\t3\n");
    color = Color24::rgb(1, 2, 3);
    for (const char* const statement : {"CreateDB", "SelectPriceList", "SelectDefaultFolder", "SelectFile",
                                        "PickBayMainColor", "PickShelfColor", "PickProdColor"}) {
        run("Player SetPlanoEnabled 1");
        run("Plano NewProject");
        run("Plano AddBay");
        user->drop("Plano AddGenericProduct");
        run("Instance SetCurrent " + find(Str(statement) == "PickProdColor" ? "ProductColumn" : "shelf"));
        int dialogs = 0;
        meanwhile = [&] {
            ++dialogs;
            run("Player SetPlanoEnabled 0");
            run("Model New");
        };
        run(Str("Plano ") + statement);
        EXPECT_EQ(dialogs, 1) << statement;
        EXPECT_EQ(run("Instance GetCount"), "0") << statement;
    }
    run("Player SetPlanoEnabled 1");
    EXPECT_EQ(run("Plano GetPendingDBCommands"), "2") << "the database is still there, unlike the planogram";
    EXPECT_EQ(run("Plano GetUserPrefsVersion"), "0");
}

// A project keeps the names that its models had on another machine.
TEST_F(PlanogramStatementsTest, FindModelsBehindTheForcedPath)
{
    run("Plano AddBay");
    run("Model Save 'a+b.qmo'");
    run("Model New");
    run("Model DropObject a+b.qmo,0,0,0");
    run("Model Save 'shop.qmo'");
    std::filesystem::create_directory(folder / "new");
    std::filesystem::rename(folder / "a+b.qmo", folder / "new/a_b.qmo");
    std::filesystem::rename(folder / "shop.qmo", folder / "new/shop.qmo");

    EXPECT_EQ(run("Plano SetForcedRemotePath 'new/'"), "1");
    EXPECT_EQ(run("Model Open 'old/shop.qmo'"), "OK");
    EXPECT_EQ(run("Object GetDimensions"), "410,1000,930");

    const Str project = folder / "new/shop.qmo";
    std::filesystem::create_directory(folder / "old");
    std::filesystem::rename(project, folder / "old/shop.qmo");
    EXPECT_NE(run("Model Open 'old/shop.qmo'"), "OK");
    EXPECT_THAT(user->player->getLog().text(),
                testing::HasSubstr("The model \"" + project + "\" cannot be opened"));
    EXPECT_EQ(run("Plano SetForcedRemotePath ''"), "1");
    EXPECT_EQ(run("Model Open 'old/shop.qmo'"), "OK");
}

TEST_F(PlanogramStatementsTest, SaveWhatLiesBehindTheForcedPathForAllHosts)
{
    std::filesystem::create_directories(folder / "goods/old");
    run("Plano AddBay");
    run("Model Save 'goods/bay.qmo'");
    run("Model New");
    run("Plano SetForcedRemotePath 'goods/'");
    run("Model DropObject bay.qmo,0,0,0");
    for (const char* const scene : {"goods/shop.qmo", "goods/old/shop.qmo"}) {
        EXPECT_EQ(run(Str("Model Save '") + scene + "'"), "1");
        for (const char* const path : {"", "goods/"}) {
            User other(folder.path());
            other.run(Str("Plano SetForcedRemotePath '") + path + "'");
            EXPECT_EQ(other.run(Str("Model Open '") + scene + "'"), "OK");
            EXPECT_EQ(other.run("Object GetDimensions"), "410,1000,930") << scene << path;
        }
    }
}

// Whoever opens it. Other scenes have nothing of that.
TEST_F(PlanogramStatementsTest, MakeProjectsThatAreGreyBehind)
{
    run("Model Save 'shop.qmo'");
    User other(folder.path());
    other.run("Model Open 'shop.qmo'");
    const QorColor* const behind = other.scene().background.getColor();
    ASSERT_TRUE(behind);
    EXPECT_EQ(behind->getRGB(), (Vect3{0.5f, 0.5f, 0.5f}));
    EXPECT_EQ(user->player->getView().getSettings().background, (Vect3{1, 1, 1}));
}

// The model of a shelf outlives it, and nothing shows that any more.
TEST_F(PlanogramStatementsTest, MakeProjectsThatOpenAsThemselves)
{
    run("Plano AddBay");
    const Str project = run("Object Name");
    for (const char* const statement :
         {"Model Save 'shop.qmo'", "Model Open 'shop.qmo'", "Instance[2] Delete", "Model Save 'shop.qmo'",
          "Model Open 'shop.qmo'"})
        EXPECT_NE(run(statement), "0") << statement;
    EXPECT_EQ(run("Object Name"), project);
}

// The row from left to right.
TEST_F(PlanogramStatementsTest, PutAnotherProjectBehindThisOne)
{
    const auto bays = [&] {
        Texts names;
        for (const SO* const bay : baysOf(*user->camera().getObject())) {
            names.push_back(bay->getObject()->getUserDataValue("name"));
            EXPECT_EQ(shelvesOf(*bay).size(), 4u) << "which hang on it";
            EXPECT_FLOAT_EQ(computeBayBox(*bay).center().y, 1000 * static_cast<float>(names.size()) - 500);
        }
        return names;
    };
    run("Plano BayName 'Tea'");
    run("Plano AddBay");
    run("Plano AddBay");
    const Str project = run("Model SaveToString");
    run("Plano NewProject");
    run("Plano BayName 'Wine, red'");
    run("Plano AddBay");

    run("Plano AppendProjectFromString " + project);
    EXPECT_THAT(bays(), ElementsAre("Wine, red", "Tea", "Tea"));
    run("Plano AppendProjectFromString " + project.substr(0, project.size() / 2));
    EXPECT_THAT(bays(), ElementsAre("Wine, red", "Tea", "Tea"));
    run("Model Undo");
    EXPECT_THAT(bays(), ElementsAre("Wine, red"));

    run("Plano NewProject");
    run("Plano AppendProjectFromString " + project);
    EXPECT_THAT(bays(), ElementsAre("Tea", "Tea"));
}

// Such as a floor.
TEST_F(PlanogramStatementsTest, TakeOverWhatAProjectWithoutBaysHas)
{
    const auto countParts = [&] { return user->camera().getObject()->getSOs().count(); };
    const Str nothing = run("Model SaveToString");
    QorObject& floor = buildBoxObject(user->scene(), {4000, 9000, 10}, "floor");
    user->camera().getObject()->createSO(&floor)->setPosition({50, 60, -5});
    const Str project = run("Model SaveToString");
    run("Plano NewProject");
    run("Plano AddBay");
    const std::size_t before = countParts();
    run("Plano AppendProjectFromString " + nothing);
    run("Plano AppendProjectFromString " + project);
    ASSERT_EQ(countParts(), before + 1);
    EXPECT_EQ(user->camera().getObject()->getSOs().getLast()->getPosition(), (Vect3{50, 60, -5}));
    run("Model Undo");
    EXPECT_EQ(countParts(), before);
}

// The last one of the row has become a corner.
TEST_F(PlanogramStatementsTest, AddNoBayToOneThatStandsFree)
{
    run("Plano AddBay");
    run("Plano AddBay");
    const QorObject& planogram = *user->camera().getObject();
    SO& corner = *baysOf(planogram).back();
    corner.getObject()->setUserDataValue("free", "1");
    corner.setOrientation({1, 0, 0});
    const Str project = run("Model SaveToString");
    for (const Str& statement : {Str("Plano AddBay"), "Plano AppendProjectFromString " + project}) {
        const std::size_t before = baysOf(planogram).size();
        run(statement);
        EXPECT_GT(baysOf(planogram).size(), before);
        EXPECT_THAT(findBaysInEachOther(planogram), IsEmpty()) << statement.substr(0, 20);
    }
}

// They are made anew for whoever opens the planogram.
TEST_F(PlanogramStatementsTest, SaveNoNamesOfBays)
{
    run("Plano AddBay");
    const Str instances = run("Instance GetCount");
    run("Plano SchematicViewBaysStyle 1");
    run("Plano ToggleSchematicView");
    updatePlanogram(*user->player, PlanogramUpdate::WhenChanged);
    ASSERT_NE(run("Instance GetCount"), instances);
    const Str file = folder / "named.qmo";
    run("Model Save '" + file + "'");
    run("Model Open '" + file + "'");
    run("Plano ToggleSchematicView");
    updatePlanogram(*user->player, PlanogramUpdate::WhenChanged);
    EXPECT_EQ(run("Instance GetCount"), instances);
}

// The buttons of a program for one more facing and one more shelf.
TEST_F(PlanogramStatementsTest, PlaceWhatAProgramAdds)
{
    const auto count = [&] { return std::stoi(run("Instance GetCount")); };
    const auto addFacing = [&] {
        run("Instance SetCurrent " + find("ProductColumn"));
        const Str place = run("Instance GetAbsolutePosition");
        run("Instance New " + run("Object[" + run("Instance Object") + "] Copy"));
        run("Instance Position " + place);
        run("Plano SetProdCount 0");
    };
    const auto addShelf = [&](const Str& height) {
        run("Instance SetCurrent " + run("Instance[" + find("shelf") + "] Copy"));
        run("Plano SetShelfDist " + height);
        return run("Plano GetShelfDist");
    };
    run("Plano SetShelvesWidth 50");
    run("Plano AddBay");
    user->drop("Plano AddGenericProduct"); // 10 cm wide
    const int before = count();

    for (const auto& addOne : std::vector<std::function<void()>>{addFacing, [&] { addShelf("45"); }}) {
        addOne();
        EXPECT_EQ(count(), before + 1);
        run("Model Undo");
        EXPECT_EQ(count(), before) << "in one step";
    }

    for (int i = 0; i < 6; ++i)
        addFacing();
    EXPECT_EQ(count(), before + 4) << "there is no room for more, and nothing stays in the air";
    EXPECT_EQ(findFault(*user->camera().getObject()), "");

    EXPECT_EQ(addShelf("45"), "45.00 cm");
    EXPECT_EQ(addShelf("45.5"), "") << "it would lie in the other one";
    EXPECT_EQ(count(), before + 5);
    const WorkSOs bays = baysOf(*user->camera().getObject());
    EXPECT_EQ(shelvesOf(*bays.front()).size(), 5u);
}

TEST_F(PlanogramStatementsTest, ReadProductsFromFilesAndLeaveThemAsTheyAre)
{
    user->showBoxes();
    for (const char* const statement :
         {"Object New", "Object[2] Name 'Tea'", "Object SetCurrent 'Tea'", "Instance New 'Box'",
          "Instance[0] Scales 30,45,70",
          "Object['Tea'] UserData "
          "'type=product,name=Green`red,reference=7,color=255,price=1.5,ean=9,label=GT,"
          "units_hki=1,units_tre=2,units_oul=3'",
          "Object['Tea'] Save 'tea.qmo'", "Plano NewProject", "Plano AddBay"})
        run(statement);
    user->drop("Model PlanoDragDropObject tea.qmo");
    run("Instance SetCurrent " + find("ProductColumn"));
    run("Plano SetProdName Coffee");
    run("Plano SetProdWidth 20");
    run("Plano PickProdColor");
    const struct {
        const char* query;
        Str value;
    } answers[] = {{"GetGenericProduct", "0"},
                   {"GetProdName", "Green,red"},
                   {"GetProdReference", "7"},
                   {"GetProdColor", "rgb(255,0,0)"},
                   {"GetProdPrice", "1.5"},
                   {"GetProdEAN", "9"},
                   {"GetProdLabel", "GT"},
                   {"GetProdUnitsHKI", "1"},
                   {"GetProdUnitsTRE", "2"},
                   {"GetProdUnitsOUL", "3"},
                   {"GetProdDepth", "6.00 cm"},
                   {"GetProdWidth", "9.00 cm"},
                   {"GetProdHeight", "14.00 cm"},
                   {"GetProdCount", "-"},
                   {"GetProdRemoteFileName", folder / "tea.qmo"}};
    for (const auto& [query, value] : answers)
        EXPECT_EQ(run(Str("Plano ") + query), value) << query;
    run("Plano SetProdCount 2");
    EXPECT_EQ(run("Plano GetProdCount"), "2");
    EXPECT_EQ(findFault(*user->camera().getObject()), "");
}

// The planner goes on with the rest meanwhile.
TEST_F(PlanogramStatementsTest, KeepColumnsWhoseProductIsMissing)
{
    user->showBoxes();
    for (const char* const statement :
         {"Object['Box'] Name 'Tea'", "Object['Tea'] UserData 'type=product,name=Tea'",
          "Object['Tea'] Save 'tea.qmo'", "Plano NewProject", "Plano AddBay"})
        run(statement);
    user->drop("Model PlanoDragDropObject tea.qmo");
    const auto column = [&] {
        const SO& item = *user->camera().getObject()->getSOs().nodeAt(std::stoul(find("ProductColumn")) + 1);
        return std::tuple(item.getAbsolutePosition(), item.getHookParent() != nullptr,
                          item.getObject()->getSOs().count());
    };
    const auto before = column();
    EXPECT_EQ(run("Model Save 'shop.qmo'"), "1");
    std::filesystem::rename(folder / "tea.qmo", folder / "away.qmo");
    EXPECT_EQ(run("Model Open 'shop.qmo'"), "OK");
    EXPECT_EQ(column(), before);
    for (const char* const statement : {"Plano ToggleSchematicView", "Plano AddBay", "Model Undo"})
        run(statement);
    EXPECT_EQ(column(), before);
    EXPECT_EQ(run("Model Save 'shop.qmo'"), "1");
    std::filesystem::rename(folder / "away.qmo", folder / "tea.qmo");
    EXPECT_EQ(run("Model Open 'shop.qmo'"), "OK");
    EXPECT_EQ(column(), before);
}

// In a shop of thousands, to make all labels anew would hold the window at each step back.
TEST_F(PlanogramStatementsTest, KeepLabelsWhenOlderStepsAreTakenBack)
{
    user->showBoxes();
    for (const char* const statement :
         {"Object['Box'] Name 'Tea'", "Object['Tea'] UserData 'type=product,name=Tea'",
          "Object['Tea'] Save 'tea.qmo'", "Object['Tea'] Save 'coffee.qmo'", "Plano NewProject",
          "Plano AddBay"})
        run(statement);
    user->drop("Model PlanoDragDropObject tea.qmo");
    run("Plano AddBay");
    user->drop("Model PlanoDragDropObject coffee.qmo"); // with another model for the scene
    run("Plano SchematicViewStyle 1");
    run("Plano ToggleSchematicView");
    const auto findLabel = [&]() -> QorObject* {
        updatePlanogram(*user->player, PlanogramUpdate::WhenChanged);
        for (QorObject& object : user->scene().objects)
            if (isLabel(object))
                return &object;
        return nullptr;
    };
    const NodeWatch<QorObject> label(findLabel());
    ASSERT_TRUE(label);
    for (int step = 0; step < 2; ++step) {
        run("Model Undo");
        EXPECT_EQ(findLabel(), label.get());
    }
    run("Model Undo"); // it goes with its product
    EXPECT_EQ(findLabel(), nullptr);
}

// Each change is one step back, and nothing of it is left.
TEST_F(PlanogramStatementsTest, CanBeTakenBack)
{
    color = Color24::rgb(1, 2, 3);
    run("Plano AddBay");
    user->drop("Plano AddGenericProduct");
    const struct {
        const char *selected, *statement, *query, *value;
    } cases[] = {
        {"shelf", "AddBay", "GetShelfWidth", "100.00 cm"},
        {"shelf", "SetShelfDist 35.5", "GetShelfDist", "35.50 cm"},
        {"shelf", "SetShelfWidth 80", "GetShelfWidth", "80.00 cm"},
        {"shelf", "SetShelfDepth 30", "GetShelfDepth", "30.00 cm"},
        {"shelf", "SetShelfThickness 2.5", "GetShelfThickness", "2.50 cm"},
        {"shelf", "SetShelfFrontMargin 3", "GetShelfFrontMargin", "3.00 cm"},
        {"shelf", "SetShelfDistanceFromBack 5", "GetShelfDistanceFromBack", "5.00 cm"},
        {"shelf", "SetShelfLateralOffset -4", "GetShelfLateralOffset", "-4.00 cm"},
        {"shelf", "SetShelfInclination 75", "GetShelfInclination", "60.000 \u00B0"},
        {"shelf", "SetShelfMaxFacings 5000", "GetShelfMaxFacings", "1000"},
        {"shelf", "SetTransparentShelf 0", "GetTransparentShelf", "0"},
        {"shelf", "PickShelfColor", "GetShelfColor", "rgb(1,2,3)"},
        {"BayBase", "SetShelfWidth 80", "GetShelfWidth", "80.00 cm"},
        {"ProductColumn", "SetProdName Wine, red", "GetProdName", "Wine, red"},
        {"ProductColumn", "SetProdReference 12,5", "GetProdReference", "12,5"},
        {"ProductColumn", "SetProdWidth 0.5", "GetProdWidth", "1.00 cm"},
        {"ProductColumn", "SetProdHeight 15", "GetProdHeight", "15.00 cm"},
        {"ProductColumn", "SetProdDepth 12", "GetProdDepth", "12.00 cm"},
        {"ProductColumn", "SetProdCount 250", "GetProdCount", "100"},
        {"ProductColumn", "PickProdColor", "GetProdColor", "rgb(1,2,3)"},
        {"ProductColumn", "RotateProductLeft", "GetProdWidth", "10.00 cm"},
    };
    for (const auto& [selected, statement, query, value] : cases) {
        run("Instance SetCurrent " + find(selected));
        const auto look = [&] {
            return run(Str("Plano ") + query) + ' ' + run("Instance GetCount") + ' ' +
                   user->camera().getCurrentSO()->getObject()->getUserData();
        };
        const Str before = look();
        run(Str("Plano ") + statement);
        const Str after = look();
        EXPECT_THAT(after, testing::StartsWith(value)) << selected << ": " << statement;
        EXPECT_NE(after, before) << selected << ": " << statement;
        run("Model Undo");
        EXPECT_EQ(look(), before) << selected << ": " << statement;
    }
}

} // namespace
} // namespace qorin
