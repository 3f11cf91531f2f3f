// What statements can set, a file must keep. No property is named here: a new one is found in the tables of
// the statements.
#include "tests/files/read_player.h"
#include "tests/files/scene_text.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace qorin {
namespace {

// Two elements of most classes. The first ones have what others need to count at all.
constexpr const char* Scene[] = {
    "Color New",
    "Color New",
    "Script New",
    "Script New",
    "NoiseGenerator New",
    "NoiseGenerator New",
    "ColorMap New",
    "ColorMap New",
    "ColorMap SetCurrent 0",
    "ColorMapStrip New",
    "ColorMapStrip New",
    "SolidTexture New",
    "SolidTexture New",
    "SolidTexture SetCurrent 0",
    "SolidTextureComponent New",
    "Picture New",
    "Picture New",
    "Material New",
    "Material New",
    "Material[0] Texture 0",
    "LightSource New",
    "LightSource New",
    "WorkLight New",
    "RealisticLight New",
    "Mesh New",
    "Mesh New",
    "Mesh SetCurrent 0",
    "Vertex New",
    "Vertex New",
    "Vertex New",
    "Vertex New",
    "Face New",
    "Face[0] A 0",
    "Face[0] B 1",
    "Face[0] C 2",
    "Object New",
    "Object New",
    "Object New",
    "Object SetCurrent 2",
    "Instance New 0",
    "Instance New 0",
    "Instance[0] Material 0",
    "ParentHook New",
    "ChildHook New",
    "HotSpot New",
    "HotSegment New",
};

struct SceneOfAll : FakePlayer {
    SceneOfAll()
    {
        for (const char* const statement : Scene)
            run(statement);
    }
};

// Values that properties may take: each finds one that it does not have yet.
std::vector<Str> valuesFor(std::string_view type)
{
    std::vector<Str> values{"0.75,0.5,0.25", "7,7,7", "0", "1", "3", "'Caf\u00e9 for 5 \u20ac, ''\u03a9'''"};
    for (std::size_t end; !type.empty(); type.remove_prefix(std::min(end, type.size()))) {
        constexpr std::string_view Or = " or ";
        values.emplace_back(type.substr(0, end = type.find(Or)));
        end = end == type.npos ? end : end + Or.size();
    }
    return values;
}

bool change(FakePlayer& player, const Str& property, std::string_view type)
{
    const Str before = player.run(property);
    return std::ranges::any_of(valuesFor(type), [&](const Str& value) {
        player.run(property + ' ' + value);
        return player.run(property) != before;
    });
}

TEST(ModelFile, KeepsEveryProperty)
{
    SceneOfAll all;
    visitElements(all, [](const ToldElement& element) {
        element.visitProperties([&](const Str& property, std::string_view type) {
            if (property == "Animation Recording") // no model begins with that
                return;
            if (property == "Object[2] Shape") // it holds instances
                return;
            SceneOfAll player;
            player.run(element.before);
            const bool hasValue = type == "'text'" || !player.run(property).empty();
            EXPECT_EQ(change(player, property, type), hasValue) << property << " takes no other value";
            ReadPlayer read(stored(player.universe));
            EXPECT_EQ(textOf(read), textOf(player)) << property;
        });
    });
}

} // namespace
} // namespace qorin
