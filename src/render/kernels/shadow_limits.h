// What shadows leave to the rounding. Whoever changes one of these numbers changes pictures. Which of them
// lean on each other stands where one is made from another, and at the end.
//
// A place is known from two sides. What throws a shadow comes into the scene from its mesh. What it falls on
// goes from the mesh into the picture, becomes a plane over the pixels, and comes back through the eye. Each
// step rounds to 24 bits, so both differ by parts of the numbers that were on the way: see roundedFrom. That
// is a thousandth of a millimetre in a shop, and a quarter of one a kilometre from the origin.
//
// No limit is a length, since scenes are in metres or millimetres as their makers like. A share is a part of
// these numbers: with it, those who look for shadows work out their gap and their slack, see caster_search.h.
// Other limits are so many gaps, or have no unit, as sines.
//
// Each limit names the scene that needed it, and the test that draws it, where there is one.
#pragma once

#include "render/frame_records.h"
#include "render/kernels/vectors.h"

namespace qorin::QORIN_LEVEL {

// Along all axes together. A product with the vector is wrong by so much for each step that the other one is.
template <class T>
QORIN_INLINE T reach(const Vector<T>& v)
{
    return abs(v.x) + abs(v.y) + abs(v.z);
}
constexpr float MostReach = 1.7321f; // of what has a length of 1

// The numbers that a place on the screen has been worked out from.
template <class T>
QORIN_INLINE T roundedFrom(const Vector<T>& fromEye, const Vector<T>& inScene, const Vector<float>& eye)
{
    return reach(fromEye) + reach(inScene) + reach(eye);
}

// So much wider is a face for the light, or that would shine through where things touch: each of them has
// rounded the edge that they share by itself. Scene: a lamp along the joint of two boxes
// (HasNoGapWhereThingsTouch).
constexpr float GapShare = 1e-7f;

// So much behind a face begins its shadow, or it would fall on the face itself and on what lies in the same
// plane. That includes what is seen in place of the face because both are equally near but for the tolerance
// of keys. Scene: a box that is a thirtieth of a millimetre before a wall (DoesNotFallFromWhatIsAsNear).
constexpr float SlackShare = 20 * GapShare;

// So many gaps longer is a face along its longer diagonal, as the light sees it. Where two edges nearly lie
// on one line, the gap makes them meet far beyond it: its shadow would have a thorn. Scene: a peg in the sun,
// a kilometre from the origin (EndsWithThinThings).
constexpr float GapsAtEnds = 8;

// The plane of a long thin face is less exact than its corners, by its length over its width, and has more
// slack where its own mesh is shone on. As the distances of planes, it is multiplied by the length of the
// normal. Scene: a rack with rails of 25 m (DoesNotFallOnTheLongFaceThatThrowsIt).
QORIN_INLINE F8 slackOnItself(F8 length, F8 slack) { return max(length * length * length * GapShare, slack); }

// Of a floor that reaches to the horizon, the nearest place in a tile tells slack and gap. With each step
// ahead from there, the numbers grow by so much: two of them do, and a step is longer beside the middle of a
// picture. Scene: a ceiling of 200 m with a joint in it.
constexpr float Growth = 4;

// To find out quickly which rays may meet a face, one looks where the light sees both in a plane before it,
// at a distance of 1. So much room the face has there: what it is wider and longer, and the rounding of the
// plane. Scene: shops a kilometre from the origin, under suns that are a hundred times as far away as they
// are wide.
constexpr float GapsInView = 2 * GapsAtEnds;
QORIN_INLINE F8 roomInView(float gap, F8 depth) { return GapsInView * gap / depth + 1e-5f; }

// By so small a part the axes of a placement differ that has come back from the picture. Those of two things
// that show the same mesh in the same place differ by more. Scene: a post through the middle of a board, both
// the same box (FallsOnWhatShowsTheSameMeshInTheSamePlace).
constexpr float Alike = 0.001f;

// A box throws one shadow in place of three only where this makes no difference. One of its sides has to look
// broad to the light, since the shadow has no ends against thorns. And the light must not just pass over a
// side that some of the places lie before: what is within its slack would be lit, though other sides hide it.
// Scenes: shops a kilometre from the origin for the first, and the two boxes with their lamp for the second.
constexpr float LeastBroad = 0.25f, LeastTurned = 0.1f; // sines

// The way from the eye is in roundedFrom twice.
static_assert(2 * SlackShare >= FrameView{}.keyTolerance);
// Who looks for what throws shadows leaves out all that is more than a slack away.
static_assert(SlackShare >= MostReach * GapsAtEnds * GapShare);
static_assert(GapsInView >= MostReach * GapsAtEnds);
static_assert(Growth >= 2 * MostReach);

} // namespace qorin::QORIN_LEVEL
