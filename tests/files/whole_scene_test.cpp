// One scene with something of everything, written and read again.
#include "render/gamma_table.h"
#include "render/render_frame.h"
#include "scene/camera.h"
#include "scene/preparation.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/selection_box.h"
#include "tests/files/read_player.h"
#include "tests/files/scene_text.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace qorin {
namespace {

// A sign hangs on a board by its hook, and turns while an animation plays. The mesh has corners with and
// without texture coordinates, and a face of four beside one of three.
constexpr const char* Statements[] = {
    "Color New",
    "Color[0] Name 'Caf\u00e9 \u03a9'",
    "Color[0] RGB 0,0.25,1",
    "Script New",
    "Script[0] Code 'Player Tell ''1 \u20ac'''",
    "ColorMap New",
    "ColorMap SetCurrent 0",
    "ColorMapStrip New",
    "NoiseGenerator New",
    "SolidTexture New",
    "SolidTexture SetCurrent 0",
    "SolidTextureComponent New",
    "Mesh New",
    "Mesh SetCurrent 0",
    "Vertex New",
    "Vertex New",
    "Vertex New",
    "Vertex New",
    "Vertex New",
    "Vertex[1] Position 0,1,0",
    "Vertex[2] Position 0,1,1",
    "Vertex[3] Position 0,0,1",
    "Vertex[4] Position 1,0,1",
    "Vertex[0] TexCoord 0,0",
    "Vertex[1] TexCoord 1,0",
    "Vertex[2] TexCoord 1,1",
    "Vertex[3] TexCoord 0,1",
    "Face New",
    "Face[0] A 0",
    "Face[0] B 1",
    "Face[0] C 2",
    "Face[0] D 3",
    "Face New",
    "Face[1] A 3",
    "Face[1] B 2",
    "Face[1] C 4",
    "Material New",
    "Material[0] Emissive 1",
    "Material[0] DiffuseColor 0",
    "Material New",
    "Material[1] Emissive 1",
    "Material[1] Texture 0",
    "Material[1] TextureProjection UV",
    "Object New",
    "Object[0] Name 'Sign'",
    "Object[0] Shape 0",
    "Object[0] UserData 'a=1,b=2'",
    "Object New",
    "Object[1] Name 'Shop'",
    "Object SetCurrent 1",
    "Instance New 0",
    "Instance[0] Name 'Board'",
    "Instance[0] Material 0",
    "Instance[0] Scales 1,2,1",
    "Instance[0] Position 0,-1,-1",
    "Instance[0] OnClickScript 0",
    "Instance New 0",
    "Instance[1] Name 'Sign'",
    "Instance[1] Material 1",
    "Instance[1] Frozen 1",
    "Model OnLoadScript 0",
    "Model SetMetadata Title,'Caf\u00e9'",
    "Model Tooltip '\u03a9'",
    "Background Color 0",
    "RealisticLight New",
    "WorkLight New",
    "LightSource New",
};

std::unique_ptr<TruePicture> makeStripes()
{
    auto picture = std::make_unique<TruePicture>(PictureSize{64, 64});
    for (int y = 0; y < 64; ++y)
        std::fill_n(picture->pixels().row(y), 3 * 64, y < 32 ? 250 : 60);
    picture->wrapBorder();
    return picture;
}

const PictureText price{.words = "1 \u20ac",
                        .fontName = "Serif",
                        .width = 80,
                        .height = 30,
                        .fontSize = 20,
                        .paper = Color24::rgb(250, 200, 0),
                        .isInkCentered = true};

struct Shop : FakePlayer {
    Shop()
    {
        universe.pictures.add("Stripes").setPicture(makeStripes());
        universe.pictures.add("Price").setText(price);
        for (const char* const statement : Statements)
            run(statement);
        universe.shapes.getFirst()->editVertices()[0].normal = Vect3{0, 0, 1};
        universe.shapes.getFirst()->linkFaces(0, 1);
        universe.makeSelectionBox().setCorner(2, {0.8f, 0.9f}, false);

        QorObject& sign = *universe.objects.getFirst();
        ParentHookReference& parentHook = sign.addParentHook(3, {0, 0, 1}, {}, true);
        ChildHookReference& childHook = sign.addChildHook(3, {}, {}, true, false);
        const List<SO>& instances = universe.objects.getLast()->getSOs();
        EXPECT_TRUE(instances.getLast()->attachTo(*instances.getFirst(), parentHook, childHook));

        // It is saved while another frame is shown than the one that models begin with.
        for (const char* const statement :
             {"Animation Recording 1", "Animation CurrentFrame 10", "Instance[0] Position 0,0,0"})
            run(statement);
    }
};

Picture24 draw(QorUniverse& universe)
{
    finishUniverseLoad(universe);
    VisuParamsAttributes camera;
    camera.setPosition({10, 0, 0});
    camera.setFocalLength(1250);
    const GammaTable tones;
    FrameRequest request;
    request.object = universe.objects.findName("Shop");
    request.camera = &camera;
    request.tones = &tones;
    Picture24 picture({64, 64});
    Renderer().draw(request, picture);
    return picture;
}

// Pictures are stored with some loss.
int countDifferent(const Picture24& a, const Picture24& b)
{
    int count = 0;
    for (int i = 0; i < 64 * 64; ++i) {
        const Pixel24 first = a.getPixel({i % 64, i / 64}), second = b.getPixel({i % 64, i / 64});
        count += std::abs(first.red - second.red) + std::abs(first.blue - second.blue) > 8;
    }
    return count;
}

TEST(WholeScene, ComesBack)
{
    Shop shop;
    ReadPlayer read(stored(shop.universe));
    shop.run("Animation Recording 0");
    EXPECT_EQ(textOf(read), textOf(shop));
    for (FakePlayer* const player : std::initializer_list<FakePlayer*>{&shop, &read})
        for (const char* const statement : {"Animation Recording 1", "Animation CurrentFrame 5"})
            player->run(statement);
    EXPECT_EQ(textOf(read), textOf(shop)) << "between two keys";

    const QorShape &mesh = *read.getUniverse()->shapes.getFirst(),
                   &original = *shop.universe.shapes.getFirst();
    EXPECT_EQ(mesh.getVertices()[0].normal, original.getVertices()[0].normal);
    EXPECT_FALSE(mesh.getVertices()[1].normal);
    EXPECT_EQ(mesh.getFaces()[1].neighbours, original.getFaces()[1].neighbours);
    EXPECT_NEAR(read.getUniverse()->makeSelectionBox().getCorner(2).y, 0.9f, 0.0001f);

    EXPECT_EQ(read.getUniverse()->pictures.getLast()->getText(), price);

    const Picture24 before = draw(shop.universe);
    EXPECT_EQ(countDifferent(draw(*read.getUniverse()), before), 0);
    EXPECT_GT(countDifferent(Picture24({64, 64}), before), 1000) << "there is nothing to see";
}

// In the order of the page: what that leaves out is lost to whoever reads the file with it.
void expectListed(const StreamItem& chunk, const std::vector<ItemEntry>& entries)
{
    auto next = entries.begin();
    for (const StreamItem& item : chunk.items()) {
        next = std::find(next, entries.end(), item.id);
        ASSERT_NE(next, entries.end()) << item.id << " in " << chunk.id;
        const ItemContent& content = next->content;
        if (!content.getItems)
            continue;
        if (!content.recordTag)
            expectListed(item, content.getItems());
        else
            for (const StreamItem& record : item.items()) {
                EXPECT_EQ(record.id, content.recordTag);
                expectListed(record, content.getItems());
            }
    }
}

TEST(WholeScene, StandsOnThePageAboutModelFiles)
{
    Shop shop;
    LoadSession session;
    const auto stream = ModelStream::open(stored(shop.universe), session);
    for (const StreamItem& item : stream.value().items())
        if (item.id == UniverseChunk)
            expectListed(item, modelParts());
}

} // namespace
} // namespace qorin
