// What the symbols of a scene look like, in a frame and as wireframe.
#include "render/gamma_table.h"
#include "render/render_frame.h"
#include "scene/preparation.h"
#include "tests/render/stored_pictures.h"
#include "tests/scene/scene_fixture.h"
#include "view/fit_view.h"
#include "view/scene_symbols.h"
#include "workspace/view_settings.h"
#include "workspace/visu_params_x.h"

namespace qorin {
namespace {

using SymbolsPictureTest = SceneTest;

TEST_F(SymbolsPictureTest, SymbolsStandInTheScene)
{
    QorObject& scene = addObject("Scene");
    scene.createSO(&addObject("Box", &addBox("Box")));
    scene.addParentHook(1, {1, -0.7f, 1}, {}, false);
    scene.addChildHook(1, {1, 0.7f, 1}, {0, 0.5f, 0}, false, false);
    scene.newHotSpot().setPosition({1, 0, 0.4f});
    HotSegment& segment = scene.newHotSegment();
    segment.setStart({1, -1, -0.5f});
    segment.setEnd({1, 0.5f, -0.7f});
    prepareUniverseShapes(universe);
    finishUniverseLoad(universe);

    VisuParamsX view; // in which the first of each kind is current
    view.setObject(&scene);
    view.setOrientation({0.4f, 0.5f, 0});
    fitView(view, scene, {160, 120}, {});
    const SceneSymbols symbols;
    const GammaTable tones;
    Renderer renderer;
    Picture24 picture({160, 120});
    FrameRequest request;
    request.object = &scene;
    request.camera = &view;
    request.tones = &tones;
    request.background = {0.2f, 0.3f, 0.5f};
    request.isRefined = true;
    request.symbols = symbols.place(view, {true, true, true, true, true});
    const auto draw = [&]() -> const Picture24& {
        renderer.draw(request, picture);
        return picture;
    };
    EXPECT_TRUE(looksAsStored("symbols", draw));
    request.shading = Shading::Wireframe;
    EXPECT_TRUE(looksAsStored("symbols as wireframe", draw));
}

} // namespace
} // namespace qorin
