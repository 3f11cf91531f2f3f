// The reports that go through all projects of a planner, with a host whose database answers late, twice, or
// not at all, while another player does the same.
#include "core/addresses.h"
#include "files/model_files.h"
#include "os/files.h"
#include "plano/planogram.h"
#include "platform/file_dialog.h"
#include "platform/message_box.h"
#include "platform/picture_files.h"
#include "reports/planogram_stats.h"
#include "scene/background.h"
#include "scene/multiverse.h"
#include "tests/os/flag.h"
#include "tests/os/local_server.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/plano/shop.h"
#include "tests/platform/events.h"
#include "tests/player/user.h"
#include "workspace/model_opening.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

Str base64Planogram(const std::vector<ProductTexts>& products)
{
    QorUniverse universe;
    QorObject& planogram = universe.objects.add("Planogram");
    for (const ProductTexts& texts : products) {
        QorObject& product = makeProductObject(universe, {.texts = texts, .size = {100, 100, 100}});
        planogram.createSO(&makeProductColumn(product, universe, {}));
    }
    return saveModelToBase64(universe);
}

// A planner, and the host whose database has his projects.
struct Planner : User {
    explicit Planner(const Str& path) : User(path)
    {
        for (const char* statement : {"Player SetPlanoEnabled 1", "Plano SetSessionUsername O'Brien",
                                      "Plano NewProject", "Plano AddBay"})
            run(statement);
    }

    // Lets time pass until the host is asked something, and answers what that is.
    Str hearQuestion()
    {
        const Str event = "ExecuteDBQueryCommand ";
        Str question;
        EXPECT_TRUE(waitFor([&] {
            const auto asked = std::find_if(events.begin(), events.end(),
                                            [&](const Str& heard) { return heard.starts_with(event); });
            if (asked != events.end()) {
                question = asked->substr(event.size());
                events.erase(asked);
            }
            return !question.empty();
        }));
        return question;
    }
    void answer(const Str& text) { run("Plano DBQueryCommandOK " + text); }

    bool isBusy()
    {
        const DBDialogues& dialogues = player->getDatabase().dialogues;
        return dialogues.isUnderWay(DBDialogues::ProductsReport) ||
               dialogues.isUnderWay(DBDialogues::PicturesExport);
    }
    void finish()
    {
        EXPECT_TRUE(waitFor([&] { return !isBusy(); }));
    }
};

constexpr const char
    *References = "SELECT REFERENCE FROM PRODUCT WHERE REFERENCE IS NOT NULL",
    *Projects = "SELECT CAST(ID AS varchar(10)) + '/' + COALESCE(NAME, '') AS PROJREF FROM PROJECT WHERE "
                "OWNER_NAME='O''Brien'",
    *Model = "SELECT DATA FROM PROJECT WHERE ID=";

class ProjectsTest : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        dialogs_ = replaceFileDialogs([this](const FileDialog&) {
            if (whileDialogIsOpen)
                whileDialogIsOpen();
            return path;
        });
        planner.emplace(folder.path());
    }
    ~ProjectsTest() override { replaceFileDialogs(dialogs_); }

    Str readReport() const { return readWholeFile(path, 1'000'000).value_or(""); }
    static Str row(const std::vector<Str>& cells)
    {
        Str text = "<tr>\n";
        for (const Str& cell : cells)
            text += "  <td>" + cell + "</td>\n";
        return text + "</tr>\n";
    }

    const Str shopA = base64Planogram({{"T1", "", "", "Tea"}, {"t1", "", "", "Tea"}, {"OLD", "", "", "Oil"}});
    const Str shopB =
        base64Planogram({{"Old", "", "", "Olive oil"}, {"", "", "", "Nameless"}, {"C,1", "", "", ""}});
    const ScratchFolder folder;
    const Str path = folder / "report.html";
    std::function<void()> whileDialogIsOpen;
    std::optional<Planner> planner;

private:
    FileDialogAnswerer dialogs_;
};

