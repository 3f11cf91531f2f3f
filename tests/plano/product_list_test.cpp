#include "plano/product_list.h"

#include <gmock/gmock.h>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

Str insertionFor(const char* header, const char* line)
{
    const ProductList list = readProductList(Str(header) + '\n' + line);
    return list.products.size() == 1 ? list.products.front().statement : "none";
}

TEST(ProductList, BecomesStatementsForTheHostsDatabase)
{
    const struct {
        const char *header, *line, *statement;
    } cases[] = {
        {"reference\tBrand\tProductLine\tname\tWIDTHMM\tdepth\theight",
         "12#34\tAcme\tSoups\tO'Brien\t125\t12,5\t +7 ",
         "INSERT INTO PRODUCT "
         "(reference,brand,productline,name,width,depth,height,primitive,texture_front,stackable,category) "
         "VALUES('1234','Acme','Soups','O''Brien',125*0.1,12.5, +7,'box','','0','0')"},
        {"BEHAVIOR\tSTACKABLE\tIMAGE\tPRIMITIVE\tHEIGHT\tDEPTH\tWIDTH\tNAME\tLEVEL3\tLEVEL2\tREFERENCE",
         "2\t1\ta.jpg\tcan\t3\t2\t1\tTin\tSoups\tAcme\t7",
         "INSERT INTO PRODUCT "
         "(reference,brand,productline,name,width,depth,height,primitive,texture_front,stackable,category) "
         "VALUES('7','Acme','Soups','Tin',1,2,3,'can','a.jpg','1','2')"},
        {"REFERENCE\tBRAND\tCATEGORY\tNAME\tWIDTH\tDEPTH\tHEIGHT\tPRIMITIVE\tWEIGHT",
         "7\tAcme\tDrinks\tCola\t6\t6\t1,2E+01\tdrink can tall\t0,33",
         "INSERT INTO PRODUCT "
         "(reference,brand,brand_category,productline,name,width,depth,height,primitive,readymade_primitive,"
         "texture_front,side_color_top,weight) "
         "VALUES('7','Acme','Drinks','','Cola',6,6,1.2E+01,'drink can "
         "tall','1','zProducts\\',16777215,0.33)"},
        {"REFERENCE\tBRAND\tCATEGORY\tSUBCATEGORY\tNAME\tWIDTH\tDEPTH\tHEIGHT\tIMAGE",
         "7\tAcme\tDrinks\tCola\tTin\t6\t6\t12\tpack",
         "INSERT INTO PRODUCT (reference,brand,productline,name,width,depth,height,primitive,texture_front) "
         "VALUES('7','Acme Drinks','Cola','Tin',6,6,12,'box','pack.png')"},
        {"REFERENCE\tBRAND\tCATEGORY\tSUBCATEGORY\tNAME\tWIDTH\tDEPTH\tHEIGHT\tIMAGE",
         "7\tAcme\tDrinks\tCola\tTin\t6\t6\t12",
         "INSERT INTO PRODUCT (reference,brand,productline,name,width,depth,height,primitive,texture_front) "
         "VALUES('7','Acme Drinks','Cola','Tin',6,6,12,'box','7.png')"},
    };
    for (const auto& [header, line, statement] : cases)
        EXPECT_EQ(insertionFor(header, line), statement) << line;
}

TEST(ProductList, TellsTheLinesThatItCannotRead)
{
    const Str longName(5000, 'x');
    const ProductList list =
        readProductList("\xEF\xBB\xBFREFERENCE\tBRAND\tLEVEL3\tNAME\tWIDTH\tDEPTH\tHEIGHT\r\n"
                        "1\ta\tb\tc\t1\t2\t3\r\n"
                        "\r\n"
                        "2\ta\tb\t\t1\t2\t3\r\n"      // no name
                        "3\ta\tb\tc\t1.2.3\t2\t3\r\n" // no number, as the next ones
                        "4\ta\tb\tc\t1\t1e\t3\r\n"
                        "5\ta\tb\tc\t1\t2\t1);DROP TABLE PRODUCT\r\n"
                        "6\ta\tb\t" +
                        longName + "\t1\t2\t3");
    ASSERT_EQ(list.products.size(), 2u);
    EXPECT_EQ(list.products[0].reference, "1");
    EXPECT_EQ(list.products[1].reference, "6");
    EXPECT_NE(list.products[1].statement.find(longName), Str::npos);
    EXPECT_THAT(list.unreadLines, ElementsAre(4, 5, 6, 7));

    EXPECT_THAT(readProductList("REFERENCE\tBRAND\n1\ta").products, IsEmpty());
    EXPECT_THAT(readProductList("").unreadLines, IsEmpty());
}

} // namespace
} // namespace qorin
