#include "core/angles.h"
#include "plano/shelf_geometry.h"
#include "scene/mesh/mesh_shapes.h"
#include "tests/plano/shop.h"

namespace qorin {
namespace {

// "child 1035 (x y z) free": how an element hangs, and what hangs on it.
template <class Hook>
Str describe(const Hook& hook)
{
    const Vect3& place = hook.getPosition();
    Str text = intToText(hook.getClass()) + ' ' + floatToText(place.x) + ' ' + floatToText(place.y) + ' ' +
               floatToText(place.z);
    if (hook.getOrientation() != Vect3())
        text += " tilted " + floatToText(toDegrees(hook.getOrientation().y));
    if (hook.getParameter() != 0)
        text += " parameter " + floatToText(hook.getParameter());
    return text;
}

Str describeHooks(const QorObject& element)
{
    Str text;
    for (const ChildHookReference& hook : element.getChildHooks())
        text += "by " + describe(hook) + (hook.getYMoves() ? " free; " : "; ");
    for (const ParentHookReference& hook : element.getParentHooks())
        text += "carries " + describe(hook) + (hook.isExclusive() ? " one; " : "; ");
    return text;
}

class ElementsTest : public ShopTest {
protected:
    // A box of 40 x 100 x 200 from the origin on.
    QorObject& makeItem(const Str& properties)
    {
        QorObject& item = universe.objects.add("item");
        item.createSO(&buildBoxObject(universe, {40, 100, 200}, "box"))->setPosition({20, 50, 100});
        item.setUserData(properties);
        return item;
    }
};

TEST_F(ElementsTest, ToolsHangAsTheirKindDoes)
{
    const ToolCatalogue catalogue("rail\t1\tchild\t1035\t0\t0.5\t1-5\t0\t1\r\n"
                                  "nothing\n"
                                  "rail\t1\tparent\t1039\t1+2\t0.5\t0\t-90\t0\n"
                                  "AB-1\t0\tparent\t1038\t1\t0.5\t0.5\t0\t0\n");
    const struct {
        Str properties, element, hooks;
    } cases[] = {
        {"propType=DIVIDER", "type=ToolStub",
         "by 1035 -5.1 50 0 free; by 1035 -5.1 50 47.5 free; by 1035 -5.1 50 95 free; "
         "by 1035 -5.1 50 142.5 free; by 1035 -5.1 50 190 free; "},
        {"propType=SHELF STRIP", "type=ToolStub", "by 1020 0 50 150; carries 1050 40 50 100; "},
        {"propType=PRESENTER", "type=ToolStub,flags=1",
         "by 1037 20 50 -0.1 free; carries 1038 33.6 50 1 one; "},
        {"propType=METALSHELF", "type=ToolStub,flags=1",
         "by 1037 20 50 -0.1; carries 1037 2 50 78; carries 1201 5 50 240 parameter -150 one; "
         "carries 1050 17 50 40.5 tilted 30; "},
        {"propType=ONDISPLAY,reference=other", "type=ToolStub",
         "by 1037 20 50 0 free; by 1038 40 50 0; by 1039 20 50 0; "},
        {"propType=ONDISPLAY,reference=ab-1", "type=ToolStub",
         "by 1037 20 50 0 free; by 1038 40 50 0; by 1039 20 50 0; carries 1038 40 50 100 one; "},
        {"propType=rail", "type=ToolStub,flags=1",
         "by 1035 0 50 195 free; carries 1039 42 50 0 tilted 270 one; "},
        {"propType=divider", "type=tool,propType=divider", ""}, // letter case counts
        {"propType=CUSTOM BAY", "type=tool,propType=CUSTOM BAY", ""},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.properties);
        const QorObject& element =
            makeProductColumn(makeItem("type=tool," + test.properties), universe, catalogue);
        EXPECT_EQ(element.getUserData(), test.element);
        EXPECT_EQ(describeHooks(element), test.hooks);
    }
}

TEST_F(ElementsTest, ProductsStandOrHangInColumns)
{
    const auto makeColumnOf = [&](std::string_view more) -> QorObject& {
        return makeColumn(60, 100, 100, more);
    };
    EXPECT_EQ(describeHooks(makeColumnOf("")), "by 1000 0 0 0 free; ");
    EXPECT_EQ(describeHooks(makeColumnOf(",stackable=1,target=2")),
              "by 1200 -101 0 85 free; by 1005 0 0 -0.1; carries 1005 0 0 100.1 one; ");

    QorObject& column = makeColumnOf(",stackable=1");
    QorObject& product = *productInside(column);
    column.releaseAllSOs();
    layOutProducts(column, product, 3);
    EXPECT_EQ(column.getBox().min, (Vect3{-301, -30, 0}));
    EXPECT_EQ(itemNameInside(column), "Tea");

    // On pegs nothing stands on it, and that stays so.
    setProductColumnMount(column, Mount::OnPegs);
    EXPECT_EQ(describeHooks(column), "by 1200 -302 0 85 free; ");
    EXPECT_TRUE(column.getHotSpots().isEmpty());
    setProductColumnMount(column, Mount::OnShelf);
    EXPECT_EQ(describeHooks(column), "by 1000 0 0 0 free; ");
    EXPECT_EQ(column.getHotSpots().count(), 2U);

    Str turns;
    for (int i = 0; i < 4 && rollBy(column, Pi / 2); ++i)
        turns += column.getUserDataValue("roll") + ' ';
    EXPECT_EQ(turns, "1.5708 3.1416 4.7124 1.09673e-05 ");
}

TEST_F(ElementsTest, TextsOfProductsMayHoldCommas)
{
    const Str text = makeProductProperties(
        "product", {.reference = "R1", .brand = {}, .brandLine = {}, .name = "Wine, red"},
        Color24::rgb(255, 0, 0));
    EXPECT_EQ(text, "type=product,reference=R1,brand=,brandline=,name=Wine` red,color=255,parashape=1");
    QorObject& product = makeItem(text);
    EXPECT_EQ(product.getUserDataValue("name"), "Wine, red");
    EXPECT_EQ(getProductColor(product), Color24::rgb(255, 0, 0));
}

// Also where the bay is turned, and however often.
TEST_F(ElementsTest, StripsBecomeAsWideAsTheirShelf)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    SO& strip = put(board, 500, makeProductColumn(makeItem("type=tool,propType=SHELF STRIP"), universe, {}));
    SO& sticker =
        *planogram.createSO(&makeProductColumn(makeItem("type=tool,propType=STICKER"), universe, {}));
    ASSERT_TRUE(hookTo(sticker, strip));
    bay.getObject()->setUserDataValue("free", "1");
    for (const float turn : {0.0f, Pi / 2}) {
        bay.setOrientation({turn, 0, 0});
        EXPECT_TRUE(fitToBayWidth(strip));
        EXPECT_TRUE(vectorsNear(strip.getScales(), {1, 10, 1}, 1e-4f));
    }
    applyWidthFlag(sticker); // which has none
    EXPECT_EQ(sticker.getScales(), (Vect3{1, 1, 1}));
}

