#include "files/model_records.h"
#include "files/model_stream.h"
#include "objects/mesh_shapes.h"
#include "objects/qor_object.h"
#include "scene/qor_animation.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

namespace qorin {

namespace {

std::vector<std::uint8_t> save(QorUniverse& universe)
{
    ModelWriter writer(universe, nullptr, ModelForm::File);
    writeModel(writer);
    return *packModelStream(writer);
}

std::unique_ptr<QorUniverse> open(std::span<const std::uint8_t> bytes)
{
    LoadSession session;
    const auto stream = ModelStream::open(bytes, session);
    return stream ? readModel(*stream, {}, session) : nullptr;
}

TEST(ModelRecordsTest, GivesBackASceneAsItWas)
{
    QorUniverse universe;
    QorColor& red = universe.colors.add("Red");
    red.setRGB({1, 0.25f, 0});
    QorMaterial& paint = universe.materials.add("Paint");
    paint.setColor(QorMaterial::Diffuse, &red);
    paint.setRoughness(0.5f);
    QorObject& box = universe.objects.add("Box");
    QorObject& shop = universe.objects.add("Shop");
    SO& first = *shop.createSO(&box);
    first.setName("First");
    first.setPosition({1, 2, 3});
    first.setMaterial(&paint);
    first.setFrozen(true);

    const auto stored = save(universe);
    const auto read = open(stored);
    ASSERT_TRUE(read);
    ASSERT_EQ(read->objects.count(), 2u);
    const QorObject* const readShop = read->objects.findName("Shop");
    ASSERT_TRUE(readShop);
    const SO* const so = readShop->getSOs().getFirst();
    ASSERT_TRUE(so);
    EXPECT_EQ(so->getName(), "First");
    EXPECT_EQ(so->getPosition(), Vect3(1, 2, 3));
    EXPECT_TRUE(so->isFrozen());
    EXPECT_EQ(so->getMaterial()->values().roughness, 0.5f);
    EXPECT_EQ(save(*read), stored);
}

} // namespace

} // namespace qorin
