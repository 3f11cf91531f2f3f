#include "view/scene_painter.h"

#include "core/trace.h"
#include "pictures/true_picture.h"
#include "render/panorama.h"
#include "render/render_options.h"
#include "view/render_context.h"
#include "workspace/visu_params_x.h"

#include <utility>

namespace qorin {

bool ScenePainter::draw(const RenderContext& context, bool isRefined, Picture24& target)
{
    draw(context, isRefined, false, WorkLimit::AnyTime, target);
    if (renderer_.wasLate())
        traceMessage(
            "There is no picture: the user has pressed Escape, or the scene has too much to be seen");
    return !renderer_.wasLate();
}

bool ScenePainter::drawInTime(const RenderContext& context, bool isRefined, bool goesOn, Picture24& target)
{
    constexpr double StepTime = 400; // milliseconds, for each of three steps
    const bool areTilesMissing = draw(context, isRefined, goesOn, StepTime, target);
    const QorObject* const object = context.camera.getObject();
    if (object && renderer_.wasLate() && std::exchange(lateObject_, object) != object)
        traceMessage("The scene has too much to be seen: it appears part by part, and some may be missing");
    return areTilesMissing;
}

bool ScenePainter::draw(const RenderContext& context, bool isRefined, bool goesOn, double stepTime,
                        Picture24& target)
{
    if (!context.camera.getObject()) {
        const GammaTable& tones = context.options.getToneTable();
        const auto tone = [&](float light) { return tones.forward(light); };
        const Vect3 background = context.getBackground();
        const PictureSize size = target.getSize();
        target.fillRect({0, 0, size.width, size.height},
                        Pixel24::fromFloats({tone(background.x), tone(background.y), tone(background.z)}));
        return false;
    }
    FrameRequest request = makeRequest(context);
    request.panorama = context.panorama;
    request.isRefined = isRefined;
    request.goesOn = goesOn;
    request.stepTime = stepTime;
    return renderer_.draw(request, target);
}

std::unique_ptr<TruePicture> ScenePainter::drawPanorama(const RenderContext& context, int size, bool isBest)
{
    FrameRequest request = makeRequest(context);
    request.isRefined = true;
    if (isBest) {
        request.antialiasing.isAdaptive = true;
        request.antialiasing.threshold = 0;
    }
    auto panorama = renderPanorama(renderer_, request, size);
    if (!panorama)
        traceMessage("There is no panorama: the user has pressed Escape, or it takes too long");
    return panorama;
}

FrameRequest ScenePainter::makeRequest(const RenderContext& context)
{
    const VisuParamsX& camera = context.camera;
    FrameRequest request;
    request.object = camera.getObject();
    request.camera = &camera;
    request.shading = camera.getShading();
    request.setQuality(context.options);
    request.placing.highlighted = context.highlighted;
    request.placing.showsLights = context.settings.showsLights;
    request.selection = context.settings.highlight;
    request.background = context.getBackground();
    if (const ShownSymbols shown = context.settings.getShownSymbols(); shown != ShownSymbols()) {
        if (!symbols_)
            symbols_.emplace();
        request.symbols = symbols_->place(camera, shown);
    }
    return request;
}

} // namespace qorin