TEST_F(ElementsTest, ProductsGoToThePegsAndNobodyFloats)
{
    const SO &bay = addBay(), &board = shelf(bay, 1);
    SO &low = put(board, 300, makeColumn(100, 50, 100, ",stackable=1")),
       &high = *planogram.createSO(&makeColumn(100, 50, 100, ",stackable=1"));
    high.setPosition(low.getAbsolutePosition() + Vect3{0, 0, 50});
    ASSERT_TRUE(hookToNearest(high));
    ASSERT_EQ(high.getHookParent(), &low);
    EXPECT_TRUE(setProductColumnMount({&low}, Mount::OnPegs));
    EXPECT_EQ(low.getHookParent(), &bay);
    EXPECT_TRUE(isShelf(*high.getHookParent()->getObject()));
    expectSound();

    // As wide as the shelf, and wider than the back.
    SO& wide = put(shelf(bay, 2), 500, makeColumn(1000, 50, 100, ",stackable=1"));
    SO& turned = stack(wide, makeColumn(100, 50, 100, ",stackable=1"));
    turned.setOrientation({0.3f, 0, 0});
    const Str hooks = describeHooks(*wide.getObject());
    const Box3 box = wide.getBox();
    EXPECT_FALSE(setProductColumnMount({&wide}, Mount::OnPegs));
    EXPECT_EQ(describeHooks(*wide.getObject()), hooks);
    EXPECT_TRUE(vectorsNear(wide.getBox().max, box.max, 0.02f));
    EXPECT_EQ(turned.getHookParent(), &wide);
    EXPECT_EQ(turned.getOrientation(), (Vect3{0.3f, 0, 0}));
    expectSound();
}

} // namespace
} // namespace qorin
