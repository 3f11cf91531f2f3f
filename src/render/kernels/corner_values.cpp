#include "render/kernels/blocks.h"
#include "render/kernels/face_corners.h"
#include "render/real_lights.h"

namespace qorin::QORIN_LEVEL {

namespace {

struct Corners {
    Vector<float> values[4];

    Vector<F8> at(const F8 (&weights)[4]) const
    {
        return values[0] * weights[0] + values[1] * weights[1] + values[2] * weights[2] +
               values[3] * weights[3];
    }
};

// How far a face lies below the round surface that it stands for.
class Bulge {
public:
    Bulge() = default;
    Bulge(const FaceCorners& corners, const Corners& normals) : isTriangle_(corners.isTriangle)
    {
        for (int i = 0; i < 4; ++i) {
            const int next = (i + 1) & 3;
            const float growth =
                dot(corners.points[next] - corners.points[i], normals.values[next] - normals.values[i]);
            if (growth > 0)
                sides_[i] = growth;
            else if (growth * InHollows > least_)
                least_ = growth * InHollows;
        }
    }

    // Up to where the planes meet that touch the surface at the corners, and so a little above it.
    F8 heightAt(const F8 (&weights)[4]) const
    {
        const auto& [a, b, c, d] = weights;
        if (isTriangle_)
            return least_ + a * b * sides_[0] + b * c * sides_[1] + c * a * sides_[3];
        return least_ + (a + d) * (b + c) * ((a + b) * sides_[0] + (c + d) * sides_[2]) +
               (a + b) * (c + d) * ((b + c) * sides_[1] + (a + d) * sides_[3]);
    }

private:
    // How much the normals at the ends of a side go apart, times its length. A triangle has no third side.
    float sides_[4] = {};
    // In hollows they come together, and the surface lies beyond the face. But samples have to be a little
    // before it, or it does not hide the light that comes from behind.
    static constexpr float InHollows = -0.01f;
    float least_ = 0;
    bool isTriangle_ = false;
};

// Goes through the faces of a block, each of which has a few samples in a row.
class CornerValues {
public:
    CornerValues(const FrameData& frame, const FaceRun* runs, SampleBlock& block, bool wantsPictures)
        : frame_(frame),
          runs_(runs),
          block_(block),
          shape_(*block.shape),
          mesh_(*shape_.mesh),
          look_(*shape_.look),
          upright_(frame.view, shape_),
          isSmooth_(isSmooth(frame, shape_)),
          hasHollows_(!mesh_.isConvex || shape_.isTwoSided),
          hasShadows_(frame.realLights && frame.realLights->casters.levelCount > 0),
          hasTexture_(wantsPictures && look_.texture.picture.levelCount > 0),
          hasBumps_(wantsPictures && look_.bumpMap.picture.levelCount > 0 && frame.options.bumpMapping)
    {
        const bool bumpsLieOnMesh = hasBumps_ && !look_.bumpMap.projection;
        const bool needsTexCoords = (hasTexture_ && !look_.texture.projection) || bumpsLieOnMesh ||
                                    (wantsPictures && look_.anisotropyMap.picture.levelCount > 0);
        hasTexCoords_ = needsTexCoords && mesh_.texCoords;
        if (needsTexCoords && !hasTexCoords_)
            showLowerLeftCorner();
        block.isCurved = false;
        std::memset(block.isInHollow, hasHollows_ ? 0xFF : 0, sizeof block.isInHollow);
        block.hasTangents = mesh_.tangents && hasBumps_ && (bumpsLieOnMesh || look_.anisotropy > 0);
        hasTexture_ = hasTexture_ && (look_.texture.projection || mesh_.texCoords);
        hasBumps_ = hasBumps_ && (look_.bumpMap.projection || mesh_.texCoords);
        if (hasTexture_)
            roundTexture_ = findRoundScale(frame, shape_, upright_, look_.texture);
        if (hasBumps_)
            roundBumps_ = findRoundScale(frame, shape_, upright_, look_.bumpMap);
    }

    void find()
    {
        if (!isSmooth_ && !hasTexture_ && !hasBumps_ && !hasTexCoords_ && !block_.hasTangents)
            return;
        for (int first = 0, end = 0; first < block_.laneCount; first = end) {
            while (end < block_.laneCount && block_.faces[end] == block_.faces[first])
                ++end;
            findOnFace(runs_[block_.faces[first]], first, end);
        }
    }

private:
    // Of each picture, all over a mesh that does not say how they lie.
    void showLowerLeftCorner()
    {
        for (int i = 0; i < block_.laneCount; i += 8) {
            store(block_.u + i, all(0));
            store(block_.v + i, all(0));
            store(block_.textureLevel + i, all(0));
        }
    }

