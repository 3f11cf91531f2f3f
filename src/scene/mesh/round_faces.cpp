#include "scene/mesh/round_faces.h"

#include <algorithm>
#include <cmath>

namespace qorin {

namespace {

Vect3 vectorOf(const float (&v)[3]) { return {v[0], v[1], v[2]}; }

// How much of the picture lies on a unit of length.
float densityOf(const FaceForm& form)
{
    const Vect3 u = vectorOf(form.uGrows), v = vectorOf(form.vGrows);
    return std::sqrt(dot(u, u) + dot(v, v));
}

// As long as the face is large, twice.
Vect3 normalOf(const MeshArrays& mesh, const MeshCluster& cluster, std::uint32_t face)
{
    const auto corner = [&](int i) {
        const std::uint32_t point = cluster.firstPoint + mesh.corners[i][face];
        return Vect3{mesh.x[point], mesh.y[point], mesh.z[point]};
    };
    return cross(corner(2) - corner(0), corner(3) - corner(1));
}

struct Face {
    std::uint32_t number;
    float density, area;
    Vect3 normal;
    float likeness = -1; // to the most similar one that was chosen: the cosine between the two
};

// Half of the area shows less of the picture, and half of it more.
float findUsualDensity(std::vector<Face>& faces)
{
    std::ranges::sort(faces, {}, &Face::density);
    double half = 0;
    for (const Face& face : faces)
        half += face.area / 2;
    for (const Face& face : faces)
        if ((half -= face.area) <= 0)
            return face.density;
    return 0;
}

} // namespace

std::vector<std::uint8_t> findRoundFaces(const MeshArrays& mesh, RoundForm& form)
{
    std::vector<Face> faces;
    std::uint32_t count = 0;
    for (std::uint32_t i = 0; i < mesh.clusterCount; ++i) {
        const MeshCluster& cluster = mesh.clusters[i];
        form.box.merge(cluster.box);
        count = cluster.firstFace + cluster.faceCount;
        for (std::uint32_t face = cluster.firstFace; face < count; ++face)
            if (const float density = densityOf(mesh.forms[face]);
                density > 0 && density < 1e15f && mesh.traits[face].isCurved) {
                const Vect3 normal = normalOf(mesh, cluster, face);
                faces.push_back({face, density, length(normal), normalised(normal)});
            }
    }

    // What shows much more or much less of the picture than the rest is another part of it.
    constexpr float MostDifferent = 1.5f;
    const float usual = findUsualDensity(faces);
    std::erase_if(faces, [&](const Face& face) {
        return !(face.density < usual * MostDifferent && face.density * MostDifferent > usual);
    });
    if (faces.empty())
        return {};

    // Always the one that looks to where none of the others does.
    constexpr float MostAlike = 0.7f;
    const Face* next = &faces.front();
    for (int i = 0; i < RoundForm::Count; ++i) {
        const Vect3 normal = next->normal;
        const FaceForm& own = mesh.forms[next->number];
        const float factor = usual / next->density;
        const auto keep = [i](const Vect3& v, float(&to)[3][RoundForm::Count]) {
            for (int axis = 0; axis < 3; ++axis)
                to[axis][i] = v[axis];
        };
        keep(normal, form.normals);
        keep(vectorOf(own.uGrows) * factor, form.uGrows);
        keep(vectorOf(own.vGrows) * factor, form.vGrows);
        keep({own.middleX, own.middleY, own.middleZ}, form.middles);
        for (Face& face : faces) {
            face.likeness = std::max(face.likeness, dot(face.normal, normal));
            if (face.likeness < next->likeness)
                next = &face;
        }
        if (next->likeness > MostAlike && i == 0) // a bent sheet, which may be seen from the side as a whole
            return {};
    }
    std::vector<std::uint8_t> areRound(count);
    for (const Face& face : faces)
        areRound[face.number] = 1;
    return areRound;
}

} // namespace qorin
