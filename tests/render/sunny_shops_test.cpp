// Shops and heaps of things under suns that cast shadows, put together at random. There are quick ways to
// draw most of them, and each picture has to be as if there were none.
//
// To go on with other shops, or to look at one:
//
//     QORIN_SUNNY_SEED=1000 QORIN_SUNNY_COUNT=5000 render_tests --gtest_filter=SunnyShops*
//     QORIN_SUNNY_SEED=17 QORIN_SUNNY_COUNT=1 QORIN_SUNNY_PICTURES=folder render_tests ...
#include "core/angles.h"
#include "os/job_queue.h"
#include "platform/picture_files.h"
#include "render/kernels/kernels.h"
#include "scene/lighting.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/qor_light_source.h"
#include "scene/rotation.h"
#include "tests/dice.h"
#include "wall.h"

#include <gtest/gtest.h>

#include <sstream>

namespace qorin {
namespace {

constexpr PictureSize Size{203, 151}; // so that tiles and cells end beyond it

class SunnyShop {
public:
    explicit SunnyShop(std::uint32_t seed);

    void note(std::string_view word) { notes_ += ' ' + std::string(word); }

    QorColor* addColor(float darkest = 0.2f)
    {
        QorColor& color = universe.colors.add("Colour");
        color.setRGB({dice.between(darkest, 1), dice.between(darkest, 1), dice.between(darkest, 1)});
        return &color;
    }

    QorMaterial& addPaint();
    QorMaterial& addGlass();

    QorObject& addObject(QorShape* shape)
    {
        QorObject& object = universe.objects.add("Thing");
        object.setShape(shape);
        return object;
    }
    // One mesh of several boxes.
    QorObject& addBoxes(const std::vector<Box3>& boxes);

    SO& place(QorObject& object, const Vect3& position, const Vect3& scales = {1, 1, 1})
    {
        SO& placed = *scene->createSO(&object);
        placed.setPosition(position);
        placed.setScales(scales);
        placed.setMaterial(paints[dice.below(static_cast<std::uint32_t>(paints.size()))]);
        things.push_back(&placed);
        return placed;
    }
    // Its lowest point is the position.
    SO& stand(QorObject& object, const Vect3& position, const Vect3& size)
    {
        return place(object, position + Vect3{0, 0, size.z / 2}, size);
    }
    void turn(SO& thing)
    {
        thing.setOrientation({dice.between(0, TwoPi), dice.between(-1.5f, 1.5f), dice.between(-1.5f, 1.5f)});
    }
    Vect3 somewhere(float low, float high)
    {
        return {dice.between(-1.2f, 1.2f), dice.between(-1.2f, 1.2f), dice.between(low, high)};
    }

    // What may happen to a scene between two frames.
    std::string_view change();

    Picture24 draw(Renderer& renderer, int times = 1)
    {
        finishUniverseLoad(universe);
        Picture24 picture({Size.width * times, Size.height * times});
        renderer.draw(request, picture);
        return picture;
    }
    Picture24 draw()
    {
        Renderer renderer;
        return draw(renderer);
    }

    std::string describe() const { return "seed " + std::to_string(seed_) + ':' + notes_; }

    Dice dice;
    QorUniverse universe;
    QorObject* scene = &universe.objects.add("Scene");
    std::vector<QorMaterial*> paints;
    std::vector<SO*> things;
    // Of size 1 around the origin.
    QorObject *box, *can, *drum, *ball, *board;
    VisuParamsAttributes camera;
    GammaTable tones;
    FrameRequest request;
    bool isEndless = false; // then suns are far away, and rounding counts for more

private:
    void addSun(float share);
    void addLamp();
    void chooseCamera();
    void chooseFrame();

