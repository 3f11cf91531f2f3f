#include "scene/qor_picture.h"
#include "scene/qor_solid_texture.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(MaterialCommands, KeepEachTextureInItsPlace)
{
    FakePlayer player;
    for (const char* name : {"a", "b", "c", "d"})
        player.universe.pictures.add(name);
    player.universe.solidTextures.add("wood");
    player.run("Material New");

    const std::pair<const char*, const char*> textures[] = {
        {"Texture", "0"},       {"BumpMap", "1"},      {"AnisotropyOrientationMap", "2"},
        {"ReflectionMap", "3"}, {"SolidTexture", "0"},
    };
    for (const auto& [property, element] : textures)
        EXPECT_EQ(player.run(Str("Material[0] ") + property + ' ' + element), "null") << property;
    for (const auto& [property, element] : textures)
        EXPECT_EQ(player.run(Str("Material[0] ") + property), element) << property;
}

} // namespace
} // namespace qorin
