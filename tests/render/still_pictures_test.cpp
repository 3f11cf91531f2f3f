// Whoever walks slowly past things, or turns them in the hand, sees them move and do nothing else. Each
// crossing is some thing with some surface, in some place, light and kind of frame. It is drawn again and
// again while the camera or the thing moves by less than a pixel.
//
// A run has each thing with each surface. To go on with others, or to look at one:
//
//     QORIN_STILL_SEED=1000 QORIN_STILL_COUNT=5000 render_tests --gtest_filter=StillPictures*
//     QORIN_STILL_SEED=17 QORIN_STILL_COUNT=1 QORIN_STILL_PICTURES=folder render_tests ...
#include "core/angles.h"
#include "platform/picture_files.h"
#include "render/render_options.h"
#include "scene/lighting.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/qor_color_map.h"
#include "scene/qor_light_source.h"
#include "scene/qor_noise_generator.h"
#include "scene/qor_solid_texture.h"
#include "scene/rotation.h"
#include "tests/dice.h"
#include "wall.h"

#include <gtest/gtest.h>

#include <numeric>
#include <sstream>

namespace qorin {
namespace {

// A thing of size 1 around the origin, and what belongs to it.
class Shop {
public:
    explicit Shop(std::uint32_t seed) : dice(seed)
    {
        request.object = scene;
        request.camera = &camera;
        request.background = {0.1f, 0.15f, 0.3f};
        request.selection.color[0] = 0.3f;
        material->setColor(QorMaterial::Diffuse, addColor());
        instance = &place(*thing, material, {}, group);
        turned->setOrientation({dice.between(0, TwoPi), dice.between(-1.5f, 1.5f), 0});
        universe.workLighting.addLight().setSunDirection({0.6f, 0.4f, 0.7f});
        universe.workLighting.addLight().setSunDirection({-0.8f, 0.5f, 0.1f});
    }

    QorColor* addColor()
    {
        QorColor& color = universe.colors.add("Colour");
        color.setRGB({dice.between(0.3f, 1), dice.between(0.3f, 1), dice.between(0.3f, 1)});
        return &color;
    }

    QorMaterial* addPaint()
    {
        QorMaterial& paint = universe.materials.add("Paint");
        paint.setColor(QorMaterial::Diffuse, addColor());
        return &paint;
    }

    // Pictures lie aslant on it, so that they are on each side, and without a seam.
    void setShape(QorShape* shape)
    {
        for (ShapeVertex& vertex : shape->editVertices()) {
            const Vect3& p = vertex.position;
            vertex.texCoord = Vect2{p.y + 0.4f * p.x, p.z + 0.3f * p.x};
        }
        thing->setShape(shape);
    }
    void setBoxes(const std::vector<Box3>& boxes)
    {
        std::vector<Vect3> points;
        std::vector<FaceRow> faces;
        for (const Box3& box : boxes) {
            const auto first = static_cast<std::uint32_t>(points.size());
            for (const Vect3& corner : box.corners())
                points.push_back(corner);
            for (const FaceRow& row : BoxFaces)
                faces.push_back({first + row[0], first + row[1], first + row[2], first + row[3]});
        }
        setShape(&buildMeshShape(universe, "Boxes", {points, faces}));
    }
    void revolve(const PointList& profile, int slices, std::optional<float> smoothing = 0.8f)
    {
        setShape(buildRevolvedShape(universe, {profile, slices, TwoPi, smoothing, true}));
    }

    // As if printed in large letters.
    QorPicture& addPattern()
    {
        return addPicture(universe, {64, 64}, [&](int x, int y) {
            const bool isInk = (x / 8 * 5 + y / 8 * 3) % 7 < 3;
            return isInk ? Pixel24::rgb(30, 40, 60)
                         : Pixel24::rgb(250, static_cast<std::uint8_t>(160 + x), 120);
        });
    }
    void layPicture(QorMaterial::SlotUse use, bool isProjected)
    {
        material->setPicture(use, &addPattern());
        material->setProjected(use, isProjected);
        if (isProjected) {
            const ProjectionParmizer& projection = textureProjections()[dice.below(7)];
            material->setProjection(use, projection);
            note(projection.name);
            const bool isTiled = dice.below(2);
            material->setTiling(use, isTiled);
            if (!isTiled) {
                material->setClampToEdge(use, dice.below(2));
                note(material->getSlot(use).clampToEdge ? "clamped" : "single");
            }
        }
        if (use == QorMaterial::Texture && dice.below(3) == 0) {
            material->setInterpolation(use, false);
            note("blocky");
        }
        const float scale = dice.between(0.3f, 1);
        material->setScales(use, {scale, scale});
    }
    void shine(float degrees)
    {
        material->setSpecular(0.8f);
        material->setDiffuse(0.6f);
        material->setRoughness(toRadians(degrees));
    }