TEST_F(ProjectsTest, CountProductsWhileThePlannerWorks)
{
    QorUniverse* const open = &planner->scene();
    for (const auto& [item, rows] :
         {std::pair<const char*, Str>{"Assigned Products Report", row({"T1", "2"}) + row({"T2", "0"})},
          {"EOL Products List",
           row({"C,1", "", "Project 7", "1"}) + row({"Old", "Olive oil", "A,Project 7", "2"})}}) {
        planner->choose(item);
        EXPECT_EQ(planner->hearQuestion(), References);
        planner->answer("T1, T2,t1, ");
        EXPECT_EQ(planner->hearQuestion(), Projects);
        planner->answer("7/,12/A, 3/broken");
        EXPECT_EQ(planner->hearQuestion(), Model + Str("7"));
        planner->answer(shopB);
        planner->answer(shopB); // twice
        EXPECT_EQ(planner->hearQuestion(), Model + Str("12"));
        planner->run("Plano AddBay");
        planner->answer(shopA);
        EXPECT_EQ(planner->hearQuestion(), Model + Str("3"));
        planner->answer("nonsense");
        planner->finish();
        EXPECT_THAT(readReport(), HasSubstr("</b></td>\n</tr>\n" + rows + "</table>\n"));
    }
    EXPECT_EQ(&planner->scene(), open);
    EXPECT_EQ(baysOf(*planner->camera().getObject()).size(), 3u);
}

TEST_F(ProjectsTest, ShowThePlannerWhatFailed)
{
    Str told;
    const MessageBoxAnswerer boxes = replaceMessageBoxes([&](const MessageBox& box) {
        told += box.text;
        return Answer::No;
    });
    planner->choose("Error Log"); // which is not there yet
    planner->choose("Assigned Products Report");
    for (const char* const answer : {"T1", "3/broken", "nonsense"}) {
        planner->hearQuestion();
        planner->answer(answer);
    }
    planner->finish();
    planner->choose("Error Log");
    replaceMessageBoxes(boxes);
    EXPECT_EQ(told, "The project \"broken\" cannot be read\n");
}

TEST_F(ProjectsTest, SavePicturesInTheirFolder)
{
    planner->choose("Batch Export"); // without a folder there is nothing to do
    EXPECT_FALSE(planner->isBusy());
    PlanoPrefs& prefs = planner->player->getPlanogram()->prefs;
    prefs.set(&PlanoValues::defaultFolder, folder.path());
    prefs.set(&PlanoValues::projectNamePattern, "*A*");
    prefs.setPicDims({90, 40});
    planner->camera().setShading(Shading::Wireframe);
    planner->choose("Batch Export");
    EXPECT_EQ(planner->hearQuestion(), Projects);
    planner->answer("1/../A,2/A?,3/B,4/A*");
    for (const char* number : {"1", "2", "4"}) {
        EXPECT_EQ(planner->hearQuestion(), Str(Model) + number);
        planner->answer(shopA);
    }
    planner->finish();
    for (const char* name : {".._A.jpg", "A_.jpg", "A_ 2.jpg"}) {
        const auto picture = loadPicture(folder / name);
        ASSERT_TRUE(picture) << name;
        EXPECT_EQ(picture->getSize(), (PictureSize{90, 40}));
    }

    Str told;
    const MessageBoxAnswerer boxes = replaceMessageBoxes([&](const MessageBox& box) {
        told = box.text;
        return Answer::No;
    });
    for (const auto& [projects, reason] : {std::pair{"2/A?,5/New A", "?\n\nA_.jpg"},
                                           std::pair{"3/B", "no project whose name matches \"*A*\"."}}) {
        planner->choose("Batch Export");
        EXPECT_EQ(planner->hearQuestion(), Projects);
        planner->answer(projects);
        planner->finish();
        EXPECT_THAT(told, EndsWith(reason));
    }
    prefs.set(&PlanoValues::defaultFolder, folder / "gone");
    planner->choose("Batch Export");
    EXPECT_FALSE(planner->isBusy());
    EXPECT_THAT(told, HasSubstr("no folder"));
    replaceMessageBoxes(boxes);
}

