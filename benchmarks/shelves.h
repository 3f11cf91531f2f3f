// Shelves to draw: a bay, a shop, a whole store, and one smooth surface of many triangles. Generated, and
// always the same. Metres; z points up, and the fronts of the shelves look towards x.
#pragma once

#include "render/render_frame.h"
#include "scene/camera.h"
#include "scene/qor_universe.h"

#include <benchmark/benchmark.h>

namespace qorin {

struct Shelves {
    enum Kind {
        Bay,       // 60 products in one bay, seen from the front
        Shop,      // 2,000 in 20 bays on both sides of an aisle
        Store,     // 20,000 in 200 bays, most of them hidden
        Mesh,      // 200,704 triangles
        RoundShop, // the shop and the store with products of 1,600 triangles
        RoundStore,
        SmoothShop, // the same shop without edges on its products
    };
    explicit Shelves(Kind kind);

    // Where the visitor stands in a frame: he turns a little all the time.
    VisuParamsAttributes cameraOf(int frame) const;

    QorUniverse universe;
    QorObject* scene;
    Vect3 eye, target;
};

// One frame after the other while the visitor turns, or each as the first one after a rest. The request says
// all but what is seen, and from where.
void drawWhileTurning(benchmark::State& state, const Shelves& shelves, FrameRequest request,
                      bool isFirst = false);

} // namespace qorin
