// From the text of a sales file to the texts that the planner gets.
#include "core/numbers.h"
#include "core/value_text.h"
#include "plano/plano_prefs.h"
#include "reports/assortment_report.h"
#include "reports/best_seller_boxes.h"
#include "reports/sales_file.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

const Str Sales = "Reference\tBrand\tCategory\tDescription\tQuantity\tRevenue\tPrice\r\n"
                  "A1\tAcme\tDairy\t\"Milk 1l\"\t30\t1'500.25\t50\r\n"
                  "B1\tBest\tDairy\t<b>Butter</b>\t1'000\t500\t0.5\r\n"
                  "A2\tAcme\tBakery\tBread\t100\t500\t5\r\n"
                  "\r\n"
                  "\tBest\t\tBag  \t70\t\t0.10\r\n"
                  "A1\tCorner\tBakery\tMilk again\t800\t499.75\t1.25";

// These columns, and what is said besides.
PlanoValues choose(std::string_view choices = {})
{
    PlanoPrefs prefs;
    prefs.readPreferenceString("referenceColumnIndex=1,brandColumnIndex=2,categoryColumnIndex=3,"
                               "descriptionColumnIndex=4,quantityColumnIndex=5,valueColumnIndex=6,"
                               "unitPriceColumnIndex=7");
    prefs.readPreferenceString(choices);
    return *prefs;
}

TEST(AssortmentReport, WritesTables)
{
    const struct {
        const char *choices, *category;
        WSSheet::Form form;
        const char* table;
    } cases[] = {
        {"", "", WSSheet::TabDelimited,
         "Reference\tBrand\tCategory\tDescription\tQuantity Rank\tQuantity\tQuantity (% aggregate)\t"
         "Revenue Rank\tRevenue\tRevenue (% aggregate)\t"
         "Cumulated revenue\tCumulated revenue (% aggregate)\n"
         "A1\tAcme\tDairy\tMilk 1l\t2\t830\t41.50%\t1\t2'000.00\t66.67%\t2'000.00\t66.67%\n"
         "B1\tBest\tDairy\t<b>Butter</b>\t1\t1'000\t50.00%\t2\t500.00\t16.67%\t2'500.00\t83.33%\n"
         "A2\tAcme\tBakery\tBread\t3\t100\t5.00%\t3\t500.00\t16.67%\t3'000.00\t100.00%\n"
         "Bag\tBest\t\tBag\t4\t70\t3.50%\t4\t0.00\t0.00%\t3'000.00\t100.00%\n"},
        {"assortmentAnalysisRanking=1,assortAnalysisBestSellers=0.5,valueColumnIndex=0", "Dairy",
         WSSheet::Html, R"(<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 4.0 Transitional//EN">

<html>
<head>
<title>Gondolux Assortment Analysis</title>
</head>

<body>

<table border="1" cellspacing="2" cellpadding="2">
<tr>
  <th>Reference</th>
  <th>Brand</th>
  <th>Description</th>
  <th>Quantity<br>Rank</th>
  <th>Quantity</th>
  <th>Quantity<br>(% aggregate)</th>
  <th>Cumulated quantity</th>
  <th>Cumulated quantity<br>(% aggregate)</th>
</tr>
<tr>
  <td>B1</td>
  <td>Best</td>
  <td>&lt;b>Butter&lt;/b></td>
  <td>1</td>
  <td>1'000</td>
  <td>54.64%</td>
  <td>1'000</td>
  <td style=background-color:#c0ffc0>54.64%</td>
</tr>
<tr>
  <td>A1</td>
  <td>Acme</td>
  <td>Milk 1l</td>
  <td>2</td>
  <td>830</td>
  <td>45.36%</td>
  <td>1'830</td>
  <td style=background-color:#ffc0c0>100.00%</td>
</tr>
</table>

</body>
)"},
        {"assortmentAnalysisAggregateType=1,quantityColumnIndex=0", "", WSSheet::TabDelimited,
         "Brand\tRevenue Rank\tRevenue\tRevenue (% aggregate)\t"
         "Cumulated revenue\tCumulated revenue (% aggregate)\n"
         "Acme\t1\t2'000.25\t66.67%\t2'000.25\t66.67%\n"
         "Best\t2\t500.00\t16.67%\t2'500.25\t83.34%\n"
         "Corner\t3\t499.75\t16.66%\t3'000.00\t100.00%\n"},
        {"assortmentAnalysisAggregateType=1,quantityColumnIndex=0", "Bakery", WSSheet::TabDelimited,
         "Brand\tRevenue Rank\tRevenue\tRevenue (% aggregate)\t"
         "Cumulated revenue\tCumulated revenue (% aggregate)\n"
         "Acme\t1\t500.00\t50.01%\t500.00\t50.01%\n"
         "Corner\t2\t499.75\t49.99%\t999.75\t100.00%\n"},
        {"assortmentAnalysisSourceType=1,assortmentAnalysisRanking=2,referenceColumnIndex=0", "",
         WSSheet::TabDelimited,
         "Brand\tCategory\tDescription\tQuantity Rank\tQuantity\tQuantity (% aggregate)\t"
         "Revenue Rank\tRevenue\tRevenue (% aggregate)\n"
         "Acme\tDairy\tMilk 1l\t5\t30\t1.50%\t1\t1'500.00\t42.77%\n"
         "Best\tDairy\t<b>Butter</b>\t1\t1'000\t50.00%\t3\t500.00\t14.26%\n"
         "Acme\tBakery\tBread\t3\t100\t5.00%\t4\t500.00\t14.26%\n"
         "Best\t\tBag\t4\t70\t3.50%\t5\t7.00\t0.20%\n"
         "Corner\tBakery\tMilk again\t2\t800\t40.00%\t2\t1'000.00\t28.51%\n"},
        {"valueColumnIndex=8,quantityColumnIndex=0,descriptionColumnIndex=0", "Bakery", // which has no sales
         WSSheet::TabDelimited,
         "Reference\tBrand\tRevenue Rank\tRevenue\tRevenue (% aggregate)\t"
         "Cumulated revenue\tCumulated revenue (% aggregate)\n"
         "A2\tAcme\t1\t0.00\t0.00%\t0.00\t0.00%\n"},
        {"assortmentAnalysisAggregateType=2", "", WSSheet::TabDelimited, ""},
    };
    for (const auto& c : cases) {
        const PlanoValues chosen = choose(c.choices);
        const AssortmentStats stats = readSalesFile(Sales, chosen);
        const CategoryStats* category = &stats.all;
        for (const CategoryStats& other : stats.categories)
            if (other.name == c.category)
                category = &other;
        EXPECT_EQ(writeAnalysis(*category, chosen, c.form), c.table) << c.choices << c.category;
    }
}