TEST_F(ProjectsTest, WaitForTheImagesOfTheirPictures)
{
    qputenv("XDG_CACHE_HOME", folder.path().c_str());
    Picture24 red({2, 2});
    red.fillRect({0, 0, 2, 2}, Color24::rgb(255, 0, 0));
    ASSERT_TRUE(savePicture(red.pixels(), folder / "red.png", ImageFormat::Png, 0));
    Flag isAsked, mayAnswer;
    Server server([&](const Str& name) {
        isAsked.raise();
        mayAnswer.wait();
        return name == "/red.png" ? "HTTP/1.1 200 OK\r\n\r\n" + *readWholeFile(folder / "red.png", 1000)
                                  : "HTTP/1.1 404 Not Found\r\n\r\n";
    });
    QorUniverse project;
    project.objects.add("Planogram");
    project.pictures.add("Missing").setFileName(server.address() + "/missing.png");
    QorPicture& sky = project.pictures.add("Sky");
    sky.setFileName(server.address() + "/red.png");
    project.background.setPicture(&sky);
    project.background.setStyle(QorBackgroundSettings::Picture);
    project.setSavePictures(false); // or saving it would wait for them

    planner->player->getPlanogram()->prefs.set(&PlanoValues::defaultFolder, folder.path());
    planner->choose("Batch Export");
    EXPECT_EQ(planner->hearQuestion(), Projects);
    planner->answer("1/Sky");
    EXPECT_EQ(planner->hearQuestion(), Model + Str("1"));
    planner->answer(saveModelToBase64(project));
    EXPECT_TRUE(waitFor([&] { return isAsked.test(); }));
    planner->run("Plano AddBay"); // meanwhile the planner works
    mayAnswer.raise();
    planner->finish();
    const auto picture = loadPicture(folder / "Sky.jpg");
    ASSERT_TRUE(picture);
    const std::uint8_t* const corner = picture->pixels().row(0); // blue first
    EXPECT_LT(corner[1], 50);
    EXPECT_GT(corner[2], 200);
}

// Each of hundreds would wait for a minute.
TEST_F(ProjectsTest, WaitOnceForAServerThatKeepsSilent)
{
    qputenv("XDG_CACHE_HOME", folder.path().c_str());
    const Listener nobody;
    QorUniverse project;
    QorObject& planogram = project.objects.add("Planogram");
    project.pictures.add("Sky").setFileName("http://" + nobody.host + "/sky.png");

    planner->player->getPlanogram()->prefs.set(&PlanoValues::defaultFolder, folder.path());
    planner->choose("Batch Export");
    planner->hearQuestion();
    planner->answer("1/A,2/B,3/C");
    planner->devices.timePerLook = 100;
    for (int i = 0; i < 3; ++i) {
        planner->hearQuestion();
        planner->answer(savePlanogramToBase64(planogram));
    }
    planner->finish();
    EXPECT_TRUE(std::filesystem::exists(folder / "C.jpg"));
    EXPECT_THAT(planner->player->getLog().text(), HasSubstr("\"C\" lacks pictures"));
}

TEST_F(ProjectsTest, StartAnewWhereTheHostIsSlow)
{
    const auto ask = [&] {
        planner->choose("Assigned Products Report");
        EXPECT_EQ(planner->hearQuestion(), References);
    };
    const auto expectRest = [&](const auto& beforeModel) {
        EXPECT_EQ(planner->hearQuestion(), Projects);
        beforeModel();
        planner->answer("7/b");
        EXPECT_EQ(planner->hearQuestion(), Model + Str("7"));
        planner->answer(shopA);
        planner->finish();
        EXPECT_THAT(readReport(), HasSubstr(row({"T1", "2"}) + row({"T2", "0"}) + "</table>"));
    };
    // Both questions are answered in the end.
    ask();
    ask();
    planner->answer("T1,T2");
    expectRest([&] { planner->answer("T1,T2"); });
    // The host has lost the first one.
    ask();
    ask();
    planner->answer("T1,T2");
    expectRest([] {});
    // Escape ends it, and the late answer is nobody's.
    ask();
    planner->answer("T1,T2");
    EXPECT_EQ(planner->hearQuestion(), Projects);
    planner->events.clear();
    planner->pane->listener->keyPressed(key::Escape);
    EXPECT_FALSE(planner->isBusy());
    EXPECT_THAT(planner->events, ElementsAre());
    ask();
    planner->answer("9/late");
    planner->answer("T1,T2");
    expectRest([] {});
    // So it is for somebody who has left his planograms.
    ask();
    planner->run("Player SetPlanoEnabled 0");
    planner->answer("late");
    planner->run("Player SetPlanoEnabled 1");
    ask();
    planner->answer("T1,T2");
    expectRest([] {});
}

