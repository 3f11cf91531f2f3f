// What is known of some instances together with all that they show at any depth; or of an object and its
// instances.
#pragma once

#include "core/box3.h"

namespace qorin {

struct ObjectMeasures {
    // What three instances show counts three times.
    struct Counts {
        double polygons = 0, triangles = 0, quads = 0, vertices = 0;
        double pointLights = 0, directionalLights = 0;
        bool scripts = false, tooltips = false;

        void add(const Counts& other);
    };

    Counts counts;
    double weight = 0; // what an exact box would cost, in polygons

    // Around the boxes of the instances: of all, and of those that do not show a light.
    Box3 box, boxWithoutLights;

    void add(const ObjectMeasures& other);
};

} // namespace qorin
