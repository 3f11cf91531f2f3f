#include "view/scene_painter.h"

#include "scene/background.h"
#include "scene/qor_color.h"
#include "scene/qor_universe.h"
#include "view/visu_params_x.h"

namespace qorin {

Vect3 backgroundColor(const QorUniverse& universe)
{
    constexpr Vect3 Grey{0.5f, 0.5f, 0.5f};
    const QorColor* const color = universe.background.getColor();
    return color ? color->getRGB() : Grey;
}

void ScenePainter::draw(const QorUniverse& universe, const VisuParamsX& camera, const RenderOptions& options,
                        bool isRefined, Picture24& target)
{
    const Vect3 background = backgroundColor(universe);
    const GammaTable& tones = options.getToneTable();
    if (!camera.getObject()) {
        const auto tone = [&](float light) { return tones.forward(light); };
        const PictureSize size = target.getSize();
        target.fillRect({0, 0, size.width, size.height},
                        Pixel24::fromFloats({tone(background.x), tone(background.y), tone(background.z)}));
        return;
    }

    FrameRequest request;
    request.object = camera.getObject();
    request.camera = &camera;
    request.options.shading = camera.getShading();
    request.setQuality(options);
    request.background = background;
    request.isRefined = isRefined;
    renderer_.draw(request, target);
}

} // namespace qorin
