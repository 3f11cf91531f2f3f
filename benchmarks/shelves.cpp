#include "shelves.h"

#include "core/angles.h"
#include "scene/lighting.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/mesh/revolved_shape.h"
#include "scene/mesh/smoothing.h"
#include "scene/preparation.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/rotation.h"

#include <random>

namespace qorin {

namespace {

constexpr int ProductTextures = 16, PlainTexture = ProductTextures, TextureSize = 256;

// The front of a product: its brand's colour, a label with letters, a bar code.
std::unique_ptr<TruePicture> drawFront(int layer)
{
    auto picture = std::make_unique<TruePicture>(PictureSize{TextureSize, TextureSize});
    const PixelView pixels = picture->pixels();
    for (int y = 0; y < TextureSize; ++y) {
        for (int x = 0; x < TextureSize; ++x) {
            const float distance =
                std::hypot(static_cast<float>(x - 128) / 100, static_cast<float>(y - 150) / 60);
            const bool barcode = y > 20 && y < 60 && x > 150 && x < 230 && (x * (layer + 3) / 7) % 3 == 0;
            const bool letters = distance < 0.8f && y % 24 < 12 && (x / 6 * 7 + y / 24 * 5 + layer) % 4 != 0;
            for (int channel = 0; channel < 3; ++channel) {
                const float brand = 0.5f + 0.45f * std::cos(2.1f * static_cast<float>(channel) +
                                                            2.4f * static_cast<float>(layer));
                const float light = barcode || letters ? 0.1f
                                    : distance < 1
                                        ? 0.95f
                                        : brand * (0.7f + 0.3f * static_cast<float>(y) / TextureSize);
                pixels.row(y)[3 * x + 2 - channel] = static_cast<std::uint8_t>(light * 255);
            }
        }
    }
    picture->wrapBorder();
    return picture;
}

// A cube from 0 to 1. Its front shows the whole texture, the other faces the colour of the texture's corner.
QorShape& buildProductBox(QorUniverse& universe)
{
    QorShape& shape = universe.shapes.add("Box");
    const std::array<Vect3, 8> corners = Box3{{}, {1, 1, 1}}.corners();
    constexpr Vect2 Front[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (const FaceRow& row : BoxFaces) {
        ShapeFace& face = shape.editFaces().emplace_back();
        for (std::size_t corner = 0; corner < row.size(); ++corner) {
            face.addVertex(static_cast<std::uint32_t>(shape.getVertices().size()));
            const bool isFront = &row == &BoxFaces[0];
            shape.editVertices().push_back({corners[row[corner]], isFront ? Front[corner] : Vect2(), {}});
        }
    }
    shape.touch();
    return shape;
}

QorShape& buildProductBall(QorUniverse& universe, std::optional<float> smoothingAngle)
{
    QorShape& ball = *buildSphereShape(universe, 0.5f, 29, smoothingAngle);
    ball.translate({0.5f, 0.5f, 0.5f});
    return ball;
}

// A sphere with dents.
QorShape& buildBlob(QorUniverse& universe)
{
    constexpr int Columns = 448, Rows = 224;
    const auto surface = [](int column, int row) {
        const float longitude = TwoPi * static_cast<float>(column) / Columns,
                    latitude = Pi * static_cast<float>(row) / Rows;
        const Vect3 p{std::sin(latitude) * std::cos(longitude), std::sin(latitude) * std::sin(longitude),
                      -std::cos(latitude)};
        return p * (1 + 0.06f * std::sin(9 * p.y) * std::sin(8 * p.z) * std::sin(7 * p.x + 1) +
                    0.01f * std::sin(40 * p.y) * std::sin(40 * p.z));
    };
    QorShape& shape = universe.shapes.add("Blob");
    for (int row = 0; row <= Rows; ++row)
        for (int column = 0; column <= Columns; ++column)
            shape.addVertex(surface(column % Columns, row));
    for (std::uint32_t row = 0; row < Rows; ++row) {
        for (std::uint32_t column = 0; column < Columns; ++column) {
            const std::uint32_t a = row * (Columns + 1) + column, b = a + 1, c = b + Columns + 1,
                                d = a + Columns + 1;
            shape.addFace(std::array{a, b, c});
            shape.addFace(std::array{a, c, d});
        }
    }
    shape.touch();
    return shape;
}

// Places bays of 1 x 2 metres with five shelves, each with so many products side by side and two behind each
// other.
class BayBuilder {
public:
    BayBuilder(QorObject& scene, QorObject& board, QorObject& product)
        : scene_(scene),
          board_(board),
          product_(product)
    {
        QorUniverse& universe = *scene.getUniverse();
        for (int layer = 0; layer <= PlainTexture; ++layer) {
            QorMaterial& material = universe.materials.add("Product");
            material.setDiffuse(0.65f);
            material.setSpecular(0.3f);
            material.setRoughness(toRadians(11.884f));
            if (layer == PlainTexture) {
                QorColor& grey = universe.colors.add("Grey");
                grey.setRGB({0.75f, 0.75f, 0.75f});
                material.setColor(QorMaterial::Diffuse, &grey);
            } else {
                QorPicture& picture = universe.pictures.add("Front");
                picture.setPicture(drawFront(layer));
                material.setPicture(QorMaterial::Texture, &picture);
                material.setProjected(QorMaterial::Texture, false);
            }
            materials_.push_back(&material);
        }
    }

    void add(const Vect3& corner, float turn, int columns)
    {
        constexpr float Depth = 0.5f, Board = 0.03f;
        corner_ = corner;
        turn_ = turn;
        addBox(board_, {0, 0, 0}, {0.02f, 1, 2}, PlainTexture);
        addBox(board_, {0.02f, 0, 0}, {Depth - 0.02f, 0.02f, 2}, PlainTexture);
        addBox(board_, {0.02f, 0.98f, 0}, {Depth - 0.02f, 0.02f, 2}, PlainTexture);
        for (int shelf = 0; shelf < 5; ++shelf) {
            const float z = 0.1f + 0.38f * static_cast<float>(shelf);
            addBox(board_, {0.02f, 0.02f, z}, {Depth - 0.02f, 0.96f, Board}, PlainTexture);
            for (int column = 0; column < columns; ++column) {
                const float slot = 0.96f / static_cast<float>(columns),
                            y = 0.02f + slot * static_cast<float>(column);
                const float width = slot * random(0.80f, 0.97f), height = random(0.18f, 0.32f),
                            depth = random(0.15f, 0.22f);
                const int texture = static_cast<int>(random(0, ProductTextures));
                for (const float x : {0.03f, 0.26f})
                    addBox(product_, {x, y, z + Board}, {depth, width, height}, texture);
            }
        }
    }

private:
    float random(float from, float to)
    {
        return from + (to - from) * (static_cast<float>(engine_()) / 4294967296.f);
    }

    void addBox(QorObject& object, const Vect3& corner, const Vect3& size, int texture)
    {
        SO& instance = *scene_.createSO(&object);
        instance.setOrientation({turn_, 0, 0});
        instance.setPosition(corner_ + corner * eulerToFrameMatrix({turn_, 0, 0}));
        instance.setScales(size);
        instance.setMaterial(materials_[static_cast<std::size_t>(texture)]);
    }

    QorObject &scene_, &board_, &product_;
    std::vector<QorMaterial*> materials_;
    Vect3 corner_;
    float turn_ = 0;
    std::mt19937 engine_;
};

// Rows of bays that run away from the viewer, each two facing one another across an aisle.
void addAisles(BayBuilder& builder, int aisles, int baysInRow)
{
    constexpr float Pitch = 3;
    for (int aisle = 0; aisle < aisles; ++aisle) {
        const float middle = Pitch * (static_cast<float>(aisle) - static_cast<float>(aisles - 1) / 2);
        for (int bay = 0; bay < baysInRow; ++bay) {
            const auto x = static_cast<float>(-bay);
            builder.add({x, middle - Pitch / 2, 0}, Pi / 2, 10);
            builder.add({x - 1, middle + Pitch / 2, 0}, -Pi / 2, 10);
        }
    }
}

} // namespace

Shelves::Shelves(Kind kind) : scene(&universe.objects.add("Scene"))
{
    QorObject& box = universe.objects.add("Box");
    box.setShape(&buildProductBox(universe));
    QorObject* product = &box;
    if (kind == RoundShop || kind == RoundStore || kind == SmoothShop) {
        product = &universe.objects.add("Ball");
        product->setShape(
            &buildProductBall(universe, kind == SmoothShop ? std::optional(1.0f) : std::nullopt));
    }
    BayBuilder builder(*scene, box, *product);
    switch (kind) {
    case Bay:
        builder.add({}, 0, 6);
        eye = {2.9f, 0.5f, 1.6f};
        target = {0.25f, 0.5f, 0.9f};
        break;
    case Shop:
    case RoundShop:
    case SmoothShop:
        addAisles(builder, 1, 10);
        eye = {0.9f, 0.7f, 1.6f};
        target = {-2.4f, -1.4f, 1};
        break;
    case Store:
    case RoundStore:
        addAisles(builder, 5, 20);
        eye = {2.5f, 0.4f, 1.6f};
        target = {-3, -2, 1.1f};
        break;
    case Mesh:
        QorObject& blob = universe.objects.add("Blob");
        blob.setShape(&buildBlob(universe));
        scene->createSO(&blob)->setPosition({0, 0, 1.6f});
        eye = {2.5f, 0, 1.6f};
        target = {0, 0, 1.6f};
        break;
    }
    QorDirLight& sun = universe.workLighting.addLight();
    sun.setSunDirection({0.6f, 0.4f, 0.7f});
    universe.workLighting.setAmbientIntensity(0.35f);
    finishUniverseLoad(universe);
}

VisuParamsAttributes Shelves::cameraOf(int frame) const
{
    const float angle = 0.08f * std::sin(0.1f * static_cast<float>(frame));
    const Vect3 position = target + (eye - target) * rotationZ(angle);
    VisuParamsAttributes camera;
    camera.setPosition(position);
    camera.setOrientation(directionToEuler(normalised(target - position)));
    const float halfHeight = std::tan(toRadians(25.0f));
    camera.setFieldOfView(1920, 2 * std::atan(halfHeight * 1920 / 1080));
    return camera;
}

void drawWhileTurning(benchmark::State& state, const Shelves& shelves, FrameRequest request, bool isFirst)
{
    Renderer renderer;
    Picture24 picture({1920, 1080});
    int frame = 0;
    for (auto _ : state) {
        const VisuParamsAttributes camera = shelves.cameraOf(frame++);
        request.object = shelves.scene;
        request.camera = &camera;
        if (isFirst)
            renderer.releaseMemory();
        renderer.draw(request, picture);
    }
}

} // namespace qorin
