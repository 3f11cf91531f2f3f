#include "core/numbers.h"
#include "core/property_map.h"
#include "plano/plano_prefs.h"
#include "tests/pictures/scratch_folder.h"

#include <gtest/gtest.h>

#include <clocale>
#include <fstream>

namespace qorin {
namespace {

using V = PlanoValues;

// Hosts keep it, and give it to other versions of the player.
constexpr std::string_view FreshText =
    "picDimsW=1024,picDimsH=768,schematicViewFontName=Arial,schematicViewStyle=0,schematicViewBaysStyle=0,"
    "schematicViewFontSize=2,bayWidth=100,bayDepth=40,productsFrontMargin=6,baseHeight=10,topHeight=20,"
    "shelfHeight=1,deltaShelfHeight=20,baseDepth=40,pegsDepth=40,showcaseHeight=100,showcaseFrontMargin=0,"
    "bayBackDepth=1,bayBackHorizMargins=-0.5,lateralSidesThickness=1,nrOfShelves=4,bayCol=80808,"
    "shelvesCol=ffffff,transparentShelves=True,backPanel=True,base=True,lateralSides=False,showcase=False,"
    "inchUnit=False,referenceColumnIndex=0,brandColumnIndex=0,categoryColumnIndex=0,"
    "descriptionColumnIndex=0,valueColumnIndex=0,quantityColumnIndex=0,unitPriceColumnIndex=0,widthColInd=0,"
    "heightColInd=0,depthColInd=0,plReferenceColInd=0,plWholesalePriceColInd=0,plRetailPriceColInd=0,"
    "plQuantityColInd=0,assortmentAnalysisSourceType=0,assortmentAnalysisAggregateType=0,"
    "assortmentAnalysisRanking=0,assortAnalysisCreatePlanogram=True,assortAnalysisSaveFile=False,"
    "aaSaveSummaryReport=False,displayPerformanceData=False,assortAnalysisBestSellers=0.8,aaBrandsConfig=,"
    "aaCategoriesConfig=,priceListFilename=,priceListCurrency=,bayName=,filenamesPattern=Kg==,"
    "defaultFolder=";

TEST(PlanoPrefs, WritesTheTextThatHostsKeep)
{
    ASSERT_TRUE(std::setlocale(LC_NUMERIC, "de_DE.UTF-8")) << "which has a decimal comma";
    PlanoPrefs prefs;
    EXPECT_EQ(prefs.writePreferenceString(), FreshText);
    EXPECT_TRUE(prefs.readPreferenceString(FreshText));
    EXPECT_EQ(prefs.getVersion(), 1) << "only the colour of bays changes, which bytes do not hold exactly";
    EXPECT_EQ(prefs.writePreferenceString(), FreshText);
    std::setlocale(LC_NUMERIC, "C");
}

TEST(PlanoPrefs, BringBackEachValue)
{
    PlanoPrefs prefs, again;
    prefs.set(&V::schematicViewFontName, "Times, bayWidth=12");
    prefs.set(&V::bayName, "Wine, red=\xE2\x82\xAC");
    prefs.set(&V::defaultFolder, "/home/me/shops, old");
    prefs.set(&V::shelvesCol, {1, 0, 128 / 255.0f});
    prefs.set(&V::bayBackHorizMargins, -2.25f);
    prefs.set(&V::schematicViewStyle, -7);
    prefs.set(&V::inchUnit, true);
    prefs.set(&V::priceListQuantityColumn, 26);
    prefs.setPicDims({640, 480});
    const Str text = prefs.writePreferenceString();
    EXPECT_TRUE(again.readPreferenceString(text));
    EXPECT_EQ(again.writePreferenceString(), text);
    EXPECT_EQ(again->schematicViewFontName, "Times, bayWidth=12");
    EXPECT_EQ(again->bayName, "Wine, red=\xE2\x82\xAC");
    EXPECT_EQ(again->defaultFolder, "/home/me/shops, old");
    EXPECT_EQ(again->bayWidth, 100);
}

// What comes of a text in a new record: the value, and how often something has changed.
TEST(PlanoPrefs, TakeWhatIsAllowed)
{
    const struct {
        const char *text, *key, *value;
        int changes = 1;
    } cases[] = {
        {"bayWidth=1000", "bayWidth", "500"},
        {"bayWidth=5", "bayWidth", "10"},
        {"bayWidth=wide", "bayWidth", "10"},
        {"bayWidth=", "bayWidth", "100", 0},
        {"bayWidth=100", "bayWidth", "100", 0},
        {"foo=1", "bayWidth", "100", 0},
        {"bayDepth=0", "bayDepth", "10"},
        {"productsFrontMargin=-1000", "productsFrontMargin", "-100"},
        {"baseHeight=0", "baseHeight", "0.1"},
        {"topHeight=-3", "topHeight", "0"},
        {"shelfHeight=1000", "shelfHeight", "100"},
        {"deltaShelfHeight=0", "deltaShelfHeight", "1"},
        {"baseDepth=0", "baseDepth", "10"},
        {"pegsDepth=0", "pegsDepth", "0.01"},
        {"showcaseHeight=0", "showcaseHeight", "0.1"},
        {"showcaseFrontMargin=101", "showcaseFrontMargin", "100"},
        {"bayBackDepth=0", "bayBackDepth", "0.01"},
        {"bayBackHorizMargins=101", "bayBackHorizMargins", "100"},
        {"lateralSidesThickness=0", "lateralSidesThickness", "0.01"},
        {"nrOfShelves=11", "nrOfShelves", "10"},
        {"nrOfShelves=0", "nrOfShelves", "1"},
        {"schematicViewFontSize=0", "schematicViewFontSize", "0.1"},
        {"schematicViewStyle=-7", "schematicViewStyle", "-7"},
        {"assortAnalysisBestSellers=1.5", "assortAnalysisBestSellers", "1"},
        {"quantityColumnIndex=40", "quantityColumnIndex", "26"},
        {"plQuantityColInd=-2", "plQuantityColInd", "0", 0},
        {"brandColumnIndex=3,referenceColumnIndex=3", "referenceColumnIndex", "0", 2},
        {"referenceColumnIndex=3,plReferenceColInd=3", "referenceColumnIndex", "3", 2},
        {"backPanel=0", "backPanel", "False"},
        {"lateralSides=t", "lateralSides", "True"},
        {"bayCol=ff0000", "bayCol", "ff0000"},
        {"picDimsW=70000", "picDimsW", "4464"},
        {"picDimsW=-5", "picDimsW", "1"},
        {"picDimsW=20000,picDimsH=20000", "picDimsW", "5000"},
        {"picDimsW=30000,picDimsH=5000", "picDimsH", "3333"},
        {"bayWidth=200,bayName=%,bayDepth=200", "bayWidth", "100", 0}, // which is no Base64
    };
    for (const auto& [text, key, value, changes] : cases) {
        PlanoPrefs prefs;
        prefs.readPreferenceString(text);
        EXPECT_EQ(PropertyMap(prefs.writePreferenceString()).get(key), value) << text;
        EXPECT_EQ(prefs.getVersion(), changes) << text;
    }
}

TEST(PlanoPrefs, TurnMeasuresOfTheWholeBayIntoThoseOfItsParts)
{
    const struct {
        const char* text;
        float totalWidth, width;
    } widths[] = {{"", 120, 120},
                  {"backPanel=True,bayBackHorizMargins=5", 120, 110},
                  {"bayBackHorizMargins=5,lateralSides=True", 120, 108},
                  {"bayBackHorizMargins=5,backPanel=False", 120, 120}};
    for (const auto& [text, totalWidth, width] : widths) {
        PlanoPrefs prefs;
        prefs.readPreferenceString(text);
        prefs.setBayTotalWidth(totalWidth);
        EXPECT_FLOAT_EQ(prefs->bayWidth, width) << text;
    }
    for (const char* const text : {"", "base=False", "backPanel=False", "base=False,backPanel=False",
                                   "nrOfShelves=1", "nrOfShelves=1,base=False", "nrOfShelves=7"}) {
        PlanoPrefs prefs;
        prefs.readPreferenceString(text);
        prefs.setBayTotalHeight(200);
        EXPECT_NEAR(prefs.getBayDesign().totalHeight(), 2000, 0.01f) << text;
    }
}

TEST(PlanoPrefs, ReadThePriceListOnceForEachSettingOfIt)
{
    const ScratchFolder folder;
    const auto write = [&](const char* text) { std::ofstream(folder / "prices.txt") << text; };
    const Str& start = folder.path();
    PlanoPrefs prefs;
    EXPECT_FALSE(prefs.productsMarketData(start));

    write("Ref\tBuy\tSell\tStock\r\nab12\t1,5\t\t1."
          "007\r\nAB12\t9\t9\t9\r\nnone\t\t\t\r\n\"caf\xE9\"\t\"2\"\r\n");
    prefs.set(&V::priceListFilename, "prices.txt");
    prefs.set(&V::priceListReferenceColumn, 1);
    prefs.set(&V::priceListWholesalePriceColumn, 2);
    prefs.set(&V::priceListRetailPriceColumn, 3);
    prefs.set(&V::priceListQuantityColumn, 4);
    const ProductsMarketData* const prices = prefs.productsMarketData(start);
    ASSERT_TRUE(prices);
    const auto product = prices->lookup("Ab12");
    ASSERT_TRUE(product);
    EXPECT_EQ(product->wholesalePrice, 1.5f);
    EXPECT_EQ(product->retailPrice, 0);
    EXPECT_EQ(product->quantity, 1007);
    EXPECT_FALSE(prices->lookup("none"));
    EXPECT_TRUE(prices->lookup("caf\xC3\xA9"));

    write("Ref\tBuy\nnew\t1\n");
    prefs.set(&V::priceListQuantityColumn, 4); // as it was
    EXPECT_TRUE(prefs.productsMarketData(start)->lookup("ab12"));
    prefs.set(&V::priceListQuantityColumn, 5);
    EXPECT_TRUE(prefs.productsMarketData(start)->lookup("new"));
    write("Ref\tBuy\nnewer\t1\n");
    prefs.set(&V::priceListFilename, "prices.txt");
    EXPECT_TRUE(prefs.productsMarketData(start)->lookup("newer"));
}

} // namespace
} // namespace qorin
