// The shadow that a box throws as a whole: one, in place of those of its sides, which overlap. It falls on
// what lies behind all sides that the light sees, and within the six edges around them.
//
//     if (BoxShadow(shape, cluster, light, receiver).enter()) // for the receiver, see caster_search.h
//         return;                                             // else its faces have to be looked at
//
// The number of a corner has a bit for each of x, y and z of the mesh that is at the high end. Across each of
// these axes there are two sides, the low one at corner 0 and the high one at corner 7:
//
//        6---------7       across x: 0 2 6 4 and 1 3 7 5
//       /|        /|       across y: 0 1 5 4 and 2 3 7 6
//      4---------5 |       across z: 0 1 3 2 and 4 5 7 6
//      | |       | |
//      | 2-------|-3       z  y
//      |/        |/        | /
//      0---------1         0---x
//
// Of both, the light sees one, or none where it stands between them. These are the low ones as it sees them:
//
//      4---5     6---4     6---4---5          4
//      | y |     | x |     | x | y |        / | \         edges around them:
//      0---1     2---0     2---0---1       6  |  5
//      | z |     | z |                     | x|y |        4 0 2 3 1 5    none across x
//      2---3     3---1                     |  0  |        1 0 4 6 2 3    none across y
//                                          | / \ |        2 0 1 5 4 6    none across z
//                                          2  z  1        1 3 2 6 4 5    all three
//                                           \   /
//                                             3
//
// Where it sees a high one, each corner changes places with the one across the box along that axis.
#pragma once

#include "render/frame_records.h"
#include "render/kernels/shadow_face.h"
#include "render/kernels/shadow_limits.h"

namespace qorin::QORIN_LEVEL {

template <class Receiver>
class BoxShadow {
public:
    BoxShadow(const PlacedShape& shape, const MeshCluster& cluster, const Vector<float>& light,
              Receiver& receiver)
        : light_(light),
          receiver_(receiver),
          firstFace_(cluster.firstFace),
          corners_(placeCorners(shape, cluster.box)),
          lowCorner_(cornerAt(0)),
          highCorner_(cornerAt(7)),
          low_(lowCorner_ - light),
          high_(highCorner_ - light)
    {
    }

    // False where the box cannot be taken as a whole.
    bool enter()
    {
        if (!findSides() || !findCrossed() || !isBroad())
            return false;
        ShadowFace face;
        if (!findEdges(face))
            return true; // no place lies between them
        const unsigned others = crossed_ & (crossed_ - 1);
        face.sides[0] = sideOf(crossed_ ? crossed_ : seen_);
        face.sides[1] = others ? sideOf(others) : face.sides[0];
        face.isBox = true;
        face.width = 0;
        lookAtHalves();
        receiver_.enter(face, 0b11, firstFace_, true);
        return true;
    }

private:
    static Vector<F8> placeCorners(const PlacedShape& shape, const Box3& box)
    {
        const Vector<F8> inMesh = findBoxCorners(box);
        const auto place = [&](int part) {
            return inMesh.x * shape.axes[0][part] +
                   (inMesh.y * shape.axes[1][part] + (inMesh.z * shape.axes[2][part] + shape.origin[part]));
        };
        return {place(0), place(1), place(2)};
    }
    Vector<float> cornerAt(int number) const
    {
        return {corners_.x[number], corners_.y[number], corners_.z[number]};
    }

    // Which of them the light sees, by the axis across which they lie. False when there are less than two.
    bool findSides()
    {
        const auto along = [](F8 v) { return __builtin_shufflevector(v, v, 1, 2, 4, 0, 0, 0, 0, 0) - v[0]; };
        const auto turn = [](F8 v) { return __builtin_shufflevector(v, v, 1, 2, 0, 0, 0, 0, 0, 0); };
        const Vector<F8> edges{along(corners_.x), along(corners_.y), along(corners_.z)};
        first_ = {turn(edges.x), turn(edges.y), turn(edges.z)};
        second_ = {turn(first_.x), turn(first_.y), turn(first_.z)};
        normal_ = cross(first_, second_);
        const F8 outwards = dot(normal_, edges) > 0.0f ? all(1) : all(-1),
                 toLow = dot(normal_, low_) * outwards, toHigh = dot(normal_, high_) * outwards;
        isHighSeen_ = toHigh < 0.0f;
        seen_ = highSeen() | (bits(toLow > 0.0f) & 7);
        distance_ = isHighSeen_ ? Vector<F8>{}.x - toHigh : toLow;
        away_ = normal_ * (isHighSeen_ ? Vector<F8>{}.x - outwards : outwards);
        return !(unseen() & (unseen() - 1));
    }
    unsigned highSeen() const { return bits(isHighSeen_) & 7; }
    unsigned unseen() const { return 7 & ~seen_; }

