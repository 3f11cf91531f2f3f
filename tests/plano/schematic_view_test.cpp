#include "core/angles.h"
#include "files/model_files.h"
#include "files/qor_uni_memento.h"
#include "plano/schematic_view.h"
#include "platform/desktop.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/preparation.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_picture.h"
#include "tests/dice.h"
#include "tests/plano/shop.h"

#include <bit>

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

    void update() { view.update(planogram, style); }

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
    const std::size_t objects = universe.objects.count(), pictures = universe.pictures.count(),
                      materials = universe.materials.count();

    style.isOn = true;
    for (const float fontSize : {20.0f, 20.0f, 35.0f}) {
        style.fontSize = fontSize;
        update();
        EXPECT_EQ(faceOf(model), "box ");
        EXPECT_EQ(universe.pictures.count(), pictures + 1);
        EXPECT_EQ(universe.pictures.getLast()->getText()->fontSize, fontSize);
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
    const auto file = loadModelFromBase64(saveModelToBase64(universe), {});
    EXPECT_EQ(file->objects.count(), objects);
    EXPECT_EQ(file->pictures.count(), pictures);
    EXPECT_EQ(file->materials.count(), materials);
    const auto text = loadModelFromBase64(savePlanogramToBase64(planogram), {});
    for (const QorObject& object : text->objects)
        EXPECT_FALSE(object.hasFlag(QorObject::Hidden) && object.getUserDataValue("view") == "schematic");
    removeSchematicViews(*productInside(*model.getObject()));
    EXPECT_EQ(universe.objects.count(), objects);
    EXPECT_EQ(universe.pictures.count(), pictures);
}

// As a host does with statements.
TEST_F(SchematicViewTest, RenewsTheBoxOfAProductThatIsChanged)
{
    QorObject& product = *productInside(*putModel(shelf(addBay(), 1), 200, "name=Tea").getObject());
    style.isOn = true;
    update();
    const auto text = [&] { return *findText(*product.getSOs().getLast()->getObject())->getText(); };
    const PictureText before = text();
    product.setUserDataValue("color", "255");
    update();
    EXPECT_EQ(text().paper, Color24::rgb(255, 0, 0));
    product.move({.factor = 2});
    update();
    EXPECT_FLOAT_EQ(text().width, 2 * before.width);
    EXPECT_FLOAT_EQ(text().height, 2 * before.height);
    universe.objects.add("copy", &product).setUserDataValue("name", "Coffee");
    update();
    EXPECT_EQ(text().words, "Tea");
    // Its model alone, also while that is seen.
    product.getSOs().getFirst()->setSize(1);
    update();
    EXPECT_FLOAT_EQ(text().height, before.height);
    style.isOn = false;
    product.getSOs().getFirst()->setScales({1, 0.5f, 1});
    update();
    EXPECT_FLOAT_EQ(product.getBox().size().y, before.width / 2);
}

// The snapshots from before get boxes and labels as they were made for what the products are now.
TEST_F(SchematicViewTest, FitsWhatAnUndoBringsBack)
{
    const SO& item = putModel(shelf(addBay(), 1), 200, "name=Tea");
    QorObject& column = *item.getObject();
    QorObject& product = *productInside(column);
    update();
    const Box3 small = product.getBox();
    for (const int products : {SchematicStyle::Boxes, SchematicStyle::Labelled}) {
        QorUniMemento step(universe);
        product.getSOs().getFirst()->setScales({1, 1, 1.5f});
        update();
        const QorUniMemento before(universe);
        style.isOn = true;
        style.products = products;
        update();
        const QorUniMemento after(universe);
        SideChange change(before.getPieces(), after.getPieces());
        ASSERT_TRUE(step.add(change, before, after));
        ASSERT_TRUE(step.restoreIn(universe));
        update();
        EXPECT_TRUE(vectorsNear(product.getBox().size(), small.size(), 0.01f));
    }
    const SO &first = *column.getSOs().getFirst(), &label = *column.getSOs().getLast();
    ASSERT_TRUE(isLabel(*label.getObject()));
    EXPECT_NEAR(label.getBox().max.z, first.getBox().max.z - 5, 0.1f);
}