TEST_F(ProjectsTest, GoOnBesideEachOther)
{
    const ScratchFolder otherFolder;
    Planner other(otherFolder.path());
    // One that is started while the last one's dialog is open waits for its end.
    whileDialogIsOpen = [&] {
        whileDialogIsOpen = nullptr;
        planner->choose("EOL Products List");
        planner->player->getDatabase().dialogues.step();
    };
    planner->choose("Assigned Products Report");
    other.choose("EOL Products List");
    EXPECT_EQ(planner->hearQuestion(), References);
    EXPECT_EQ(other.hearQuestion(), References);
    planner->answer("T1");
    EXPECT_EQ(planner->hearQuestion(), Projects);
    EXPECT_THAT(other.events, Not(Contains(HasSubstr("ExecuteDBQuery"))));
    planner->answer("");
    EXPECT_EQ(planner->hearQuestion(), References);
    EXPECT_THAT(readReport(), HasSubstr(row({"T1", "0"})));
    EXPECT_TRUE(other.isBusy());
    other.run("Player SetPlanoEnabled 0");
    other.run("Player SetPlanoEnabled 1");
    EXPECT_FALSE(other.isBusy());
}

TEST_F(ProjectsTest, MayEndWithThePlayer)
{
    whileDialogIsOpen = [&] { planner->player->close(); };
    planner->choose("Assigned Products Report");
    planner->hearQuestion();
    planner->answer("T1");
    planner->hearQuestion();
    planner->answer("");
    EXPECT_TRUE(waitFor([&] { return !planner->isBusy(); }));
    EXPECT_FALSE(fileExists(path));
}