    void note(std::string_view word) { notes += ' ' + std::string(word); }

    SO& place(QorObject& object, QorMaterial* paint, const Vect3& position, QorObject* holder = nullptr)
    {
        SO& placed = *(holder ? holder : scene)->createSO(&object);
        placed.setPosition(position);
        placed.setMaterial(paint);
        return placed;
    }

    const Picture24& draw()
    {
        finishUniverseLoad(universe);
        renderer.draw(request, picture);
        if (const char* const folder = std::getenv("QORIN_STILL_PICTURES"))
            savePicture(picture.pixels(), folder + ('/' + std::to_string(drawnCount_++)) + ".png",
                        ImageFormat::Png, 100);
        return picture;
    }

    Dice dice;
    std::string notes; // what the dice have chosen
    QorUniverse universe;
    QorObject* scene = &universe.objects.add("Scene");
    QorObject* group = &universe.objects.add("Group"); // the thing, and what turns with it
    SO* turned = scene->createSO(group);
    QorObject* thing = &universe.objects.add("Thing");
    QorMaterial* material = &universe.materials.add("Material");
    SO* instance;
    VisuParamsAttributes camera;
    RenderOptions options;
    FrameRequest request;
    Renderer renderer;
    Picture24 picture{{150, 110}};

private:
    int drawnCount_ = 0;
};

struct Kind {
    std::string_view name;
    void (*make)(Shop& shop);
};

PointList ring(float radius, float thickness)
{
    PointList points;
    for (int i = 0; i < 12; ++i) {
        const float angle = TwoPi * static_cast<float>(i) / 12;
        points.push_back({radius + thickness * std::cos(angle), thickness * std::sin(angle)});
    }
    return points;
}

const Kind Things[] = {
    {"box",
     [](Shop& s) {
         s.setBoxes({{{-0.4f, -0.5f, -0.3f}, {0.4f, 0.5f, 0.3f}}});
     }},
    {"board",
     [](Shop& s) {
         s.setBoxes({{{-0.5f, -0.5f, -0.01f}, {0.5f, 0.5f, 0.01f}}});
     }},
    {"tin",
     [](Shop& s) {
         s.revolve({{0, 0}, {0.4f, 0}, {0.4f, 0.9f}, {0.37f, 0.9f}, {0.37f, 0.03f}, {0, 0.03f}}, 32);
     }},
    {"can",
     [](Shop& s) {
         s.revolve({{0, 0}, {0.36f, 0}, {0.4f, 0.05f}, {0.4f, 0.9f}, {0.36f, 0.95f}, {0, 0.95f}}, 32);
     }},
    {"sphere", [](Shop& s) { s.setShape(buildSphereShape(s.universe, 0.5f, 16, 1.0f)); }},
    {"cone",
     [](Shop& s) {
         s.revolve({{0, 0}, {0.5f, 0}, {0, 1}}, 24);
     }},
    {"post",
     [](Shop& s) {
         const float radius = s.dice.between(0.005f, 0.04f);
         s.revolve({{0, 0}, {radius, 0}, {radius, 1}, {0, 1}}, 4 + static_cast<int>(s.dice.below(29)));
     }},
    {"basket",
     [](Shop& s) {
         std::vector<Box3> wires;
         constexpr float Half = 0.006f; // about a pixel across
         for (int i = -8; i <= 8; ++i) {
             const float p = 0.05f * static_cast<float>(i);
             for (const float side : {-0.4f, 0.4f}) {
                 wires.push_back({{p - Half, side - Half, -0.3f}, {p + Half, side + Half, 0.3f}});
                 wires.push_back({{side - Half, p - Half, -0.3f}, {side + Half, p + Half, 0.3f}});
             }
             wires.push_back({{p - Half, -0.4f, -0.3f - Half}, {p + Half, 0.4f, -0.3f + Half}});
         }
         for (int i = -6; i <= 6; i += 2) {
             const float z = 0.05f * static_cast<float>(i);
             for (const float side : {-0.4f, 0.4f}) {
                 wires.push_back({{-0.4f, side - Half, z - Half}, {0.4f, side + Half, z + Half}});
                 wires.push_back({{side - Half, -0.4f, z - Half}, {side + Half, 0.4f, z + Half}});
             }
         }
         s.setBoxes(wires);
     }},
    {"torus", [](Shop& s) { s.revolve(ring(0.35f, 0.12f), 32, 1.0f); }},
    {"bottle",
     [](Shop& s) {
         s.revolve(
             {{0, 0}, {0.25f, 0}, {0.25f, 0.5f}, {0.2f, 0.6f}, {0.08f, 0.7f}, {0.08f, 0.95f}, {0, 0.95f}},
             24);
     }},
    {"fine",
     [](Shop& s) {
         s.setShape(buildSphereShape(s.universe, 0.5f, 80 + static_cast<int>(s.dice.below(100)), 1.0f));
     }},
};

const Kind Surfaces[] = {
    {"plain", [](Shop&) {}},
    {"narrow", [](Shop& s) { s.shine(2); }},
    {"wide", [](Shop& s) { s.shine(20); }},
    {"picture", [](Shop& s) { s.layPicture(QorMaterial::Texture, false); }},
    {"wrapped", [](Shop& s) { s.layPicture(QorMaterial::Texture, true); }},
    {"marble",
     [](Shop& s) {
         QorSolidTexture& marble = s.universe.solidTextures.add("Marble");
         WaveSTC& veins = marble.addComponent();
         veins.setFrequency(s.dice.between(1, 4));
         const auto& form = waveforms()[s.dice.below(static_cast<std::uint32_t>(waveforms().size()))];
         veins.setWaveform(form);
         s.note(form.name);
         const auto& way = parameterizers()[s.dice.below(7)];
         veins.setParameterizer(way);
         s.note(way.name);
         if (s.dice.below(2)) {
             QorNoiseGenerator& noise = s.universe.noiseGenerators.add("Noise");
             veins.setTurbulence(&noise);
             s.note("noise");
         }
         s.material->setSolidTexture(&marble);
     }},
    {"bumps",
     [](Shop& s) {
         s.shine(10);
         s.layPicture(QorMaterial::BumpMap, false);
     }},
    {"wrapped-bumps",
     [](Shop& s) {
         s.shine(10);
         s.layPicture(QorMaterial::BumpMap, true);
     }},
    {"brushed",
     [](Shop& s) {
         s.shine(10);
         s.material->setAnisotropy(1);
         if (s.dice.below(2)) {
             s.note("without-tangents");
             for (ShapeVertex& vertex : s.thing->getShape()->editVertices())
                 vertex.texCoord.reset();
         }
     }},
    {"brushed-map",
     [](Shop& s) {
         s.shine(10);
         s.material->setAnisotropy(1);
         s.layPicture(QorMaterial::AnisotropyOrientationMap, s.dice.below(2));
     }},
    {"mirror",
     [](Shop& s) {
         s.material->setReflection(0.8f);
         s.material->setReflectionMap(&s.addPattern());
     }},
    {"glass",
     [](Shop& s) {
         s.material->setTransparency(0.7f);
         s.shine(5);
     }},
    {"two-sided", [](Shop& s) { s.material->setTwoSided(true); }},
    {"selected", [](Shop& s) { s.instance->setSelected(true); }},
};

// What stands around the thing.
const Kind Places[] = {
    {"alone", [](Shop&) {}},
    {"floor",
     [](Shop& s) {
         QorMaterial& tiles = s.universe.materials.add("Tiles");
         tiles.setPicture(QorMaterial::Texture, &s.addPattern());
         tiles.setProjected(QorMaterial::Texture, true);
         tiles.setProjection(QorMaterial::Texture, findKind(textureProjections(), "ParaZ"));
         s.place(buildBoxObject(s.universe, {500, 500, 1}, "Floor"), &tiles, {0, 0, -1.05f});
     }},
    {"row",
     [](Shop& s) {
         for (int i = 0; i < 6; ++i)
             s.place(*s.thing, s.material, {-1 - 0.5f * static_cast<float>(i), s.dice.between(-1, 1), 0});
     }},
    {"behind-glass",
     [](Shop& s) {
         QorMaterial& glass = s.universe.materials.add("Glass");
         glass.setTransparency(0.6f);
         s.place(buildBoxObject(s.universe, {0.02f, 1, 1}, "Pane"), &glass, {1, 0.2f, 0.1f});
     }},
    {"pierced",
     [](Shop& s) {
         s.place(buildBoxObject(s.universe, {0.7f, 0.7f, 0.2f}, "Tray"), s.addPaint(), {0.05f, 0.05f, 0.1f});
     }},
    {"touching", // and in one plane with some of its sides
     [](Shop& s) {
         s.place(buildBoxObject(s.universe, {0.8f, 1, 0.6f}, "Carton"), s.addPaint(), {0, 0.2f, 0}, s.group);
     }},
    {"film",
     [](Shop& s) {
         QorMaterial* const film = s.addPaint();
         film->setTransparency(0.5f);
         s.place(buildBoxObject(s.universe, {0.8f, 0.5f, 0.6f}, "Film"), film, {0, 0.2f, 0}, s.group);
     }},
    {"near",
     [](Shop& s) {
         s.place(buildBoxObject(s.universe, {20, 0.3f, 0.1f}, "Beam"), s.addPaint(), {0, 0.6f, -0.6f});
     }},
};

const Kind Lights[] = {
    {"flat", [](Shop& s) { s.request.shading = Shading::Flat; }},
    {"textured", [](Shop&) {}},
    {"textured", [](Shop&) {}},
    {"sun",
     [](Shop& s) {
         s.request.shading = Shading::Realistic;
         QorRealDirLight& sun = s.universe.realLighting.addLight();
         sun.setSunDirection({2, 1, 1.5f});
         sun.setCastShadows(true);
     }},
    {"lamps",
     [](Shop& s) {
         s.request.shading = Shading::Realistic;
         for (const Vect3 position : {Vect3{3, 2, 2}, Vect3{2, -2, 3}}) {
             QorLightSource& lamp = s.universe.lightSources.add("Lamp");
             lamp.setCastShadows(true);
             lamp.setIntensity(0.7f);
             QorObject& fitting = s.universe.objects.add("Lamp");
             fitting.setLightSource(&lamp);
             s.scene->createSO(&fitting)->setPosition(position);
         }
     }},
    {"fog",
     [](Shop& s) {
         s.request.shading = Shading::Realistic;
         s.universe.realLighting.addLight().setSunDirection({2, 1, 1.5f});
         s.universe.realLighting.setFog(true);
         s.universe.realLighting.setFogDistance(20);
     }},
};

const Kind Frames[] = {
    {"moving", [](Shop&) {}},
    {"adaptive", [](Shop& s) { s.request.isRefined = true; }},
    {"adaptive", [](Shop& s) { s.request.isRefined = true; }},
    {"four",
     [](Shop& s) {
         s.request.isRefined = true;
         s.options.setAntialiasingMethod(RenderOptions::FourSamples);
     }},
    {"gaussian",
     [](Shop& s) {
         s.request.isRefined = true;
         s.options.setAntialiasingFilter(RenderOptions::Gaussian);
     }},
    {"jitter",
     [](Shop& s) {
         s.request.isRefined = true;
         s.options.setAntialiasingJitter(1);
     }},
};

// Goes on from its first place by a part of a pixel.
class Walk {
public:
    explicit Walk(Shop& shop) : shop_(shop)
    {
        Dice& dice = shop.dice;
        const float distance = dice.between(2, 5), around = dice.between(-0.8f, 0.8f),
                    height = dice.between(0.1f, 0.7f);
        position_ = Vect3{std::cos(around) * std::cos(height), std::sin(around) * std::cos(height),
                          std::sin(height)} *
                    distance;
        // Upright edges along a column of samples pass all of them at once, so the head is held a little
        // aslant.
        orientation_ = directionToEuler(normalised(position_ * -1)) + Vect3{0, 0, 0.1f};
        constexpr float Pixels = 90; // of a thing that measures 1
        focalLength_ = Pixels * distance;
        pixel_ = 1 / Pixels;
        shop.camera.setScaledFocalLength(static_cast<float>(shop.picture.getSize().width), focalLength_);
        if (dice.below(4) == 0) {
            shop.camera.setPerspective(false);
            shop.camera.setViewWidth(500 / Pixels);
            shop.note("parallel");
        }
        way_ = dice.below(std::size(Ways));
        shop.note(Ways[way_]);
        turn_ = shop.turned->getOrientation();
    }