    void findOnFace(const FaceRun& run, int first, int end)
    {
        const FaceCorners corners = findCorners(frame_.view, run);
        if (hasTexture_) {
            const DrawnPicture& picture = look_.texture.picture;
            findScale(run, corners, look_.texture, onFace(roundTexture_, run),
                      {block_.textureLevel, first, end},
                      [&](F8 scales) { return blendLevels(picture, scales); });
        }
        // Hollows show less than colours do.
        if (hasBumps_)
            findScale(run, corners, look_.bumpMap, onFace(roundBumps_, run), {block_.bumpScale, first, end},
                      [](F8 scales) { return scales * 0.66f; });
        if (!isSmooth_ && !hasTexCoords_ && !block_.hasTangents)
            return;

        Corners normals, tangents, texCoords;
        if (isSmooth_)
            normals = findNormals(run);
        if (hasTexCoords_)
            texCoords = findTexCoords(run);
        if (block_.hasTangents)
            tangents = findTangents(run);
        const bool isInHollow = isSmooth_ && hasShadows_ && findHollow(run, first, end);
        const Bulge bulge = isInHollow && mesh_.traits[run.face].isCurved ? Bulge(corners, normals) : Bulge{};
        const float upwards = block_.hasTangents && isSeenMirrored(run) ? -1 : 1;
        const CornerWeights cornerWeights(corners);
        // The last group of a face reaches into the next one, which comes later.
        for (int i = first; i < end; i += 8) {
            F8 weights[4];
            cornerWeights.find(load(block_.x + i, block_.y + i, block_.z + i), weights);
            if (isSmooth_) {
                const Vector<F8> normal = normals.at(weights);
                store(block_.normalX + i, block_.normalY + i, block_.normalZ + i, normalised(normal));
                if (isInHollow)
                    store(block_.roundX + i, block_.roundY + i, block_.roundZ + i,
                          normal * bulge.heightAt(weights));
            }
            if (hasTexCoords_) {
                const Vector<F8> place = texCoords.at(weights);
                store(block_.u + i, place.x);
                store(block_.v + i, place.y);
            }
            if (block_.hasTangents) {
                const Vector<F8> normal = load(block_.normalX + i, block_.normalY + i, block_.normalZ + i),
                                 tangent = tangents.at(weights);
                store(block_.tangentX + i, block_.tangentY + i, block_.tangentZ + i, tangent);
                store(block_.upX + i, block_.upY + i, block_.upZ + i, cross(tangent, normal) * upwards);
            }
        }
    }

    // Whether other faces of the mesh may throw a shadow on this one, which has these samples.
    bool findHollow(const FaceRun& run, int first, int end)
    {
        const FaceTraits& traits = mesh_.traits[run.face];
        block_.isCurved |= traits.isCurved;
        if (!hasHollows_)
            return false;
        if (!traits.isOuter || run.isBack)
            return true;
        for (int group = first / 8; group * 8 < end; ++group) {
            const int from = first - group * 8, to = end - group * 8;
            const unsigned before = from > 0 ? (1u << from) - 1 : 0, behind = to < 8 ? 0xFFu << to : 0;
            block_.isInHollow[group] =
                static_cast<std::uint8_t>(block_.isInHollow[group] & (before | behind));
        }
        return false;
    }

    struct Part {
        float* values;
        int first, end;
    };
    static void fill(const Part& part, F8 value)
    {
        for (int i = part.first; i < part.end; i += 8)
            store(part.values + i, value);
    }

    RoundScale onFace(const RoundScale& round, const FaceRun& run) const
    {
        return round.isThere && mesh_.areRound[run.face] ? round : RoundScale{};
    }

    template <class Convert>
    void findScale(const FaceRun& run, const FaceCorners& corners, const DrawnTexture& texture,
                   const RoundScale& round, const Part& part, const Convert& convert) const
    {
        if (round.share == 1)
            return fill(part, convert(all(round.scale)));
        const float inMiddle = findTextureScale(frame_, run, corners, texture),
                    depth = findDepth(frame_.view, corners);
        if (depth == 0)
            return fill(part, convert(round.with(all(inMiddle))));
        const TextureScale scale(frame_, run, corners, texture);
        for (int i = part.first; i < part.end; i += 8) {
            const F8 own = scale.at(load(block_.x + i, block_.y + i, block_.z + i));
            store(part.values + i, convert(round.with(own * depth + inMiddle * (1 - depth))));
        }
    }

    // Towards the eye, also on the inner side of a face and on what is mirrored.
    Corners findNormals(const FaceRun& run) const
    {
        const float side = shape_.isMirrored != run.isBack ? 1 : -1;
        Corners normals;
        for (int i = 0; i < 4; ++i)
            normals.values[i] =
                normalised(turned(vectorOf(mesh_.normals[run.face].corners[i]), upright_.axes)) * side;
        return normals;
    }

    Corners findTexCoords(const FaceRun& run) const
    {
        Corners texCoords;
        for (int i = 0; i < 4; ++i) {
            const Vect2& place = mesh_.texCoords[run.face].corners[i];
            texCoords.values[i] = {place.x, place.y, 0};
        }
        return texCoords;
    }

    Corners findTangents(const FaceRun& run) const
    {
        const float across = 1 / frame_.view.focalLength;
        Corners tangents;
        for (int i = 0; i < 4; ++i) {
            const Vector<float> placed = turned(vectorOf(mesh_.tangents[run.face].corners[i]), shape_.axes);
            tangents.values[i] = {placed.x * across, placed.y * across, placed.z};
        }
        return tangents;
    }

    // Whether u grows to the left where v grows upwards.
    bool isSeenMirrored(const FaceRun& run) const
    {
        const Vect2(&place)[4] = mesh_.texCoords[run.face].corners;
        const bool liesMirrored = (place[2].x - place[0].x) * (place[3].y - place[1].y) <
                                  (place[2].y - place[0].y) * (place[3].x - place[1].x);
        return liesMirrored == (shape_.isMirrored == run.isBack);
    }

    const FrameData& frame_;
    const FaceRun* const runs_;
    SampleBlock& block_;
    const PlacedShape& shape_;
    const MeshArrays& mesh_;
    const DrawnLook& look_;
    const UprightAxes upright_;
    const bool isSmooth_, hasHollows_, hasShadows_;
    bool hasTexture_, hasBumps_, hasTexCoords_;
    RoundScale roundTexture_, roundBumps_;
};

} // namespace

void findCornerValues(const FrameData& frame, const FaceRun* runs, SampleBlock& block)
{
    CornerValues(frame, runs, block, true).find();
}

void findRoundness(const FrameData& frame, const FaceRun* runs, SampleBlock& block)
{
    CornerValues(frame, runs, block, false).find();
}

} // namespace qorin::QORIN_LEVEL
