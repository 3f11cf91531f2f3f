// The class "Renderer".
#include "api/command_classes.h"
#include "api/commands.h"
#include "render/render_options.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

namespace qorin {

namespace {

const as::Choice<AntialiasingMode> antialiasingModes = {
    {"Off", AntialiasingMode::Off}, {"On", AntialiasingMode::On}, {"Auto", AntialiasingMode::Auto}};

const as::Choice<Shading> shadings = [] {
    as::Choice<Shading> all;
    for (const ShadingEntry& entry : allShadings())
        all.add(entry.name, entry.shading);
    return all;
}();

const as::Choice<int> antialiasingMethods = {{"x4", RenderOptions::FourSamples},
                                             {"Adaptive", RenderOptions::Adaptive}};

const as::Choice<int> antialiasingFilters = {{"Box", RenderOptions::Box},
                                             {"Gaussian", RenderOptions::Gaussian},
                                             {"RaisedCosine", RenderOptions::RaisedCosine}};

Shading getShading(IQorinView& view) { return view.getVisuParams().getShading(); }
void setShading(IQorinView& view, Shading shading) { view.getVisuParams().setShading(shading); }
void setAntialiasing(IQorinView& view, AntialiasingMode mode) { view.setAntialiasing(mode); }

// One of the options of which the view keeps a record.
template <class Type, class Value, class Taken>
auto option(const char* word, const Type& type, Value (RenderOptions::*get)() const,
            void (RenderOptions::*set)(Taken), const char* sentence)
{
    return property(
        word, type, [get](IQorinView& view) { return (view.getRenderOptions().*get)(); },
        [set](IQorinView& view, Value value) { (view.getRenderOptions().*set)(value); }, sentence);
}

void setBrightness(IQorinView& view, float brightness) { view.getRenderOptions().setBrightness(brightness); }
void setGamma(IQorinView& view, float gamma) { view.getRenderOptions().setGamma(gamma); }

Str getFrameCount(Call&, IQorinView& view) { return intToText(view.getFrameCount()); }

// Older hosts ask for threads. The player takes all processors whatever they say.
Str setThreadCount(Call& call) { return success(as::integer.parse(call).has_value()); }

// Each of these takes the whole rest of the statement, and ignores what it does not know. Numbers stand for
// the words in their order.
template <class T>
auto deprecatedChoice(const char* usage, const as::Choice<T>& choice, void (*set)(IQorinView&, T))
{
    const auto take = [set, choice = &choice](Call& call, IQorinView& view) {
        const std::string_view text = restOfStatement(call);
        for (int value = 0; value < 4; ++value)
            if (const Str word = choice->format(static_cast<T>(value));
                word != "Unknown" && (text == word || text == intToText(value)))
                set(view, static_cast<T>(value));
    };
    return deprecatedSetter(usage, take);
}

auto deprecatedReal(const char* usage, void (*set)(IQorinView&, float))
{
    return deprecatedSetter(
        usage, [set](Call& call, IQorinView& view) { set(view, textToFloat(restOfStatement(call))); });
}

} // namespace

const CommandClass& rendererCommands()
{
    using Options = RenderOptions;
    static const CommandClass commands = ClassCommands<IQorinView>(
        "Renderer", [](Call& call) { return &call.player.getView(); },
        {
            property("Shading", shadings, getShading, setShading,
                     "Realistic shows light sources, shadows and reflections. The others are quicker: lines, "
                     "plain colours, or textures in the light of the WorkLighting."),
            property("Antialiasing", antialiasingModes, &IQorinView::getAntialiasing, setAntialiasing,
                     "Whether edges are smooth: never, always, or as soon as nothing moves any more."),
            option("AntialiasingMethod", antialiasingMethods, &Options::getAntialiasingMethod,
                   &Options::setAntialiasingMethod,
                   "Four samples for each pixel, or more of them where the picture needs it."),
            option("AntialiasingSensitivity", as::real, &Options::getAntialiasingSensitivity,
                   &Options::setAntialiasingSensitivity,
                   "How soon the method Adaptive takes more samples: 0 nowhere, 1 everywhere."),
            option("AntialiasingFilter", antialiasingFilters, &Options::getAntialiasingFilter,
                   &Options::setAntialiasingFilter, "How the samples become a pixel. Box is the sharpest."),
            option("AntialiasingFilterRadius", as::real, &Options::getAntialiasingFilterRadius,
                   &Options::setAntialiasingFilterRadius,
                   "How far the filter reaches, in distances between samples: two of them make a pixel."),
            option("AntialiasingJitter", as::real, &Options::getAntialiasingJitter,
                   &Options::setAntialiasingJitter,
                   "How irregularly samples lie, which turns patterns into noise."),
            option("Gamma", as::real, &Options::getGamma, &Options::setGamma,
                   "Above 1, the dark parts of the picture become brighter."),
            option("Brightness", as::real, &Options::getBrightness, &Options::setBrightness,
                   "A factor on all light in the picture."),
            option("Reflections", as::boolean, &Options::hasReflections, &Options::setReflections, ""),
            option("SpecularLighting", as::boolean, &Options::hasSpecularLighting,
                   &Options::setSpecularLighting, "The highlights on shiny surfaces."),
            option("SmoothShading", as::boolean, &Options::hasSmoothShading, &Options::setSmoothShading,
                   "0 shows the faces of round meshes."),
            option("BumpMapping", as::boolean, &Options::hasBumpMapping, &Options::setBumpMapping, ""),
            option("MipmapsScaling", as::real, &Options::getMipmapsScaling, &Options::setMipmapsScaling,
                   "Above 1, textures are sharper and noisier."),
            withoutArguments("", elementFunction("GetFrameCount", "", getFrameCount,
                                                 "How many pictures the window has been given so far.")),
            function("SetThreadCount integer", setThreadCount, "Changes nothing: all processors work."),
            deprecatedChoice("SetAntialiasing Off or On or Auto", antialiasingModes, setAntialiasing),
            deprecatedChoice("SetShading Wireframe or Flat or Textured or Realistic", shadings, setShading),
            deprecatedReal("SetBrightness real", setBrightness),
            deprecatedReal("SetGamma real", setGamma),
        });
    return commands;
}

} // namespace qorin