    void go(float pixels)
    {
        const float step = pixels * pixel_;
        Vect3 position = position_, orientation = orientation_;
        switch (way_) {
        case 0:
            position = position_ + normalised(cross({0, 0, 1}, position_)) * step;
            break;
        case 1:
            position.z += step;
            break;
        case 2:
            position = position_ * (1 - 2 * step);
            break;
        case 3:
            orientation.x += pixels / focalLength_;
            break;
        default:
            shop_.turned->setOrientation(turn_ + Vect3{2 * step, 0, 0});
        }
        shop_.camera.setPosition(position);
        shop_.camera.setOrientation(orientation);
    }

private:
    static constexpr const char* Ways[] = {"sideways", "up", "forward", "turning", "turned"};

    Shop& shop_;
    Vect3 position_, orientation_, turn_;
    float focalLength_, pixel_;
    std::uint32_t way_;
};

// What has changed from one picture to the next: for each pixel the levels of the colour that differs most,
// without the last bits.
class Change {
public:
    Change(const Picture24& from, const Picture24& to)
    {
        constexpr int LastBits = 2;
        for (int y = 0; y < from.getSize().height; ++y) {
            for (int x = 0; x < from.getSize().width; ++x) {
                const Pixel24 a = from.getPixel({x, y}), b = to.getPixel({x, y});
                const int most = std::max(
                    {std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
                pixels_.push_back(most > LastBits ? most : 0);
            }
        }
    }

    int operator[](std::size_t pixel) const { return pixels_[pixel]; }
    std::size_t size() const { return pixels_.size(); }
    int sum() const { return std::accumulate(pixels_.begin(), pixels_.end(), 0); }
    int largest() const { return *std::ranges::max_element(pixels_); }

private:
    std::vector<int> pixels_;
};

// An edge that moves changes what it passes: as much for ten steps as for one that is ten times as long,
// whether pixels take it in small parts or, with few samples, all at once. So the longer steps tell what a
// short one may change. What flickers or jumps does not ask how long a step is.
struct Restlessness {
    int unexplained = 0; // levels that a thousandth of a pixel changes beyond its share
    int largest = 0;     // of them, in one pixel
    int jumping = 0;     // pixels that change in one step, and neither before nor after it
    int flickering = 0;  // pixels that change in one step, and back in the next
};

Restlessness watch(Shop& shop)
{
    constexpr std::size_t Steps = 8;
    Walk walk(shop);
    const auto lookAt = [&](float pixels) {
        walk.go(pixels);
        return shop.draw();
    };
    std::vector<Picture24> pictures{lookAt(0)};
    const Change hair(pictures[0], lookAt(0.001f));
    std::vector<Change> steps;
    for (std::size_t i = 1; i <= Steps; ++i) {
        pictures.push_back(lookAt(0.1f * static_cast<float>(i)));
        steps.emplace_back(pictures[i - 1], pictures[i]);
    }

    std::vector<int> sums, jumps;
    Restlessness found;
    for (const Change& step : steps)
        sums.push_back(step.sum());
    for (std::size_t i = 1; i + 1 < Steps; ++i) {
        const Change &before = steps[i - 1], &now = steps[i], &after = steps[i + 1],
                     both(pictures[i], pictures[i + 2]);
        int count = 0;
        for (std::size_t pixel = 0; pixel < now.size(); ++pixel) {
            count += now[pixel] > 8 && std::max(before[pixel], after[pixel]) < now[pixel] / 3;
            found.flickering += std::min(now[pixel], after[pixel]) - both[pixel] > 40;
        }
        jumps.push_back(count);
    }
    std::ranges::sort(sums);
    std::ranges::sort(jumps);
    // Twice what most steps say, since chance has a part in it.
    found.unexplained = hair.sum() - 2 * sums[sums.size() / 2] / 100;
    found.largest = hair.largest();
    found.jumping = jumps.back() - 2 * jumps[jumps.size() / 2];
    return found;
}

struct Crossing {
    std::uint32_t seed; // of all that the kinds leave open
    std::string_view thing, surface, place, light, frame;
};

Crossing makeCrossing(std::uint32_t seed)
{
    Dice dice(seed);
    const auto any = [&](std::span<const Kind> kinds) {
        return kinds[dice.below(static_cast<std::uint32_t>(kinds.size()))].name;
    };
    const Kind &thing = Things[seed % std::size(Things)],
               &surface = Surfaces[seed / std::size(Things) % std::size(Surfaces)];
    return {seed, thing.name, surface.name, any(Places), any(Lights), any(Frames)};
}

void expectStill(const Crossing& crossing)
{
    Shop shop(crossing.seed);
    const auto make = [&](std::span<const Kind> kinds, std::string_view name) {
        std::ranges::find(kinds, name, &Kind::name)->make(shop);
    };
    make(Things, crossing.thing);
    make(Surfaces, crossing.surface);
    make(Places, crossing.place);
    make(Lights, crossing.light);
    make(Frames, crossing.frame);
    shop.request.setQuality(shop.options);
    const Restlessness found = watch(shop);

    std::ostringstream name; // as the table below has it
    name << '{' << crossing.seed;
    for (const std::string_view kind :
         {crossing.thing, crossing.surface, crossing.place, crossing.light, crossing.frame})
        name << ", \"" << kind << '"';
    name << "}, //" << shop.notes;
    SCOPED_TRACE(name.str());
    const bool isRefined = shop.request.isRefined;
    // With one sample a pixel, a single one may change all of it.
    EXPECT_LE(found.unexplained, isRefined ? 750 : 1500);
    EXPECT_LE(found.largest, isRefined ? 100 : 255);
    EXPECT_LE(found.jumping, 50);
    // Nor do four show all the time what is narrower than a step.
    const bool hasSixteen = isRefined && shop.options.getAntialiasingMethod() == RenderOptions::Adaptive;
    EXPECT_LE(hasSixteen ? found.flickering : 0, 50);
}

TEST(StillPicturesTest, ThingsMoveAndDoNothingElse)
{
    const std::uint32_t first = numberFromOutside("QORIN_STILL_SEED", 0),
                        count =
                            numberFromOutside("QORIN_STILL_COUNT", std::size(Things) * std::size(Surfaces));
    for (std::uint32_t seed = first; seed < first + count; ++seed)
        expectStill(makeCrossing(seed));
}

// What longer runs have found.
TEST(StillPicturesTest, WhatWasRestlessStaysStill)
{
    constexpr Crossing Found[] = {
        // glass that lies on something, or in one plane with other glass
        {143, "box", "selected", "film", "sun", "adaptive"},
        {1662, "board", "glass", "row", "sun", "moving"},
        {590, "basket", "glass", "row", "fog", "moving"},
        // lids and other faces that lie across the axis of their grain, bump map or picture
        {2863, "can", "brushed", "alone", "textured", "moving"},
        {3488, "board", "brushed-map", "touching", "textured", "adaptive"},
        {540, "board", "wrapped-bumps", "behind-glass", "lamps", "adaptive"},
        {388, "can", "wrapped-bumps", "row", "textured", "adaptive"},
        {201, "can", "wrapped", "alone", "textured", "adaptive"},
        {2356, "tin", "wrapped", "row", "textured", "adaptive"},
        // outlines of round things, where what is behind shone through in dots
        {5004, "fine", "bumps", "alone", "fog", "adaptive"},
        {6338, "tin", "wide", "near", "textured", "jitter"},
        // pictures and bump maps that went from blurred to sharp
        {4038, "board", "picture", "film", "textured", "gaussian"},
        {2040, "cone", "picture", "near", "sun", "jitter"},
        {5612, "tin", "bumps", "pierced", "lamps", "adaptive"},
    };
    for (const Crossing& crossing : Found)
        expectStill(crossing);
}

} // namespace
} // namespace qorin