    // The sides behind which only some of the places lie. A shadow has room for two of them.
    bool findCrossed()
    {
        least_ = (isHighSeen_ ? dot(away_, highCorner_) : dot(away_, lowCorner_)) +
                 reach(away_) * receiver_.slack();
        crossed_ = seen_ & ~bits(receiver_.most(away_ * -1.0f) < least_ * -1.0f);
        const unsigned others = crossed_ & (crossed_ - 1),
                       turned = bits(distance_ * distance_ >
                                     dot(normal_, normal_) * (dot(low_, low_) * LeastTurned * LeastTurned));
        return !((others & (others - 1)) | (crossed_ & ~turned));
    }

    // Whether a side takes a good part of the square around it, as the light sees it.
    bool isBroad() const
    {
        const F8 size = dot(first_, first_) + dot(second_, second_) + abs(dot(first_, second_)) * 2.0f;
        const float way = dot(low_, low_);
        return seen_ & bits((size < way) &
                            (distance_ * distance_ * 4.0f > size * size * (way * LeastBroad * LeastBroad)));
    }

    // False when no place lies between them.
    bool findEdges(ShadowFace& face) const
    {
        constexpr I8 Around[]{{4, 0, 2, 3, 1, 5, 4, 4},
                              {1, 0, 4, 6, 2, 3, 1, 1},
                              {2, 0, 1, 5, 4, 6, 2, 2},
                              {1, 3, 2, 6, 4, 5, 1, 1}};
        const I8 points =
            Around[unseen() ? __builtin_ctz(unseen()) : 3] ^ static_cast<std::int32_t>(highSeen());
        const auto next = [](F8 v) { return __builtin_shufflevector(v, v, 1, 2, 3, 4, 5, 0, 6, 7); };
        const Vector<F8> from = cornersAt(points), to{next(from.x), next(from.y), next(from.z)},
                         both = from + to, edge = cross(both - light_ * 2.0f, to - from),
                         inside = edge * (dot(edge, low_ + high_) > 0.0f ? all(1) : all(-1));
        const F8 least = dot(inside, both) * 0.5f - reach(inside) * receiver_.gap();
        if (bits(receiver_.most(inside) >= least) != 0xFF)
            return false;
        alignas(32) ShadowPlane planes[8];
        toRecords({inside.x, inside.y, inside.z, least}, &planes[0].normal.x, 4);
        std::memcpy(face.edges, planes, sizeof face.edges);
        return true;
    }
    Vector<F8> cornersAt(I8 numbers) const
    {
        return {pick(corners_.x, numbers), pick(corners_.y, numbers), pick(corners_.z, numbers)};
    }

    // The first of some.
    ShadowPlane sideOf(unsigned sides) const
    {
        const int i = __builtin_ctz(sides);
        return {{away_.x[i], away_.y[i], away_.z[i]}, least_[i]};
    }

    // At the lower side and the upper one, as if they were faces. Whatever it answers: rays may pass between
    // them.
    void lookAtHalves()
    {
        Vector<F8> halves[4];
        for (int i = 0; i < 4; ++i)
            halves[i] = cornersAt(I8{0, 4, 0, 4, 0, 4, 0, 4} + i);
        receiver_.look(halves);
    }

    const Vector<float>& light_;
    Receiver& receiver_;
    const std::uint32_t firstFace_;
    const Vector<F8> corners_;
    const Vector<float> lowCorner_, highCorner_, low_, high_; // the latter two as the light sees them

    // By axis: the edges of its sides, and what is known of the one that the light sees.
    Vector<F8> first_, second_, normal_;
    I8 isHighSeen_;
    F8 distance_;     // of the light, multiplied by the length of the normal
    Vector<F8> away_; // from the light
    F8 least_;        // as in ShadowPlane
    unsigned seen_, crossed_;
};

} // namespace qorin::QORIN_LEVEL