// Planograms with products out of the files of a catalogue, some of which go when the shop stops selling
// them.
class ProjectsOfCatalogueTest : public ProjectsTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(ProjectsTest::SetUp());
        std::filesystem::create_directory(folder / "zProducts");
        for (int number = 0; number < CatalogueSize; ++number) {
            QorUniverse model;
            QorObject& product = makeProductObject(
                model, {.texts = {referenceOf(number), "Leaf", "Bio", "Tea " + intToText(number)},
                        .size = {60, 70 + 3 * static_cast<float>(number), 100}});
            ASSERT_TRUE(saveToFile(product, folder.path() + fileOf(number)));
        }
        ASSERT_TRUE(writeWholeFile(folder / "prices.txt", "SKU\tBuy\tSell\tSold\nR 0\t1\t2\t3\nR 1\t2\t4\t9\n"
                                                          "R 2\t1\t3\t5\nR 3\t5\t7\t8\n"));
        planner->run("Plano SetUserPreferences plReferenceColInd=1,plWholesalePriceColInd=2,"
                     "plRetailPriceColInd=3,plQuantityColInd=4");
        planner->run("Plano PriceListFile 'prices.txt'");
    }

    static Str referenceOf(int number) { return "R " + intToText(number); }
    static Str fileOf(int number) { return "zProducts/" + referenceOf(number) + ".qmo"; }
    QorObject& planogram() { return *planner->camera().getObject(); }

    // As a copy that was broken off. What is left opens, without the text that says which product it is.
    void cutEnd(int number) const
    {
        const Str file = folder.path() + fileOf(number);
        std::filesystem::resize_file(file, std::filesystem::file_size(file) * 9 / 10);
    }

    Str library; // where the folder of the catalogue is, when that is not the planner's
    // Older files have nothing of a product but the name of its model's file.
    enum class Version { Older, Present };
    Str makeProject(const std::vector<int>& products, Version version = Version::Present)
    {
        planner->run("Plano NewProject");
        planner->run("Plano AddBay");
        const WorkSOs shelves = shelvesOf(*baysOf(planogram()).front());
        for (std::size_t i = 0; i < products.size(); ++i) {
            QorObject& product =
                *getModelInside(*planner->player, library + fileOf(products[i]))->firstTopObject();
            SO& item = *planogram().createSO(&makeProductColumn(product, planner->scene(), {}));
            const Box3 shelf = shelves[i % shelves.size()]->getBox();
            item.setPosition({shelf.max.x, 100 + 170 * static_cast<float>(i / shelves.size()), shelf.max.z});
            EXPECT_TRUE(hookToNearest(item));
        }
        updatePlanogram(*planner->player, PlanogramUpdate::Anew);
        return save(version);
    }

    Str save(Version version)
    {
        if (version == Version::Older)
            for (const QorUniRef& model : planner->scene().multiverse.getUniRefs())
                model.universe->firstTopObject()->setUserData("");
        return planner->run("Model SaveToString");
    }

    void open(const Str& project) { ASSERT_EQ(planner->run("Model OpenFromString " + project), "OK"); }

    // All that a planner or a host gets to read of the planogram that is open.
    std::vector<Str> readFigures()
    {
        std::vector<Str> figures{planner->run("Plano GetProjectStats"),
                                 planner->run("Plano ComputeTurnover")};
        for (const char* const units : {"0", "1"}) {
            planner->run("Plano SetExtendedSKU " + Str(units));
            EXPECT_EQ(planner->run("Plano SaveReport"), "1");
            figures.push_back(readReport());
        }
        savePlanogramStatsReport(*planner->player);
        figures.push_back(readReport());
        return figures;
    }

    Str readAcross(const char* report, const std::vector<Str>& projects)
    {
        planner->choose(report);
        planner->hearQuestion();
        Str known, names;
        for (int number = 0; number < CatalogueSize; ++number)
            known += number % 3 ? referenceOf(number) + ',' : Str();
        planner->answer(known);
        planner->hearQuestion();
        for (std::size_t i = 0; i < projects.size(); ++i)
            names += std::to_string(i) + "/Shop " + std::to_string(i) + ',';
        planner->answer(names);
        for (const Str& project : projects) {
            planner->hearQuestion();
            planner->answer(project);
        }
        planner->finish();
        return readReport();
    }

    static constexpr int CatalogueSize = 30;
};

TEST_F(ProjectsOfCatalogueTest, HaveTheSameFiguresWhenModelsAreGoneOrDamaged)
{
    std::vector<Str> projects;
    for (int number = 0; number < 50; ++number) {
        std::vector<int> products;
        for (int i = 0; i < 8 + number % 9; ++i)
            products.push_back((number * 7 + i * i) % CatalogueSize);
        projects.push_back(makeProject(products));
    }
    const auto readAll = [&](const std::vector<Str>& stored) {
        std::vector<std::vector<Str>> all;
        for (const Str& project : stored) {
            open(project);
            all.push_back(readFigures());
        }
        for (const char* const report : {"Assigned Products Report", "EOL Products List"})
            all.push_back({readAcross(report, stored)});
        return all;
    };
    const auto before = readAll(projects);
    EXPECT_THAT(before.back().front(), HasSubstr("<td>Tea 27</td>"));
    EXPECT_THAT(before.front().back(), Not(HasSubstr("<p>")));

    for (int number = 0; number < CatalogueSize; number += 6) {
        ASSERT_TRUE(std::filesystem::remove(folder.path() + fileOf(number)));
        cutEnd(number + 3);
    }
    EXPECT_EQ(readAll(projects), before);
}

