// What planners and hosts get to read about one small shop.
#include "files/model_files.h"
#include "os/files.h"
#include "plano/planogram.h"
#include "platform/desktop.h"
#include "platform/file_dialog.h"
#include "reports/plano_report.h"
#include "reports/planogram_stats.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/plano/shop.h"
#include "tests/player/user.h"

namespace qorin {
namespace {

// From lines of cells, each of which ends with "|". The first line has the names of the columns.
Str makePage(const std::vector<Str>& lines)
{
    Str page = R"(<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 4.0 Transitional//EN">

<html>
<head>
<title>Gondolux Report</title>
</head>

<body>

<table border="1" cellspacing="2" cellpadding="2">
)";
    for (const Str& line : lines) {
        const bool isHead = &line == &lines.front();
        page += "<tr>\n";
        for (std::string_view rest = line; !rest.empty();)
            page.append(isHead ? "  <td><b>" : "  <td>")
                .append(cutAt(rest, '|'))
                .append(isHead ? "</b></td>\n" : "</td>\n");
        page += "</tr>\n";
    }
    return page + "</table>\n\n</body>\n</html>\n";
}

const Str Utf8Mark = "\xEF\xBB\xBF"; // of files whose accents others would spoil

class PlanogramReportsTest : public ShopTest {
protected:
    void SetUp() override
    {
        ASSERT_TRUE(joinDesktop());
        user.emplace(folder.path());
        run("Player SetPlanoEnabled 1");
    }
    ~PlanogramReportsTest() override { replaceFileDialogs(files_); }

    Str run(const Str& statement) { return user->run(statement); }

    QorObject& makeItem(const char* properties, float width)
    {
        QorObject& model = makeProductObject(universe, {.texts = {}, .size = {100, width, 100}});
        model.setUserData(properties);
        return makeProductColumn(model, universe, {});
    }

    // Two bays with a shelf and a base. Three products have room behind each other.
    void build()
    {
        BayDesign design;
        design.nrOfShelves = 2;
        const SO &first = addBay(design), &board = shelf(first, 1);
        const SO& below = put(board, 300,
                              makeItem("type=product,reference=a-1,brand=Leaf,brandline=Bio,"
                                       "name=<i>Green</i> tea,stackable=1",
                                       100));
        SO& above =
            *planogram.createSO(&makeItem("type=product,reference=a-1,name=Gr\xC3\xBCn,stackable=1", 100));
        above.setPosition(below.getAbsolutePosition() + Vect3{0, 10, 95});
        ASSERT_TRUE(hookToNearest(above));
        ASSERT_EQ(above.getHookParent(), &below);
        put(board, 600, makeItem("type=tester,name=Try it", 50));
        put(shelf(first, 0), 500, makeItem("type=product,reference=A-1,name=Green tea", 150));

        design.bayName = "Coffee, tea";
        put(shelf(addBay(design), 0), 1500,
            makeItem("type=product,reference=12`5,name=Mint,brand=M & Co,manufacturer=M & Co,ean=400,"
                     "units_hki=1,units_oul=3",
                     100));
        planogram.createSO(&makeItem("type=product,name=Samples", 100))->setPosition({2000, 50, 0});
    }

    void open() { ASSERT_EQ(run("Model OpenFromString " + saveModelToBase64(universe)), "OK"); }
    void showLabels()
    {
        for (const char* const statement :
             {"Plano SchematicViewStyle 1", "Plano SchematicViewBaysStyle 1", "Plano ToggleSchematicView"})
            run(statement);
        updatePlanogram(*user->player, PlanogramUpdate::Anew);
        const SO& column = *productColumnsOf(*user->camera().getObject()).back();
        ASSERT_TRUE(isLabel(*column.getObject()->getSOs().getLast()->getObject()));
    }

    Str read(const Str& path) { return readWholeFile(path, 1 << 20).value_or("no file"); }

