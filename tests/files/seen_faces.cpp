#include "tests/files/seen_faces.h"

#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace qorin {

namespace {

// All that an object shows, at any depth.
void collect(const QorObject& object, const Mat4& place, const QorMaterial* material, SampleFaces& faces)
{
    if (const QorShape* const mesh = object.getShape())
        for (const ShapeFace& face : mesh->getFaces()) {
            SampleFace& seen = faces.emplace_back(material ? material->getName() : "");
            for (const std::uint32_t corner : face.corners()) {
                const ShapeVertex& vertex = mesh->getVertices()[corner];
                seen.corners.push_back(vertex.position * place);
                if (vertex.texCoord)
                    seen.texCoords.push_back(*vertex.texCoord);
            }
        }
    if (object.getLightSource())
        return;
    for (const SO& instance : object.getSOs())
        collect(*instance.getObject(), instance.getMatrix() * place,
                instance.getMaterial() ? instance.getMaterial() : material, faces);
}

// Whichever corner comes first.
bool isSameFace(const SampleFace& a, const SampleFace& b, float tolerance)
{
    const std::size_t count = a.corners.size();
    if (a.material != b.material || count != b.corners.size() || a.texCoords.size() != b.texCoords.size())
        return false;
    const auto matchesFrom = [&](std::size_t first) {
        for (std::size_t i = 0; i < count; ++i) {
            const std::size_t other = (first + i) % count;
            if (!vectorsNear(a.corners[i], b.corners[other], tolerance) ||
                (!a.texCoords.empty() && length(a.texCoords[i] - b.texCoords[other]) > 1e-5f))
                return false;
        }
        return true;
    };
    for (std::size_t first = 0; first < count; ++first)
        if (matchesFrom(first))
            return true;
    return false;
}

Str textOf(const SampleFaces& faces)
{
    Str text;
    for (const SampleFace& face : faces) {
        text += "\n  " + face.material + ':';
        for (const Vect3& corner : face.corners)
            text += " (" + floatToText(corner.x) + ", " + floatToText(corner.y) + ", " +
                    floatToText(corner.z) + ')';
    }
    return text;
}

} // namespace

SampleFaces facesOf(const QorUniverse& scene)
{
    SampleFaces faces;
    collect(*scene.firstTopObject(), {}, nullptr, faces);
    return faces;
}

void expectSameFaces(SampleFaces seen, const SampleFaces& wanted, float tolerance)
{
    SampleFaces missing;
    for (const SampleFace& face : wanted) {
        const auto found = std::ranges::find_if(
            seen, [&](const SampleFace& other) { return isSameFace(face, other, tolerance); });
        if (found == seen.end())
            missing.push_back(face);
        else
            seen.erase(found);
    }
    EXPECT_TRUE(missing.empty()) << "These are missing:" << textOf(missing);
    EXPECT_TRUE(seen.empty()) << "Nobody has drawn these:" << textOf(seen);
}

} // namespace qorin