TEST_F(ProjectsOfCatalogueTest, ChangeWithoutTheirModelsAsWithThem)
{
    const Str project = makeProject({0, 1, 2, 3, 4, 5, 6, 7, 8, 9});
    const auto changeAll = [&](ElementRole role, const char* statement) {
        for (SO* const part : planogram().getSOsFromHighest())
            if (part->getObject() && roleOf(*part->getObject()) == role) {
                planner->camera().setCurrentSO(part, VisuParamsX::ClearSelection);
                planner->player->runScript(statement);
            }
    };
    const std::pair<ElementRole, const char*> changes[] = {
        {ElementRole::Shelf, "Plano SetShelfDepth 45"},
        {ElementRole::Shelf, "Plano SetShelfThickness 2"},
        {ElementRole::Item, "Plano SetProdCount 2"},
        {ElementRole::Item, "Plano SetProdWidth 20"},
        {ElementRole::Item, "Instance Copy; Plano SetProdCount 0"},
        {ElementRole::Bay, "Plano AddBay"},
        {ElementRole::Bay, "Plano ToggleSchematicView"}};
    const Str products = folder / "zProducts", away = folder / "away";
    for (const auto& [role, statement] : changes) {
        std::filesystem::rename(products, away);
        open(project);
        changeAll(role, statement);
        const std::vector<Str> changed = readFigures();
        const Str saved = planner->run("Model SaveToString");
        std::filesystem::rename(away, products);
        open(saved);
        updatePlanogram(*planner->player, PlanogramUpdate::Anew);
        EXPECT_EQ(readFigures(), changed) << statement;
        EXPECT_EQ(findFault(planogram()), "") << statement;
    }
}

TEST_F(ProjectsOfCatalogueTest, KnowTheirProductsWhileTheLibraryIsAway)
{
    qputenv("XDG_CACHE_HOME", folder.path().c_str());
    std::vector<Str> projects;
    {
        const Server server([&](const Str& name) {
            return "HTTP/1.1 200 OK\r\n\r\n" +
                   readWholeFile(folder.path() + unescaped(name), 1 << 20).value_or("");
        });
        library = server.address() + '/';
        for (const Version version : {Version::Present, Version::Older})
            projects.push_back(makeProject({1, 2, 1}, version));
    }
    std::filesystem::remove_all(folder / "qorin3dsharp");
    for (const Str& project : projects) {
        open(project);
        EXPECT_EQ(planner->run("Plano GetProjectStats"), "R 1,R 2");
        EXPECT_TRUE(isUnread(*productInside(*productColumnsOf(planogram()).front()->getObject())));
    }
}

TEST_F(ProjectsOfCatalogueTest, SayWhatTheyLack)
{
    const Str older = makeProject({0, 1, 0}, Version::Older);
    open(older);
    for (SO* const column : productColumnsOf(planogram())) {
        planner->camera().setCurrentSO(column, VisuParamsX::ClearSelection);
        planner->run("Plano RotateProductLeft");
    }
    const Str turned = save(Version::Older);
    cutEnd(0);
    const Str undescribed = "</table>\n<p>No model that can be read says what these products are: R 0</p>\n";
    open(older);
    EXPECT_EQ(planner->run("Plano GetProjectStats"), "R 0,R 1");
    for (const std::vector<Str> figures = readFigures();
         const Str& page : {figures[2], figures[3], figures[4]})
        EXPECT_THAT(page, HasSubstr(undescribed));
    // The column was as wide as the product is high.
    open(turned);
    planner->camera().setCurrentSO(productColumnsOf(planogram()).front(), VisuParamsX::ClearSelection);
    EXPECT_EQ(planner->run("Plano GetProdWidth"), "");
    EXPECT_THAT(readFigures()[4], AllOf(HasSubstr("<td>?</td>"), HasSubstr("how wide these are: R 0</p>")));

    const Str list = readAcross("EOL Products List", {older, "nonsense", older.substr(0, older.size() / 2)});
    EXPECT_THAT(list, HasSubstr(row({"R 0", "", "Shop 0", "2"}) + undescribed));
    EXPECT_THAT(list, HasSubstr("may have more products: Shop 1, Shop 2</p>"));
    EXPECT_THAT(readAcross("Assigned Products Report", {older}), HasSubstr(undescribed));
    EXPECT_THAT(readAcross("Assigned Products Report", {}),
                HasSubstr("<p>The database has named no projects"));
}

} // namespace
} // namespace qorin
