#include "files/qor_uni_history.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"
#include "tests/dice.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// Which cannot be packed well.
Str noise(std::size_t length)
{
    Dice dice;
    Str text(length, 'a');
    for (char& letter : text)
        letter = static_cast<char>('a' + dice.below(26));
    return text;
}

class HistoryTest : public testing::Test {
protected:
    HistoryTest() { universe.scripts.add("Long"); }

    void push(std::string_view tooltip)
    {
        universe.scripts.getFirst()->setCode(noise(5000) + Str(tooltip));
        universe.setTooltip(tooltip);
        history.push(std::make_shared<QorUniMemento>(universe));
    }

    // With another script like that, a snapshot is a little larger.
    static constexpr std::size_t size = 5000;
    QorUniverse universe;
    QorUniHistory history{5 * size / 2};
};

TEST_F(HistoryTest, ForgetsTheOldestSnapshotsFirst)
{
    for (const char* const tooltip : {"A", "B", "C", "D"})
        push(tooltip);
    for (const char* const kept : {"D", "C", "B"})
        EXPECT_EQ(history.pop()->restore(universe)->getTooltip(), kept);
    EXPECT_FALSE(history.pop());

    push("E");
    push(noise(4 * size));
    EXPECT_EQ(history.count(), 2u) << "the scene has it as well";
    push("F");
    EXPECT_EQ(history.count(), 1u);
}

// A mesh counts once the scene has another one.
TEST_F(HistoryTest, CountsMeshesThatOnlySnapshotsKeep)
{
    QorShape& shape = universe.shapes.add("Large");
    shape.editVertices().resize(size);
    push("A");
    push("B");
    EXPECT_EQ(history.count(), 2u);
    shape.editVertices().front().position.x = 1;
    shape.touch();
    push("C");
    EXPECT_EQ(history.count(), 1u);
    EXPECT_EQ(history.pop()->restore(universe)->shapes.getFirst()->getVertices().front().position.x, 1);
}

// A planner draws all labels anew, and goes back to before that. They are large, and hold little.
TEST_F(HistoryTest, KeepsManyLabels)
{
    constexpr PictureSize Size{100, 80};
    QorPicture& label = universe.pictures.add("Label");
    const auto write = [&](std::uint8_t letter) {
        auto drawn = std::make_unique<TruePicture>(Size);
        drawn->pixels().row(7)[3 * 5] = letter;
        drawn->wrapBorder();
        label.setPicture(std::move(drawn));
    };
    QorUniHistory labels{4 * size}; // which is less than one of them
    write(1);
    labels.push(std::make_shared<QorUniMemento>(universe));
    labels.push(std::make_shared<QorUniMemento>(universe));
    write(2);
    labels.push(std::make_shared<QorUniMemento>(universe));
    write(3);
    for (const std::uint8_t letter : {2, 1, 1}) {
        ASSERT_GT(labels.count(), 0u);
        const auto before = labels.pop()->restore(universe);
        const TruePicture* const picture = before->pictures.getFirst()->getPicture();
        ASSERT_TRUE(picture);
        EXPECT_EQ(picture->getSize(), Size);
        EXPECT_EQ(picture->pixels().row(7)[3 * 5], letter);
    }
}

// A scene shows the like of a material that another one lent it, and now that one joins it.
TEST(SnapshotTest, TellsLikesApart)
{
    QorUniverse universe, other;
    QorMaterial& like = universe.materials.add("Like");
    like.setIdentity(other.materials.add("Lent").getIdentity());
    SO& instance = *universe.objects.add("Room").createSO(&universe.objects.add("Box"));
    instance.setMaterial(&like);
    universe.mergeFrom(other);

    QorUniMemento before(universe);
    instance.setMaterial(nullptr);
    ASSERT_TRUE(before.restoreIn(universe));
    EXPECT_EQ(instance.getMaterial(), &like);
}

} // namespace
} // namespace qorin
