// How good pictures are to be, and how bright. A player keeps one of these; the statements of the renderer
// set it, and every frame reads it.
//
// Setters keep a value within its limits.
#pragma once

#include "core/range.h"
#include "render/filter_kernel.h"
#include "render/gamma_table.h"
#include "scene/store.h"

namespace qorin {

class RenderOptions : public CountedRecord {
public:
    enum AntialiasingMethod { FourSamples, Adaptive };
    enum AntialiasingFilter { Box, Gaussian, Lanczos2, Lanczos3, RaisedCosine };

    float getGamma() const { return gamma_; }
    float getBrightness() const { return brightness_; }
    void setGamma(float gamma);
    void setBrightness(float brightness);

    bool hasReflections() const { return reflections_; }
    bool hasSpecularLighting() const { return specularLighting_; }
    bool hasSmoothShading() const { return smoothShading_; }
    bool hasBumpMapping() const { return bumpMapping_; }
    void setReflections(bool on) { set(reflections_, on); }
    void setSpecularLighting(bool on) { set(specularLighting_, on); }
    void setSmoothShading(bool on) { set(smoothShading_, on); }
    void setBumpMapping(bool on) { set(bumpMapping_, on); }

    // Above 1, textures are sharper and noisier.
    float getMipmapsScaling() const { return mipmapsScaling_; }
    void setMipmapsScaling(float scaling) { set(mipmapsScaling_, Range{0.1f, 10}.clamp(scaling)); }

    // Still pictures have four samples a pixel, and with the adaptive method sixteen where the picture
    // changes sharply. A number that is no method stays as it is, and means the first one.
    int getAntialiasingMethod() const { return antialiasingMethod_; }
    void setAntialiasingMethod(int method) { set(antialiasingMethod_, method); }

    // The higher, the smaller a change has to be. The threshold tells the same in terms of light.
    float getAntialiasingSensitivity() const { return antialiasingSensitivity_; }
    void setAntialiasingSensitivity(float sensitivity)
    {
        set(antialiasingSensitivity_, Range{0, 1}.clamp(sensitivity));
    }
    float getRefinementThreshold() const;

    // How far samples may lie from their regular places, from 0 to 1.
    float getAntialiasingJitter() const { return antialiasingJitter_; }
    void setAntialiasingJitter(float jitter) { set(antialiasingJitter_, Range{0, 1}.clamp(jitter)); }

    // The radius is measured in distances between samples, of which a pixel has two. An unknown filter leaves
    // the kernel as it was.
    int getAntialiasingFilter() const { return antialiasingFilter_; }
    float getAntialiasingFilterRadius() const { return antialiasingFilterRadius_; }
    void setAntialiasingFilter(int filter);
    void setAntialiasingFilterRadius(float radius);

    const GammaTable& getToneTable() const { return toneTable_; }
    const FilterKernel& getFilterKernel() const { return filterKernel_; }

private:
    void rebuildFilterKernel();

    float gamma_ = 1, brightness_ = 1;
    bool reflections_ = true, specularLighting_ = true, smoothShading_ = true, bumpMapping_ = true;
    float mipmapsScaling_ = 1;
    int antialiasingMethod_ = Adaptive;
    float antialiasingSensitivity_ = 0.4f, antialiasingJitter_ = 0;
    int antialiasingFilter_ = Box;
    float antialiasingFilterRadius_ = 2.5f;
    GammaTable toneTable_;
    FilterKernel filterKernel_;
};

} // namespace qorin