    const std::uint32_t seed_;
    std::string notes_;
};

struct Part {
    std::string_view name;
    void (*add)(SunnyShop& shop);
};

// What stands on a floor at the height of 0, or floats above it.
const Part Parts[] = {
    {"shelf", // each box stands on a board, and many touch the next one
     [](SunnyShop& s) {
         const Vect3 corner = s.somewhere(0, 0.3f);
         for (int level = 0; level < 3; ++level) {
             const Vect3 low = corner + Vect3{0, 0, 0.6f * static_cast<float>(level)};
             s.stand(*s.board, low + Vect3{0, 0.6f, -0.03f}, {0.5f, 1.2f, 0.03f});
             float y = 0;
             while (y < 1) {
                 const float width = s.dice.between(0.1f, 0.3f);
                 QorObject& thing = s.dice.below(3) ? *s.box : s.dice.below(2) ? *s.can : *s.drum;
                 s.stand(thing, low + Vect3{0, y + width / 2, 0}, {width, width, s.dice.between(0.2f, 0.5f)});
                 y += width + (s.dice.below(2) ? 0 : 0.03f);
             }
         }
     }},
    {"rack", // one mesh that throws shadows on itself
     [](SunnyShop& s) {
         QorObject& rack = s.addBoxes({{{-0.5f, -0.5f, 0}, {-0.47f, 0.5f, 1.5f}},
                                       {{-0.47f, -0.5f, 0}, {0, -0.47f, 1.5f}},
                                       {{-0.47f, 0.47f, 0}, {0, 0.5f, 1.5f}},
                                       {{-0.47f, -0.47f, 0.2f}, {0, 0.47f, 0.24f}},
                                       {{-0.47f, -0.47f, 0.8f}, {0, 0.47f, 0.84f}},
                                       {{-0.47f, -0.47f, 1.4f}, {0, 0.47f, 1.5f}}});
         s.place(rack, s.somewhere(0, 0)).setOrientation({s.dice.between(0, TwoPi), 0, 0});
     }},
    {"posts",
     [](SunnyShop& s) {
         for (int i = 0; i < 5; ++i) {
             const float width = s.dice.between(0.005f, 0.06f);
             s.stand(s.dice.below(2) ? *s.box : *s.drum, s.somewhere(0, 0),
                     {width, width, s.dice.between(0.5f, 2)});
         }
     }},
    {"basket",
     [](SunnyShop& s) {
         std::vector<Box3> wires;
         const float half = s.dice.between(0.002f, 0.01f);
         for (int i = -5; i <= 5; ++i) {
             const float p = 0.08f * static_cast<float>(i);
             for (const float side : {-0.4f, 0.4f}) {
                 wires.push_back({{p - half, side - half, 0}, {p + half, side + half, 0.5f}});
                 wires.push_back({{side - half, p - half, 0}, {side + half, p + half, 0.5f}});
             }
             wires.push_back({{p - half, -0.4f, 0}, {p + half, 0.4f, 2 * half}});
         }
         for (const float z : {0.2f, 0.48f}) {
             for (const float side : {-0.4f, 0.4f}) {
                 wires.push_back({{-0.4f, side - half, z - half}, {0.4f, side + half, z + half}});
                 wires.push_back({{side - half, -0.4f, z - half}, {side + half, 0.4f, z + half}});
             }
         }
         s.place(s.addBoxes(wires), s.somewhere(0, 0.5f)).setOrientation({s.dice.between(0, TwoPi), 0, 0});
     }},
    {"heap", // of things that go through each other
     [](SunnyShop& s) {
         QorObject* const kinds[]{s.box, s.can, s.drum, s.ball, s.board};
         const Vect3 middle = s.somewhere(0, 0.5f);
         for (int i = 0; i < 8; ++i)
             s.turn(s.place(*kinds[s.dice.below(5)],
                            middle + Vect3{s.dice.between(-0.6f, 0.6f), s.dice.between(-0.6f, 0.6f),
                                           s.dice.between(0, 0.6f)},
                            {s.dice.between(0.1f, 0.6f), s.dice.between(0.1f, 0.6f),
                             s.dice.below(7) ? s.dice.between(0.1f, 0.6f) : -0.4f}));
     }},
    {"air",
     [](SunnyShop& s) {
         for (int i = 0; i < 4; ++i)
             s.turn(s.place(s.dice.below(2) ? *s.box : *s.ball, s.somewhere(0.8f, 2.5f),
                            {s.dice.between(0.05f, 0.5f), s.dice.between(0.05f, 0.5f), 0.2f}));
     }},
    {"crumbs",
     [](SunnyShop& s) {
         for (int i = 0; i < 12; ++i)
             s.stand(*s.box, s.somewhere(0, 0), {0.03f, s.dice.between(0.01f, 0.08f), 0.05f});
     }},
    {"sheet", // seen and lit from both sides
     [](SunnyShop& s) {
         constexpr Vect3 Points[] = {
             {-0.5f, -0.5f, 0}, {0.5f, -0.5f, 0.1f}, {0.5f, 0.5f, 0}, {-0.5f, 0.5f, 0}};
         constexpr FaceRow Faces[] = {{0, 1, 2, 3}};
         QorShape& shape = buildMeshShape(s.universe, "Sheet", {Points, Faces});
         shape.setTwoSided(true);
         s.turn(s.place(s.addObject(&shape), s.somewhere(0.5f, 1.5f)));
     }},
    {"pane",
     [](SunnyShop& s) {
         SO& pane = s.stand(*s.board, s.somewhere(0, 0), {0.03f, s.dice.between(0.5f, 2), 1.2f});
         pane.setOrientation({s.dice.between(0, TwoPi), 0, 0});
         pane.setMaterial(&s.addGlass());
     }},
    {"mirror",
     [](SunnyShop& s) {
         SO& mirror = s.stand(*s.board, s.somewhere(0, 0.2f), {0.1f, 0.8f, 1});
         mirror.setOrientation({s.dice.between(0, TwoPi), 0, 0});
         QorMaterial& silver = s.addPaint();
         silver.setReflection(0.7f);
         silver.setReflectionMap(&addPicture(s.universe, {32, 32}, [](int x, int y) {
             return Pixel24::rgb(static_cast<std::uint8_t>(100 + 3 * x),
                                 static_cast<std::uint8_t>(100 + 3 * y), 150);
         }));
         mirror.setMaterial(&silver);
     }},
};

// A floor of one face, or of many.
const Part Floors[] = {
    {"floor",
     [](SunnyShop& s) {
         s.stand(*s.board, {0, 0, -0.1f}, {6, 6, 0.1f});
     }},
    {"endless",
     [](SunnyShop& s) {
         s.isEndless = true;
         s.stand(*s.board, {0, 0, -0.1f}, {200, 200, 0.1f});
     }},
    {"tiles",
     [](SunnyShop& s) {
         constexpr std::uint32_t Across = 24;
         std::vector<Vect3> points;
         std::vector<FaceRow> faces;
         for (std::uint32_t i = 0; i <= Across; ++i)
             for (std::uint32_t j = 0; j <= Across; ++j)
                 points.push_back({static_cast<float>(i) / 4 - 3, static_cast<float>(j) / 4 - 3, 0});
         for (std::uint32_t i = 0; i < Across; ++i)
             for (std::uint32_t j = 0; j < Across; ++j) {
                 const std::uint32_t corner = i * (Across + 1) + j;
                 faces.push_back({corner, corner + Across + 1, corner + Across + 2, corner + 1});
             }
         s.place(s.addObject(&buildMeshShape(s.universe, "Tiles", {points, faces})), {});
     }},
    {"no-floor", [](SunnyShop&) {}},
};

SunnyShop::SunnyShop(std::uint32_t seed) : dice(seed), seed_(seed)
{
    for (int i = 0; i < 6; ++i)
        paints.push_back(&addPaint());
    box = &addBoxes({{{-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}}});
    board = box;
    const PointList canOutline{{0, 0}, {0.45f, 0}, {0.5f, 0.05f}, {0.5f, 0.95f}, {0.45f, 1}, {0, 1}},
        drumOutline{{0, 0}, {0.5f, 0}, {0.5f, 1}, {0, 1}};
    can = &addObject(buildRevolvedShape(universe, {canOutline, 24, TwoPi, 0.8f, true}));
    drum = &addObject(buildRevolvedShape(universe, {drumOutline, 6, TwoPi, {}, true}));
    ball = &addObject(buildSphereShape(universe, 0.5f, 12, 1.0f));

    const Part& floor = Floors[dice.below(std::size(Floors))];
    note(floor.name);
    floor.add(*this);
    for (std::uint32_t i = 3 + dice.below(5); i > 0; --i) {
        const Part& part = Parts[dice.below(std::size(Parts))];
        note(part.name);
        part.add(*this);
    }
    for (SO* const thing : things)
        thing->setSelected(dice.below(15) == 0);

    RealLighting& lighting = universe.realLighting;
    lighting.setAmbientIntensity(dice.between(0, 0.5f));
    const std::uint32_t sunCount = 1 + dice.below(3);
    for (std::uint32_t i = 0; i < sunCount; ++i)
        addSun(1 / static_cast<float>(sunCount));
    if (dice.below(6) == 0)
        addLamp();
    if (dice.below(8) == 0) {
        note("fog");
        lighting.setFog(true);
        lighting.setFogDistance(dice.between(10, 50));
        lighting.setFogColor(addColor());
    }
    chooseCamera();
    chooseFrame();
}

QorMaterial& SunnyShop::addPaint()
{
    QorMaterial& paint = universe.materials.add("Paint");
    paint.setColor(QorMaterial::Diffuse, addColor());
    if (dice.below(3) == 0) {
        paint.setSpecular(0.6f);
        paint.setRoughness(toRadians(dice.between(4, 20)));
    }
    if (dice.below(3) == 0) {
        // Refined frames read a picture only once for a pixel, so it has to be soft.
        const auto wave = [](int i) {
            return static_cast<std::uint8_t>(180 + 10 * std::sin(TwoPi * static_cast<float>(i) / 64));
        };
        const auto paintWaves = [&](int x, int y) { return Pixel24::rgb(wave(x), wave(y), 170); };
        paint.setPicture(QorMaterial::Texture, &addPicture(universe, {64, 64}, paintWaves));
        paint.setProjected(QorMaterial::Texture, false);
    }
    return paint;
}

QorMaterial& SunnyShop::addGlass()
{
    QorMaterial& glass = universe.materials.add("Glass");
    glass.setColor(QorMaterial::Diffuse, addColor());
    glass.setTransparency(dice.between(0.3f, 0.9f));
    glass.setEdgesTransparency(dice.between(0, 1));
    return glass;
}

QorObject& SunnyShop::addBoxes(const std::vector<Box3>& boxes)
{
    std::vector<Vect3> points;
    std::vector<Vect2> texCoords;
    std::vector<FaceRow> faces;
    for (const Box3& sides : boxes) {
        const std::array<Vect3, 8> corners = sides.corners();
        for (const FaceRow& row : BoxFaces) {
            const auto first = static_cast<std::uint32_t>(points.size());
            faces.push_back({first, first + 1, first + 2, first + 3});
            for (const std::uint32_t corner : row)
                points.push_back(corners[corner]);
            texCoords.insert(texCoords.end(), {{0, 0}, {1, 0}, {1, 1}, {0, 1}});
        }
    }
    return addObject(&buildMeshShape(universe, "Boxes", {points, faces, {}, texCoords}));
}

void SunnyShop::addSun(float share)
{
    QorRealDirLight& sun = universe.realLighting.addLight();
    const float around = dice.between(0, TwoPi);
    // High, in line with a side of most boxes, or so flat that shadows are longer than the shop.
    constexpr float Heights[] = {2, 1, 0.5f, 0.1f, 0.01f, -0.3f};
    const float height = Heights[dice.below(std::size(Heights))];
    sun.setSunDirection(dice.below(6) ? Vect3{std::cos(around), std::sin(around), height}
                                      : Vect3{1, 0, height});
    sun.setCastShadows(dice.below(8));
    sun.setIntensity(dice.below(5) ? share * dice.between(0.7f, 1.3f) : dice.between(0, 2.5f));
    sun.setDistance(dice.between(0, 1));
    sun.setAperture(dice.between(0.1f, 1));
    if (dice.below(4) == 0)
        sun.setSoftening(dice.between(0, 1));
    if (dice.below(3) == 0)
        sun.setColor(addColor());
    std::ostringstream words;
    words.precision(2);
    words << (sun.castsShadows() ? "sun(" : "plain-sun(") << sun.getSunDirection().x << ' '
          << sun.getSunDirection().y << ' ' << height << " x" << sun.getIntensity();
    if (sun.getSoftening() > 0)
        words << " soft " << sun.getSoftening();
    note(words.str() + ')');
}

void SunnyShop::addLamp()
{
    note("lamp");
    QorLightSource& lamp = universe.lightSources.add("Lamp");
    lamp.setCastShadows(dice.below(2));
    lamp.setIntensity(0.7f);
    QorObject& fitting = universe.objects.add("Lamp");
    fitting.setLightSource(&lamp);
    scene->createSO(&fitting)->setPosition(somewhere(1, 3));
}

void SunnyShop::chooseCamera()
{
    const float around = dice.between(0, TwoPi), height = dice.between(0.05f, 1.2f),
                distance = dice.between(2, 6);
    const Vect3 target{0, 0, 0.6f};
    camera.setPosition(target + Vect3{std::cos(around) * std::cos(height),
                                      std::sin(around) * std::cos(height), std::sin(height)} *
                                    distance);
    camera.setOrientation(directionToEuler(normalised(target - camera.getPosition())));
    if (dice.below(5) == 0) {
        note("parallel");
        camera.setPerspective(false);
        camera.setViewWidth(dice.between(3, 7));
    }
    if (dice.below(10) == 0) {
        note("both-eyes");
        camera.setStereoMode(VisuParamsAttributes::BothEyes);
        camera.setEyesSeparation(0.0002f);
    }
}

void SunnyShop::chooseFrame()
{
    request.object = scene;
    request.camera = &camera;
    request.tones = &tones;
    request.shading = Shading::Realistic;
    request.background = {0.2f, 0.3f, 0.4f};
    request.selection.color[0] = 0.3f;
    request.isRefined = dice.below(2);
    request.antialiasing.isAdaptive = dice.below(4);
    // At any other one, the last bit may decide whether a pixel is refined.
    request.antialiasing.threshold = 0;
    note(!request.isRefined ? "plain" : request.antialiasing.isAdaptive ? "adaptive" : "four");
}

std::string_view SunnyShop::change()
{
    const auto count = static_cast<std::uint32_t>(things.size());
    SO& thing = *things[dice.below(count)];
    const std::uint32_t kind = dice.below(16);
    switch (kind) {
    case 0:
        thing.setPosition(thing.getPosition() + Vect3{0.1f, 0.05f, 0.02f});
        return "moved";
    case 1:
        turn(thing);
        return "turned";
    case 2:
        thing.setScales(thing.getScales() * 1.3f);
        return "scaled";
    case 3: {
        QorObject& object = *thing.getObject();
        object.setFlag(QorObject::Hidden, !object.hasFlag(QorObject::Hidden));
        return "hidden or shown";
    }
    case 4: {
        QorObject& object = *thing.getObject();
        object.setFlag(QorObject::NoShadows, !object.hasFlag(QorObject::NoShadows));
        return "with or without shadows";
    }
    case 5:
        if (count > 2) {
            scene->removeSO(thing);
            std::erase(things, &thing);
        }
        return "removed";
    case 6:
        place(*can, somewhere(0, 1), {0.4f, 0.4f, 0.6f});
        return "added";
    case 7:
        thing.setMaterial(&addGlass());
        return "of glass";
    case 8: {
        QorMaterial& paint = *paints[dice.below(static_cast<std::uint32_t>(paints.size()))];
        paint.setTransparency(paint.values().transparency > 0 ? 0 : 0.6f);
        return "paint changed";
    }
    case 9: {
        QorShape& shape = *thing.getObject()->getShape();
        for (ShapeVertex& vertex : shape.editVertices())
            vertex.position = vertex.position * Vect3{0.9f, 1.1f, 1};
        shape.touch();
        return "mesh changed";
    }
    case 10:
        thing.setObject(dice.below(2) ? ball : box);
        return "shows another";
    case 11:
        universe.realLighting.getLights().begin()->setSunDirection({dice.between(-1, 1), 1, 0.7f});
        return "sun moved";
    case 12: {
        QorRealDirLight& sun = *universe.realLighting.getLights().begin();
        sun.setCastShadows(!sun.castsShadows());
        return "sun with or without shadows";
    }
    case 13:
        request.isRefined = !request.isRefined;
        return "refined or not";
    case 14:
        thing.setSelected(!thing.isSelected());
        return "selected or not";
    default:
        camera.setPosition(camera.getPosition() * 0.95f);
        return "walked";
    }
}

int levelsBetween(Pixel24 a, Pixel24 b)
{
    return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
}

// Where two pictures of one size differ by more than some levels.
struct Difference {
    Difference(const Picture24& a, const Picture24& b, int most)
    {
        for (int y = 0; y < Size.height; ++y) {
            for (int x = 0; x < Size.width; ++x) {
                const int levels = levelsBetween(a.getPixel({x, y}), b.getPixel({x, y}));
                if (levels > most)
                    places.push_back({x, y});
                if (levels > worst) {
                    worst = levels;
                    worstPlace = {x, y};
                }
            }
        }
    }