TEST_F(SchematicViewTest, StoresNamesAndNotTheirPixels)
{
    put(shelf(addBay(), 1), 500, 100);
    update();
    finishUniverseLoad(universe);
    const Str file = saveModelToBase64(universe);
    EXPECT_LT(file.size(), 10'000U);
    const auto opened = loadModelFromBase64(file, {});
    ASSERT_TRUE(opened);
    QorObject& shown = *opened->firstTopObject();
    const auto name = [&] {
        return findText(
            *productInside(*productColumnsOf(shown).front()->getObject())->getSOs().getLast()->getObject());
    };
    ASSERT_TRUE(name());
    EXPECT_EQ(name()->getText(), universe.pictures.getFirst()->getText());
    name()->setText({}); // as in an older model
    view.update(shown, style);
    EXPECT_TRUE(name());
}

// Columns are as deep as their shelf, and labels come and go with the style.
TEST_F(SchematicViewTest, FillsAndLabelsColumns)
{
    SO &bay = addBay(), &board = shelf(bay, 1);
    SO &item = put(board, 200, makeColumn(100, 100, 30, ",label=Offer")),
       &few = put(board, 400, makeColumn(100, 100, 30, ",label=Offer"));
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

// Boxes have it on their front, where a label would hide it.
TEST_F(SchematicViewTest, NamesProductsOnce)
{
    const SO& board = shelf(addBay(), 1);
    const SO &model = putModel(board, 200, "name=Tea"), &box = put(board, 500, 100);
    const auto hasLabel = [](const SO& item) {
        return isLabel(*item.getObject()->getSOs().getLast()->getObject());
    };
    style.isOn = true;
    style.products = SchematicStyle::Labelled;
    update();
    EXPECT_TRUE(hasLabel(model));
    EXPECT_FALSE(hasLabel(box));

    // As in a file of the past.
    productInside(*model.getObject())->setUserDataValue("parashape", "1");
    update();
    EXPECT_EQ(faceOf(model), "box ");
    EXPECT_FALSE(hasLabel(model));
}

// A product out of a file stands in a model of its own, which no undo takes back.
TEST_F(SchematicViewTest, PutsNoLabelsIntoOtherModels)
{
    const auto model = std::make_shared<QorUniverse>();
    QorObject& product = model->objects.add("Tea");
    product.createSO(&buildBoxObject(*model, {50, 80, 120}, "mesh"));
    product.setUserData("type=product,name=Tea");
    universe.multiverse.add(model, "tea.qmo", 1);
    const SO& item = put(shelf(addBay(), 1), 200, makeProductColumn(product, universe, {}));
    const std::size_t objects = model->objects.count();
    style.isOn = true;
    style.products = SchematicStyle::Labelled;
    update();
    EXPECT_TRUE(isLabel(*item.getObject()->getSOs().getLast()->getObject()));
    EXPECT_EQ(model->objects.count(), objects);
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

    // A product that is higher than its bay is seen, too.
    SO& tall = put(shelf(second, 3), middle(second), makeColumn(100, 400));
    update();
    EXPECT_NEAR(labels[1]->getBox().min.z, tall.getBox().max.z, 0.01f);
    EXPECT_NEAR(labels[0]->getBox().min.z, whole.max.z, 0.01f);
    rollBy(*tall.getObject(), Pi / 2);
    update();
    EXPECT_NEAR(labels[1]->getBox().min.z, whole.max.z, 0.01f);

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
    other.update(planogram, style);
    EXPECT_EQ(bayLabels().size(), 2U);
    QorUniMemento memento(universe);
    style.isOn = false;
    other.update(planogram, style);
    EXPECT_TRUE(bayLabels().empty());

    // Whoever takes that back gets no instances that show nothing.
    const auto restored = memento.restore(universe);
    for (const SO& instance : restored->objects.findName("scene")->getSOs())
        EXPECT_TRUE(instance.getObject());
}

// A shop that a planner changes at random. It is dressed after each change, by a view that remembers what it
// has dressed before, or by one that begins anew.
class ChangingShop {
public:
    explicit ChangingShop(bool remembers) : remembers_(remembers)
    {
        for (int i = 0; i < 3; ++i)
            makeBay(planogram(), BayDesign());
        lineUpBays(planogram());
    }

    void change(std::uint32_t deed, Dice& dice)
    {
        const WorkSOs items = columns(), boards = shelves();
        SO* const item =
            items.empty() ? nullptr : items[dice.below(static_cast<std::uint32_t>(items.size()))];
        SO& board = *boards[dice.below(static_cast<std::uint32_t>(boards.size()))];
        const float size = dice.between(20, 120);
        if (!item || deed < 5) {
            QorObject& added = makeProductObject(
                *universe_, {.texts = {.reference = {}, .brand = {}, .brandLine = {}, .name = "Tea"},
                             .size = {size, 50, 2 * size}});
            if (dice.below(2)) // it has a model, and so a label
                added.setUserDataValue("parashape", "0");
            return add(board, makeProductColumn(added, *universe_, {}), dice);
        }
        QorObject& column = *item->getObject();
        QorObject& product = *productInside(column);
        switch (deed) {
        case 5:
            rollBy(column, Pi / 2);
            break;
        case 6:
            column.setUserDataValue("prodCount", intToText(static_cast<int>(size / 30)));
            break;
        case 7:
            product.setUserDataValue("name", floatToText(size));
            break;
        case 8:
            product.getSOs().getFirst()->setScales({size, 50, size});
            break;
        case 9:
            return destroySOTree(*item);
        case 10:
            return destroySOTree(dice.below(8) == 0 ? *board.getHookParent() : board);
        case 11:
            hookTo(*item, board);
            break;
        case 12: // one column in two places
            return add(board, column, dice);
        case 13: {
            ShelfChange change;
            change.depth = 3 * size;
            change.frontMargin = size / 5;
            rebuildShelf(board, change);
            break;
        }
        case 14:
            board.getHookParent()->getObject()->setUserDataValue("name", floatToText(size));
            break;
        case 15:
            board.getHookParent()->setPosition({0, 50 * size, board.getHookParent()->getPosition().z});
            lineUpBays(planogram());
            break;
        case 16:
            setProductColumnMount({item}, getMount(column) == Mount::OnPegs ? Mount::OnShelf : Mount::OnPegs);
            break;
        case 17:
            style_.products = 1 - style_.products;
            break;
        case 18:
            style_.bays = 1 - style_.bays;
            break;
        default:
            style_.isOn = !style_.isOn;
        }
    }

    void keep() { before_.emplace(*universe_); }
    void takeBack()
    {
        if (before_ && !(remembers_ && before_->restoreIn(*universe_)))
            universe_ = before_->restore(*universe_);
        before_.reset();
    }

    void dress()
    {
        if (!remembers_)
            view_ = {};
        view_.update(planogram(), style_);
    }

    // All that can be seen, to the last bit. New labels have other names, and stand behind all others.
    std::vector<Str> look()
    {
        std::vector<Str> seen;
        for (const SO& instance : planogram().getSOs())
            seen.push_back(describe(instance));
        std::sort(seen.begin(), seen.end());
        return seen;
    }

private:
    QorObject& planogram() { return *universe_->objects.findName("scene"); }

    WorkSOs columns()
    {
        WorkSOs found;
        for (SO& instance : planogram().getSOs())
            if (instance.getObject() && isColumn(*instance.getObject()))
                found.push_back(&instance);
        return found;
    }
    WorkSOs shelves()
    {
        WorkSOs found;
        for (const SO* const bay : baysOf(planogram()))
            for (SO* const shelf : shelvesOf(*bay))
                found.push_back(shelf);
        if (found.empty()) {
            makeBay(planogram(), BayDesign());
            return shelves();
        }
        return found;
    }

    void add(const SO& board, QorObject& column, Dice& dice)
    {
        SO& item = *planogram().createSO(&column);
        const Box3 box = board.getBox();
        item.setPosition({box.max.x, dice.between(box.min.y, box.max.y), box.max.z});
        hookToNearest(item);
    }

    static void append(Str& text, const Vect3& values)
    {
        for (const float value : {values.x, values.y, values.z})
            text += ' ' + intToText(std::bit_cast<std::int32_t>(value + 0.0f));
    }
    static Str describe(const SO& instance)
    {
        Str text;
        const Mat4& place = instance.getMatrix();
        for (const Vect3& row : {place.linear.x, place.linear.y, place.linear.z, place.origin})
            append(text, row);
        const QorObject* const object = instance.getObject();
        if (!object)
            return text;
        text += object->getUserData() + (object->hasFlag(QorObject::Hidden) ? " hidden" : " ");
        for (const HotSpot& spot : object->getHotSpots())
            append(text, spot.getPosition());
        for (const SO& part : object->getSOs())
            text += '(' + describe(part) + ')';
        return text;
    }

    const bool remembers_;
    std::unique_ptr<QorUniverse> universe_ = [] {
        auto universe = std::make_unique<QorUniverse>();
        universe->objects.add("scene");
        for (int i = 0; i < 1000; ++i) // so that letters get few pixels, which are quickly drawn
            universe->pictures.add("");
        return universe;
    }();
    SchematicView view_;
    SchematicStyle style_{.fontName = "Arial", .fontSize = 20};
    std::optional<QorUniMemento> before_;
};

TEST_F(SchematicViewTest, LooksOnlyAtChangesAndMissesNone)
{
    ChangingShop remembered(true), anew(false);
    Dice dice;
    for (int step = 0; step < 600; ++step) {
        const std::uint32_t deed = dice.below(30), seed = dice.below(1'000'000);
        for (ChangingShop* const shop : {&remembered, &anew}) {
            Dice same(seed);
            if (deed < 20)
                shop->change(deed, same);
            else if (deed < 23)
                shop->keep();
            else if (deed == 23)
                shop->takeBack();
            if (deed % 5 != 0) // several changes at once
                shop->dress();
        }
        if (deed % 5 == 0)
            continue;
        ASSERT_EQ(remembered.look(), anew.look()) << "after deed " << deed << " in step " << step;
    }
}

} // namespace
} // namespace qorin
