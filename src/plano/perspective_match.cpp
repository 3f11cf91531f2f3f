#include "plano/perspective_match.h"

#include "core/function.h"
#include "core/ray3.h"
#include "plano/planogram.h"
#include "plano/selected_items.h"
#include "platform/pane.h"
#include "scene/camera_limits.h"
#include "scene/qor_universe.h"
#include "scene/rotation.h"
#include "scene/selection_box.h"
#include "workspace/camera_animation.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <array>

namespace qorin {

namespace {

// The lower left corner of a bay's back, and the others counter-clockwise. The camera is at the origin.
using Corners = std::array<Vect3, 4>;

// How far four points are from a flat rectangle.
float misfit(const Corners& corners)
{
    float skew = 0;
    for (std::size_t i = 0; i < 4; ++i) {
        const Vect3 in = normalised(corners[i] - corners[(i + 3) % 4]);
        const Vect3 out = normalised(corners[(i + 1) % 4] - corners[i]);
        skew = std::max(skew, std::abs(dot(in, out)));
    }
    const Vect3 normal = normalised(cross(corners[1] - corners[0], corners[3] - corners[0]));
    return skew + std::abs(dot(normal, normalised(corners[2] - corners[0])));
}

struct Fit {
    float misfit = 1e20f;
    Corners corners;
};

// The angles of the camera that sees them. They may be a little askew, which no camera is.
Vect3 orientationFor(const Corners& corners)
{
    // The axes of the scene as the camera has them.
    const Vect3 y = normalised(corners[1] - corners[0]), z = normalised(corners[3] - corners[0]);
    return cameraMatrixToEuler({normalised(cross(z, y)), y, z});
}

// Looks for the distance and the focal length at which the corners of the back lie on the lines of sight.
class Search {
public:
    Search(const Vect3& back, const SelectionBox& seen, PictureSize view)
        : back_{{{}, {0, back.y, 0}, {0, back.y, back.z}, {0, 0, back.z}}}
    {
        for (int i = 0; i < 4; ++i)
            seen_[static_cast<std::size_t>(i)] = {
                (seen.getCorner(i).x - 0.5f) * static_cast<float>(view.width),
                (seen.getCorner(i).y - 0.5f) * static_cast<float>(view.height)};
    }

    Fit at(float focalLength) const
    {
        std::array<Ray3, 4> sights;
        for (std::size_t i = 0; i < 4; ++i)
            sights[i].direction = normalised(Vect3{seen_[i].x, seen_[i].y, focalLength});
        // Where each diagonal would have its true length.
        const float shortest = std::min(length(seen_[2] - seen_[0]), length(seen_[3] - seen_[1]));
        const Range distances{0, 2 * focalLength * length(back_[2]) / std::max(shortest, 1e-6f)};
        const auto misfitAt = [&](float distance) { return bestCorners(sights, distance).misfit; };
        return bestCorners(sights, minimizeFunction(misfitAt, distances, 15, 6).argument);
    }

    // How many pixels the picture of such a back lies beside the corners, at most.
    float missAt(float focalLength) const
    {
        const Corners corners = at(focalLength).corners;
        const Mat3 axes = cameraEulerToMatrix(orientationFor(corners));
        float miss = 0;
        for (std::size_t i = 0; i < 4; ++i) {
            const Vect3 corner = corners[0] + back_[i] * axes;
            miss = std::max(miss, length(Vect2{corner.x, corner.y} * (focalLength / corner.z) - seen_[i]));
        }
        return miss;
    }

private:
    // The first corner is so far away, and the others lie on their lines at their true distances from it:
    // each at one of two places.
    Fit bestCorners(const std::array<Ray3, 4>& sights, float distance) const
    {
        const Vect3 first = sights[0].pointAt(distance);
        std::array<std::array<std::optional<Vect3>, 2>, 4> places{{{first}}};
        for (std::size_t i = 1; i < 4; ++i)
            if (const auto crossing = sights[i].intersectSphere(first, length(back_[i])))
                places[i] = {crossing->far, crossing->near};
        Fit best;
        for (unsigned choice = 0; choice < 8; ++choice) {
            const auto &b = places[1][choice >> 2], &c = places[2][choice >> 1 & 1],
                       &d = places[3][choice & 1];
            if (!b || !c || !d)
                continue;
            const Corners corners{first, *b, *c, *d};
            if (const float value = misfit(corners); value < best.misfit)
                best = {value, corners};
        }
        return best;
    }

    const Corners back_;        // as the scene has it, from its first corner on
    std::array<Vect2, 4> seen_; // in pixels from the middle of the view
};

struct MatchedCamera {
    Vect3 position, orientation; // camera angles
    float focalLength;
};

// Whoever stands straight before a bay sees it alike through any lens. So of all that fit as well as the best
// one, as far as a hand can tell, the nearest to the camera's own is taken.
float chooseLens(const Search& search, float best, float own)
{
    constexpr float SteadyHand = 1; // pixels: half of one at each of two corners
    const float mostMiss = search.missAt(best) + SteadyHand;
    if (search.missAt(own) <= mostMiss)
        return own;
    for (int i = 0; i < 20; ++i) {
        const float middle = (best + own) / 2;
        (search.missAt(middle) <= mostMiss ? best : own) = middle;
    }
    return best;
}

std::optional<MatchedCamera> findCamera(const SO& bay, const SelectionBox& seen, PictureSize view,
                                        float ownLens)
{
    constexpr float LargestMisfit = 0.1f;
    const Box3 back = bay.getObject()->getBox();
    const Search search(back.size(), seen, view);
    const auto misfitAt = [&](float focalLength) { return search.at(focalLength).misfit; };
    const Range focalLengths = camera_limits::focalLengthRange(static_cast<float>(view.width));
    const Minimum best = minimizeFunction(misfitAt, focalLengths, 10, 8);
    if (best.value > LargestMisfit)
        return std::nullopt;
    const float scale = camera_limits::imageFactor(static_cast<float>(view.width));
    const float focalLength = chooseLens(search, best.argument, ownLens * scale);
    const Corners corners = search.at(focalLength).corners;
    const Vect3 orientation = orientationFor(corners);
    return MatchedCamera{back.min * bay.getMatrix() -
                             corners[0] * transposed(cameraEulerToMatrix(orientation)),
                         orientation, focalLength / scale};
}

} // namespace

bool canMatchPerspective(IQorinApplication& player)
{
    const SO* const bay = selectedBay(player);
    return bay && bay->getOrientation() == Vect3() && player.getUniverse()->getSelectionBox();
}

void matchPerspective(IQorinApplication& player)
{
    if (!canMatchPerspective(player))
        return;
    const auto match =
        findCamera(*selectedBay(player), *player.getUniverse()->getSelectionBox(),
                   player.getView().getPlace().size, player.getView().getVisuParams().getFocalLength());
    if (!match)
        return tellPlanner(player, "No good match found.");
    moveCameraWithUndo(player.getView(), [&] {
        VisuParamsX& camera = player.getView().getVisuParams();
        camera.setPosition(match->position);
        camera.setOrientation(match->orientation);
        camera.setFocalLength(match->focalLength);
    });
}

} // namespace qorin