    // Whether any of these places is beside two others.
    bool haveGroups() const
    {
        return std::ranges::any_of(places, [&](PicturePoint a) {
            return std::ranges::count_if(places, [&](PicturePoint b) {
                       return std::abs(a.x - b.x) <= 1 && std::abs(a.y - b.y) <= 1;
                   }) > 2;
        });
    }

    std::vector<PicturePoint> places;
    int worst = 0;
    PicturePoint worstPlace{};
};

// The pixels of a picture that is larger by a number of times, averaged.
Picture24 shrink(const Picture24& large, int times)
{
    Picture24 small(Size);
    for (int y = 0; y < Size.height; ++y) {
        for (int x = 0; x < Size.width; ++x) {
            int red = 0, green = 0, blue = 0;
            for (int i = 0; i < times * times; ++i) {
                const Pixel24 pixel = large.getPixel({x * times + i % times, y * times + i / times});
                red += pixel.red;
                green += pixel.green;
                blue += pixel.blue;
            }
            const auto mean = [&](int sum) { return static_cast<std::uint8_t>(sum / (times * times)); };
            small.setPixel({x, y}, Pixel24::rgb(mean(red), mean(green), mean(blue)));
        }
    }
    return small;
}

// Says where two pictures differ, and writes both and what is between them if somebody wants to see it.
std::string explain(const SunnyShop& shop, const Picture24& seen, const Picture24& expected,
                    const Picture24* exact = nullptr)
{
    const Difference difference(seen, expected, 0);
    const PicturePoint place = difference.worstPlace;
    const auto write = [](std::ostream& out, Pixel24 color) {
        out << static_cast<int>(color.red) << ' ' << static_cast<int>(color.green) << ' '
            << static_cast<int>(color.blue);
    };
    std::ostringstream text;
    text << shop.describe() << "\nworst at " << place.x << ' ' << Size.height - 1 - place.y
         << " from the upper left: ";
    write(text, seen.getPixel(place));
    text << " in place of ";
    write(text, expected.getPixel(place));
    text << "; " << difference.places.size() << " pixels differ\n";
    if (const char* const folder = std::getenv("QORIN_SUNNY_PICTURES")) {
        Picture24 between(Size);
        for (int y = 0; y < Size.height; ++y) {
            for (int x = 0; x < Size.width; ++x) {
                const int levels = levelsBetween(seen.getPixel({x, y}), expected.getPixel({x, y}));
                const auto bright = static_cast<std::uint8_t>(levels ? std::min(255, 60 + 4 * levels) : 0);
                between.setPixel({x, y}, Pixel24::rgb(bright, bright, bright));
            }
        }
        const std::string start =
            std::string(folder) + '/' + std::to_string(std::hash<std::string>()(shop.describe()) % 100000);
        const auto save = [&](const Picture24& picture, const char* end) {
            savePicture(picture.pixels(), start + end, ImageFormat::Png, 100);
        };
        save(seen, "-seen.png");
        save(expected, "-expected.png");
        save(between, "-between.png");
        if (exact)
            save(*exact, "-exact.png");
    }
    return text.str();
}

// Calls a function for each shop of this run.
template <class Visit>
void visitShops(std::uint32_t count, Visit visit)
{
    const std::uint32_t first = numberFromOutside("QORIN_SUNNY_SEED", 0);
    count = numberFromOutside("QORIN_SUNNY_COUNT", count);
    for (std::uint32_t seed = first; seed < first + count; ++seed)
        visit(seed);
}

TEST(SunnyShopsTest, LookAsWithoutPlainFaces)
{
    visitShops(100, [](std::uint32_t seed) {
        SunnyShop shop(seed);
        const Picture24 fast = shop.draw();
        shop.request.hasPlainFaces = false;
        const Picture24 general = shop.draw();
        if (!shop.request.isRefined) {
            // The last bit may decide whether a pixel at the very edge of a shadow lies in it.
            const Difference difference(fast, general, 2);
            EXPECT_TRUE(difference.places.size() <= (shop.isEndless ? 30 : 3) && !difference.haveGroups())
                << explain(shop, fast, general);
            return;
        }
        const Difference difference(fast, general, shop.request.antialiasing.isAdaptive ? 5 : 3);
        if (difference.places.empty())
            return;
        // Then these are edges, which each way smooths as it can.
        constexpr int Times = 8;
        shop.request.isRefined = false;
        shop.camera.setScale(Times); // without perspective, a larger picture only shows more
        Renderer renderer;
        const Picture24 exact = shrink(shop.draw(renderer, Times), Times);
        int wrong = 0, generallyWrong = 0;
        for (const PicturePoint place : difference.places) {
            wrong += levelsBetween(fast.getPixel(place), exact.getPixel(place));
            generallyWrong += levelsBetween(general.getPixel(place), exact.getPixel(place));
        }
        // Both guess what lies between samples, and now and then one is luckier.
        EXPECT_LE(wrong, generallyWrong + generallyWrong / 2 + 50) << explain(shop, fast, general, &exact);
    });
}

TEST(SunnyShopsTest, LookTheSameOnAllProcessorsWithAnyWorkers)
{
    constexpr std::uint32_t AtOnce = 20;
    std::vector<std::unique_ptr<SunnyShop>> shops;
    std::vector<Picture24> pictures;
    visitShops(100, [&](std::uint32_t seed) {
        shops.push_back(std::make_unique<SunnyShop>(seed));
        SunnyShop& shop = *shops.back();
        pictures.push_back(shop.draw());
        allowVectorExtensions(false);
        const Picture24 baseline = shop.draw();
        allowVectorExtensions(true);
        EXPECT_TRUE(Difference(baseline, pictures.back(), 0).places.empty())
            << "without vector extensions: " << explain(shop, baseline, pictures.back());
        if (shops.size() < AtOnce)
            return;
        // Each has been drawn by all workers, and is now by one or two.
        std::vector<Picture24> together(AtOnce, Picture24(Size));
        JobQueue::forEach(AtOnce, [&](int i, int) {
            Renderer renderer;
            const auto index = static_cast<std::size_t>(i);
            renderer.draw(shops[index]->request, together[index]);
        });
        for (std::size_t i = 0; i < AtOnce; ++i)
            EXPECT_TRUE(Difference(together[i], pictures[i], 0).places.empty())
                << "by few workers: " << explain(*shops[i], together[i], pictures[i]);
        shops.clear();
        pictures.clear();
    });
}

// What a renderer keeps from one frame to the next, of this scene or another one, is never out of date.
TEST(SunnyShopsTest, LookTheSameInAnOldRenderer)
{
    Renderer old;
    Picture24 picture(Size);
    visitShops(40, [&](std::uint32_t seed) {
        SunnyShop shop(seed);
        for (int i = 0; i < 8; ++i) {
            finishUniverseLoad(shop.universe);
            old.draw(shop.request, picture);
            const Picture24 expected = shop.draw();
            ASSERT_TRUE(Difference(picture, expected, 0).places.empty()) << explain(shop, picture, expected);
            shop.note(shop.change());
        }
    });
}

} // namespace
} // namespace qorin
