// A universe with what most tests of objects need: a unit box to be shown, and instances of it.
#pragma once

#include "core/value_text.h"
#include "scene/mesh/mesh_shapes.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

namespace qorin {

class SceneTest : public testing::Test {
protected:
    // A box from -1 to 1 on each axis, as six quads.
    QorShape& addBox(const char* name)
    {
        return buildMeshShape(universe, name, {UnitBox.corners(), BoxFaces});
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