TEST(AssortmentReport, SumsUpABrandInAllItsSpellings)
{
    const PlanoValues chosen = choose("assortmentAnalysisAggregateType=1,valueColumnIndex=0");
    const AssortmentStats stats = readSalesFile("Titles\n"
                                                "A\tM\u00FCller\tDairy\t\t3\n"
                                                "B\t\u017Dito\tBakery\t\t4\n"
                                                "C\tM\u00DCLLER\tDairy\t\t2\n",
                                                chosen);
    const Str heads = "Brand\tQuantity Rank\tQuantity\tQuantity (% aggregate)\n";
    EXPECT_EQ(writeAnalysis(stats.all, chosen, WSSheet::TabDelimited),
              heads + "M\u00FCller\t1\t5\t55.56%\n\u017Dito\t2\t4\t44.44%\n");
    EXPECT_EQ(writeAnalysis(stats.categories.front(), chosen, WSSheet::TabDelimited),
              heads + "M\u00FCller\t1\t5\t100.00%\n");
}

TEST(AssortmentReport, CountsBestSellers)
{
    EXPECT_EQ(writeSummary(readSalesFile(Sales, choose()), 0.6f), R"(Total
  3 brands
    2 volume best sellers
    1 value best sellers
  4 references
    2 volume best sellers
    1 value best sellers

Dairy
  2 brands
    1 volume best sellers
    1 value best sellers
  2 references
    2 volume best sellers
    1 value best sellers

Bakery
  2 brands
    1 volume best sellers
    2 value best sellers
  1 references
    1 volume best sellers
    1 value best sellers

)");
    EXPECT_EQ(writeSummary(readSalesFile("Titles only", choose()), 1),
              "Total\n  0 brands\n    0 volume best sellers\n    0 value best sellers\n"
              "  0 references\n    0 volume best sellers\n    0 value best sellers\n\n");
}

