// A universe with what most tests of objects need: a unit box to be shown, and instances of it.
#pragma once

#include "core/value_text.h"
#include "objects/qor_object.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

namespace qorin {

class SceneTest : public testing::Test {
protected:
    // A box from -1 to 1 on each axis, as six quads.
    QorShape& addBox(const char* name)
    {
        QorShape& shape = universe.shapes.add(name);
        for (const Vect3& corner : UnitBox.corners())
            shape.editVertices().push_back({corner, {}, {}});
        for (const auto& corners : {std::array{0u, 1u, 2u, 3u},
                                    {4u, 5u, 6u, 7u},
                                    {0u, 1u, 5u, 4u},
                                    {1u, 2u, 6u, 5u},
                                    {2u, 3u, 7u, 6u},
                                    {3u, 0u, 4u, 7u}}) {
            ShapeFace face;
            for (const std::uint32_t corner : corners)
                face.addVertex(corner);
            shape.editFaces().push_back(face);
        }
        shape.touch();
        return shape;
    }

    QorObject& addObject(const char* name, QorShape* shape = nullptr)
    {
        QorObject& object = universe.objects.add(name);
        object.setShape(shape);
        return object;
    }

    static void expectNear(const Vect3& actual, const Vect3& expected, float tolerance = 1e-5f)
    {
        EXPECT_TRUE(vectorsNear(actual, expected, tolerance))
            << vector3ToText(actual) << " instead of " << vector3ToText(expected);
    }

    QorUniverse universe;
};

} // namespace qorin
