// A wall to look at: a square of 2 x 2 in the picture's plane, ten in front of a camera that looks at its
// middle. It fills the picture.
#pragma once

#include "pictures/picture24.h"
#include "render/gamma_table.h"
#include "render/render_frame.h"
#include "scene/camera.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/preparation.h"
#include "scene/qor_color.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <vector>

namespace qorin {

// `paint` answers the colour of each pixel, the lowest row first.
template <class Paint>
QorPicture& addPicture(QorUniverse& universe, PictureSize size, Paint paint)
{
    auto pixels = std::make_unique<TruePicture>(size);
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) {
            const Pixel24 color = paint(x, y);
            std::copy_n(&color.blue, 3, pixels->pixels().row(y) + 3 * x);
        }
    pixels->wrapBorder();
    QorPicture& picture = universe.pictures.add("Picture");
    picture.setPicture(std::move(pixels));
    return picture;
}

// The pixels that are not the same in two pictures of one size.
inline int countDifferences(const Picture24& a, const Picture24& b)
{
    int different = 0;
    for (int y = 0; y < a.getSize().height; ++y)
        for (int x = 0; x < a.getSize().width; ++x)
            different += a.getPixel({x, y}) != b.getPixel({x, y});
    return different;
}

class Wall {
public:
    Wall()
    {
        constexpr Vect3 Points[] = {{0, -1, -1}, {0, 1, -1}, {0, 1, 1}, {0, -1, 1}};
        constexpr FaceRow Faces[] = {{0, 1, 2, 3}};
        constexpr Vect2 TexCoords[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
        object = &buildMeshObject(universe, "Wall", {Points, Faces, {}, TexCoords});
        instance = scene->createSO(object);
        material = &universe.materials.add("Paint");
        material->setAmbient(0);
        material->setDiffuse(0);
        material->setEmissive(1);
        instance->setMaterial(material);
        camera.setPosition({10, 0, 0});
        camera.setFocalLength(2500); // of a picture 500 wide, so the wall just fills it
        request.background = {0, 0, 1};
    }

    // The middle of the picture, or another pixel of 32 x 32, the lowest row first.
    Pixel24 look(PicturePoint point = {16, 16}) { return draw().getPixel(point); }

    const Picture24& draw()
    {
        finishUniverseLoad(universe);
        request.object = scene;
        request.camera = &camera;
        request.tones = &tones;
        renderer.draw(request, picture);
        return picture;
    }

    // What the green of each pixel should be in a refined frame, the lowest row first: the mean of 64 pixels
    // of a plain one. Later frames are as plain and as large as that.
    std::vector<int> findExactGreens()
    {
        constexpr int Times = 8;
        const auto [width, height] = picture.getSize();
        request.isRefined = false;
        picture = Picture24({width * Times, height * Times});
        draw();
        std::vector<int> greens;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                int sum = 0;
                for (int i = 0; i < Times * Times; ++i)
                    sum += picture.getPixel({x * Times + i % Times, y * Times + i / Times}).green;
                greens.push_back(sum / (Times * Times));
            }
        }
        return greens;
    }

    QorUniverse universe;
    QorObject* scene = &universe.objects.add("Scene");
    QorObject* object;
    SO* instance;
    QorMaterial* material;
    VisuParamsAttributes camera;
    GammaTable tones;
    FrameRequest request;
    Renderer renderer;
    Picture24 picture{{32, 32}};
};

} // namespace qorin