TEST(AssortmentReport, ReadsEachLineOfTheSalesFile)
{
    const Str longName(5000, 'x');
    const struct {
        Str line;
        const char *choices, *product;
    } cases[] = {
        {"A\t\t\t\t1'000\t2'000.5\t1'000.25", "", "A 1000 2000.5"},
        {"A\t\t\t\t1'000\t2'000.5\t1'000.25", "assortmentAnalysisSourceType=1", "A 1000 1.00025e+06"},
        {"A\t\t\t\t2\t2\t2", "assortmentAnalysisSourceType=2", "A 2 0"},
        {"A\t\t\t\t1.200\t12.000,00", "", "A 1200 12000"},
        {"A\t\t\t\t1E+03\t1,23E+05", "", "A 1000 123000"},
        {"A\t\t\t\t1\t5\na\t\t\t\t2\t6", "", "A 3 11"},
        {"\t\t\t\t   \t5", "", " 0 5"},
        {"\t\t\t\t\t5", "", "nothing"},
        {"\t\t\t" + longName + "\t1", "", "long 1 0"},
        {"A\t2\t0.2\t4", "widthColInd=2,heightColInd=3,depthColInd=4", "A 0 0 (4,2,1)"},
        {"A\t2\t\t4", "widthColInd=2,heightColInd=3,depthColInd=4", "A 0 0"},
    };
    for (const auto& c : cases) {
        const AssortmentStats stats = readSalesFile("Titles\n" + c.line, choose(c.choices));
        Str text = "nothing";
        for (const ItemStats* const item : stats.all.products) {
            text = Str(item->reference == longName ? "long" : item->reference) + ' ' +
                   doubleToText(item->quantity.total) + ' ' + doubleToText(item->value.total);
            if (item->size)
                text += " (" + vector3ToText(*item->size) + ')';
        }
        EXPECT_EQ(text, c.product) << c.choices;
    }
    EXPECT_EQ(readSalesFile("Titles\n\t\t\t\t1\n\t\t\t\t1\n", choose()).all.products.size(), 2u)
        << "which may be two, without any text";
    const AssortmentStats large = readSalesFile("Titles\nA\t\t\t\t20000001\t99999999.99", choose());
    EXPECT_THAT(writeAnalysis(large.all, choose(), WSSheet::TabDelimited),
                testing::HasSubstr("\t20'000'001\t100.00%\t1\t99'999'999.99\t"));
}

TEST(AssortmentReport, MakesBoxesOfTheBestSellers)
{
    const struct {
        const char *choices, *boxes;
    } cases[] = {
        {"", "A1 255,128,0 30,10,25 model\nB1 44,255,0 30,10,25 model\n"},
        {"assortAnalysisBestSellers=0", "A1 255,128,0 30,10,25 model\n"},
        {"assortAnalysisBestSellers=0.91,assortmentAnalysisRanking=1,referenceColumnIndex=0",
         "<b>Butter</b> 44,255,0 30,10,25\n"
         "Milk again 255,255,255 100,100,100\n"
         "Bread 255,128,0 100,100,100\n"},
        {"assortmentAnalysisRanking=2,brandColumnIndex=0,categoryColumnIndex=0", // none is the best
         "A1 255,255,255 100,100,100 model\n"
         "B1 255,255,255 100,100,100 model\n"
         "A2 255,255,255 100,100,100 model\n"
         "Bag 255,255,255 100,100,100 model\n"},
    };
    constexpr std::string_view
        Colors = "Brand\tColour\nacme\t255, 128,0\nACME\t1,2,3\nBest\nBEST\t300,-1",
        Sizes = "Category\tWidth\tHeight\tDepth\nDAIRY\t1\t2,5\t3\nBakery\t4\t5\nBakery\t0\t5\t5\n";
    for (const auto& c : cases) {
        const PlanoValues chosen = choose(c.choices);
        Str text;
        for (const ProductBox& box : makeProductBoxes(readSalesFile(Sales, chosen), chosen, Colors, Sizes))
            text += box.texts.reference + ' ' + color24ToText(box.color) + ' ' + vector3ToText(box.size) +
                    (box.fromDatabase ? " model\n" : "\n");
        EXPECT_EQ(text, c.boxes);
    }
}

} // namespace
} // namespace qorin