    const ScratchFolder folder;
    Str answer; // the file that the user wants
    std::function<void()> meanwhile = [] {};
    std::optional<User> user;

private:
    const FileDialogAnswerer files_ = replaceFileDialogs([this](const FileDialog&) {
        meanwhile();
        return answer;
    });
};

TEST_F(PlanogramReportsTest, TellWhatStandsWhere)
{
    build();
    open();
    showLabels();
    answer = folder / "report.html";
    EXPECT_EQ(run("Plano SaveReport"), "1");
    EXPECT_EQ(read(answer),
              Utf8Mark + makePage({"Bay|Shelf|Brand|Brandline|Name|EAN|",
                                   "Bay 1|Shelf 1|Leaf|Bio|&lt;i>Green&lt;/i> tea|#a-1|",
                                   "Bay 1|Shelf 1|||Gr\xC3\xBCn|#a-1|", "Bay 1|Shelf 1|||Try it|#|",
                                   "Bay 1|Shelf 2|||Green tea|#A-1|",
                                   "Coffee, tea|Shelf 2|M &amp; Co||Mint|#12,5|"}));
    run("Plano SetExtendedSKU 1");
    EXPECT_EQ(run("Plano SaveReport"), "1");
    EXPECT_EQ(read(answer),
              Utf8Mark + makePage({"Bay|Shelf|Manufacturer|Name|EAN|SKU|HKI|TRE|OUL|",
                                   "Bay 1|Shelf 1||&lt;i>Green&lt;/i> tea||a-1||||",
                                   "Bay 1|Shelf 1||Gr\xC3\xBCn||a-1||||", "Bay 1|Shelf 1||Try it||||||",
                                   "Bay 1|Shelf 2||Green tea||A-1||||",
                                   "Coffee, tea|Shelf 2|M &amp; Co|Mint|400|12,5|1||3|"}));
    savePlanogramStatsReport(*user->player);
    EXPECT_EQ(read(answer),
              makePage({"Description|Facings|Capacity|Linear %|", "&lt;i>Green&lt;/i> tea|3|9|58.3333|",
                        "Try it|1|1|8.33333|", "Mint|1|3|16.6667|", "Samples|1|1|16.6667|"}));
    EXPECT_EQ(run("Plano GetProjectStats"), "a-1,12,5");
}

TEST_F(PlanogramReportsTest, TellWhatAPlanogramIsWorth)
{
    run("Object Delete");
    EXPECT_EQ(run("Plano ComputeTurnover"), "") << "there is none";
    build();
    open();
    EXPECT_EQ(run("Plano ComputeTurnover"), ",,,,");
    EXPECT_EQ(run("Plano ComputeTurnover"), ",,,,");
    writeWholeFile(folder / "prices.txt", "SKU\tBuy\tSell\tSold\n"
                                          "A-1\t2.5\t4\t100\n"
                                          "\"12,5\"\t1000000.01\t1250000.03\t1000000000000000000000\n"
                                          "Other\t9\t9\t9\n");
    run("Plano SetUserPreferences plReferenceColInd=1,plWholesalePriceColInd=2,plRetailPriceColInd=3,"
        "plQuantityColInd=4");
    writeWholeFile(folder / "prices.csv", "SKU;Buy;Sell;Sold\nA-1;2,5;4;100\n");
    EXPECT_EQ(user->player->getLog().text(), "");
    run("Plano PriceListFile 'prices.csv'");
    EXPECT_EQ(run("Plano ComputeTurnover"), ",,,,");
    EXPECT_EQ(user->player->getLog().text(),
              "Plano ComputeTurnover : No prices in the list \"prices.csv\"\n");
    run("Plano PriceListFile 'prices.txt'");
    run("Plano Currency 'EUR'");
    EXPECT_EQ(run("Plano ComputeTurnover"),
              "400.00 EUR,3000022.53 EUR,3750036.09 EUR,750013.56 EUR,25.000 %");
    run("Plano WholesalePriceColumn '-'");
    EXPECT_EQ(run("Plano ComputeTurnover"), "400.00 EUR,,3750036.09 EUR,,") << "which nobody knows";
    writeWholeFile(folder / "new.txt", "SKU\tBuy\tSell\tSold\nA-1\t2.5\t\t100\n");
    run("Plano PriceListFile 'new.txt'");
    EXPECT_EQ(run("Plano ComputeTurnover"), "0.00 EUR,,0.00 EUR,,");
    EXPECT_EQ(user->player->getLog().text(),
              "Plano ComputeTurnover : No prices in the list \"prices.csv\"\n"
              "Plano ComputeTurnover : The price list lacks prices of these products: 12,5, a-1\n");
}

TEST_F(PlanogramReportsTest, NameNoBayThatIsTheOnlyOne)
{
    put(shelf(addBay(2), 0), 500, makeItem("type=product,name=Tea", 100));
    EXPECT_EQ(writeBrandTable(&planogram), makePage({"Shelf|Brand|Brandline|Name|EAN|", "Shelf 2|||Tea|#|"}));
}

TEST_F(PlanogramReportsTest, TellWhatHangsOnPegs)
{
    const SO& bay = addBay(2);
    put(shelf(bay, 0), 500, makeItem("type=product,name=Tea", 100));
    const struct {
        const char* properties;
        float place, height;
    } brushes[] = {{"type=product,target=2,name=Low", 100, 180},
                   {"type=product,target=2,name=Right", 700, 380},
                   {"type=product,target=2,name=Left", 300, 380}};
    for (const auto& [properties, place, height] : brushes) {
        SO& brush = *planogram.createSO(&makeItem(properties, 100));
        brush.setPosition({0, place, height});
        ASSERT_TRUE(hookToNearest(brush));
        ASSERT_EQ(brush.getHookParent(), &bay);
    }
    EXPECT_EQ(writeBrandTable(&planogram), makePage({"Shelf|Brand|Brandline|Name|EAN|", "Shelf 2|||Tea|#|",
                                                     "Pegs|||Left|#|", "Pegs|||Right|#|", "Pegs|||Low|#|"}));
}

// A model may be missing.
TEST_F(PlanogramReportsTest, ShareNoRoomAmongProductsWithoutWidth)
{
    QorObject& product = universe.objects.add("product");
    product.setUserData("type=product,name=Tea");
    planogram.createSO(&makeProductColumn(product, universe, {}));
    EXPECT_EQ(writePlanogramStatsReport(planogram),
              makePage({"Description|Facings|Capacity|Linear %|", "Tea|1|1|0|"}));
}

TEST_F(PlanogramReportsTest, AreWrittenWhenTheUserHasChosenAFile)
{
    const Str report = folder / "report.html", headOnly = makePage({"Shelf|Brand|Brandline|Name|EAN|"});
    const struct {
        const char* meanwhile; // the host's own buttons work while the dialog is open
        Str file, answer, written;
    } cases[] = {{"", "", "0", "no file"},
                 {"", folder / "none/report.html", "0", "no file"},
                 {"Player SetPlanoEnabled 0", report, "0", "no file"},
                 {"Object Delete", report, "1", headOnly}};
    build();
    for (const auto& [statement, file, result, written] : cases) {
        run("Player SetPlanoEnabled 1");
        open();
        answer = file;
        meanwhile = [&, statement = statement] { run(statement); };
        EXPECT_EQ(run("Plano SaveReport"), result) << statement;
        EXPECT_EQ(read(report), written) << statement;
    }
    std::filesystem::remove(report);
    meanwhile = [&] { user->player->close(); };
    savePlanogramStatsReport(*user->player);
    EXPECT_EQ(read(report), "no file") << "nobody waits for it any more";
}

} // namespace
} // namespace qorin
