#include "core/angles.h"
#include "files/model_files.h"
#include "plano/schematic_view.h"
#include "platform/desktop.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "tests/plano/shop.h"

namespace qorin {
namespace {

class SchematicViewTest : public ShopTest {
protected:
    void SetUp() override { ASSERT_TRUE(joinDesktop()); }

    // One that comes with a model: a box of 50 x 80 x 120 that stands on its origin.
    SO& putModel(const SO& onShelf, float place, const Str& properties)
    {
        QorObject& product = universe.objects.add("model");
        product.createSO(&buildBoxObject(universe, {50, 80, 120}, "mesh"))->setPosition({0, 0, 60});
        product.setUserData("type=product," + properties);
        return put(onShelf, place, makeProductColumn(product, universe, {}));
    }

    void update(bool anew = false) { view.update(planogram, style, anew); }

    // What the front of a product shows: its model, or the box that is drawn for it.
    static Str faceOf(const SO& item)
    {
        Str face;
        for (const SO& part : productInside(*item.getObject())->getSOs())
            if (!part.getObject()->hasFlag(QorObject::Hidden))
                face += part.getObject()->getUserDataValue("view") == "schematic" ? "box " : "model ";
        return face;
    }

    std::vector<SO*> bayLabels() const
    {
        std::vector<SO*> labels;
        for (SO& instance : planogram.getSOs())
            if (isLabel(*instance.getObject()))
                labels.push_back(&instance);
        return labels;
    }

    SchematicView view;
    SchematicStyle style{.isOn = false, .fontName = "Arial", .fontSize = 20};
};

TEST_F(SchematicViewTest, ShowsProductsAsBoxesAndBack)
{
    const SO& board = shelf(addBay(), 1);
    const SO &model = putModel(board, 200, "name=Tea,color=255"), &generic = put(board, 500, 100);
    update();
    EXPECT_EQ(faceOf(model), "model ");
    EXPECT_EQ(faceOf(generic), "box ");
    const Box3 place = model.getBox();
    const std::size_t objects = universe.objects.count(), pictures = universe.pictures.count();

    style.isOn = true;
    for (const float fontSize : {20.0f, 20.0f, 35.0f}) {
        style.fontSize = fontSize;
        update();
        EXPECT_EQ(faceOf(model), "box ");
        EXPECT_EQ(universe.pictures.count(), pictures + 1);
        EXPECT_TRUE(vectorsNear(model.getBox().min, place.min, 0.01f));
        EXPECT_TRUE(vectorsNear(model.getBox().max, place.max, 0.01f));
        expectSound();
    }
    const QorObject& box = *productInside(*model.getObject())->getSOs().getLast()->getObject();
    for (const SO& part : box.getSOs())
        EXPECT_EQ(part.getMaterial()->getColor(QorMaterial::Diffuse)->getRGB(), (Vect3{1, 0, 0}));

    style.isOn = false;
    update();
    EXPECT_EQ(faceOf(model), "model ");
    removeSchematicViews(*productInside(*model.getObject()));
    EXPECT_EQ(universe.objects.count(), objects);
    EXPECT_EQ(universe.pictures.count(), pictures);
}

TEST_F(SchematicViewTest, ReadsTheNamesAgainInAModelWithoutPictures)
{
    put(shelf(addBay(), 1), 500, 100);
    update();
    const auto opened = loadModelFromBase64(savePlanogramToBase64(planogram), {});
    ASSERT_TRUE(opened);
    QorObject& shown = *opened->firstTopObject();
    const auto box = [&]() -> const QorObject& {
        return *productInside(*productColumnsOf(shown).front()->getObject())->getSOs().getLast()->getObject();
    };
    EXPECT_FALSE(hasText(box()));
    view.update(shown, style, true);
    EXPECT_TRUE(hasText(box()));
}

// Columns are as deep as their shelf, and labels come and go with the style.
TEST_F(SchematicViewTest, FillsAndLabelsColumns)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    SO &item = put(board, 200, makeColumn(100, 100, 30)), &few = put(board, 400, makeColumn(100, 100, 30));
    few.getObject()->setUserDataValue("prodCount", "2");
    const auto count = [](const SO& column) { return column.getObject()->getSOs().count(); };
    update();
    EXPECT_EQ(count(item), 11U); // of 30.5 in 340
    EXPECT_EQ(count(few), 2U);
    const std::uint32_t before = universe.getChangeId();
    update();
    EXPECT_EQ(universe.getChangeId(), before);

    style.isOn = true;
    style.products = SchematicStyle::Labelled;
    update();
    EXPECT_EQ(count(item), 12U);
    EXPECT_EQ(count(few), 3U);
    rollBy(*item.getObject(), Pi / 2);
    style.fontName = "Serif";
    update();
    EXPECT_EQ(count(item), 12U);
    style.isOn = false;
    update();
    EXPECT_EQ(count(item), 11U);

    // The same column in a place that is less deep.
    SO& base = shelf(bay, 0);
    ShelfChange change;
    change.depth = 160;
    ASSERT_TRUE(rebuildShelf(base, change));
    put(base, 700, *item.getObject());
    update();
    EXPECT_EQ(count(item), 3U);
    expectSound();
}

TEST_F(SchematicViewTest, NamesBays)
{
    BayDesign named;
    named.bayName = "Tea";
    addBay();
    SO& second = addBay(named);
    style.isOn = true;
    style.bays = SchematicStyle::Named;
    update();
    const std::vector<SO*> labels = bayLabels();
    ASSERT_EQ(labels.size(), 2U);
    const Box3 whole = computeBayBox(second);
    EXPECT_NEAR(labels[1]->getBox().min.z, whole.max.z, 0.01f) << "products would hide it";
    EXPECT_NEAR(labels[1]->getBox().max.x, whole.max.x, 0.02f);

    // They go with their bays, and are no others as long as they say the same.
    second.setPosition({0, -800, second.getPosition().z});
    lineUpBays(planogram);
    const std::size_t before = universe.objects.count();
    update();
    EXPECT_EQ(bayLabels().size(), 2U);
    EXPECT_EQ(universe.objects.count(), before);
    EXPECT_NEAR(labels[1]->getPosition().y, 500, 0.1f);

    // Another player's view, as after a file has been opened, takes over.
    SchematicView other;
    other.update(planogram, style, false);
    EXPECT_EQ(bayLabels().size(), 2U);
    style.isOn = false;
    other.update(planogram, style, false);
    EXPECT_TRUE(bayLabels().empty());
}

} // namespace
} // namespace qorin
