// The class "Plano": the shelf that is selected. Without one its functions do nothing, and answer nothing.
#include "api/plano_values.h"
#include "api/viewed_items.h"
#include "core/angles.h"
#include "plano/free_room.h"
#include "plano/mounting.h"
#include "plano/selected_items.h"
#include "plano/shelf_geometry.h"
#include "workspace/undo.h"

namespace qorin {

namespace {

template <class Measure>
auto getLength(const char* word, Measure measure, const char* sentence = "")
{
    return function(
        word,
        [measure](Call& call) {
            const SO* const shelf = selectedShelf(call.player);
            return shelf ? as::planoLength.format(call, measure(*shelf) / Millimetres) : Str();
        },
        sentence);
}

Vect3 sizeOf(const SO& shelf) { return shelf.getObject()->getBox().size(); }

void changeShelf(Call& call, const ShelfChange& change)
{
    if (selectedShelf(call.player))
        explainUnless(changeSelectedShelf(call.player, change), call);
}

void moveSelectedShelf(Call& call, SO& shelf, const Vect3& position, const Vect3& orientation)
{
    const auto move = [&] { return moveShelf(shelf, position, orientation); };
    const auto isMoved = [&shelf, before = shelf.getMatrix()] { return shelf.getMatrix() != before; };
    explainUnless(tryWithUndo(call.player, move, isMoved), call);
}

// One of the measures that a shelf is built anew with.
auto setLength(const char* usage, std::optional<float> ShelfChange::*measure, Range range)
{
    return setter(usage, [=](Call& call, std::string_view text) {
        ShelfChange change;
        change.*measure = range.clamp(lengthArgument(call, text)) * Millimetres;
        changeShelf(call, change);
    });
}

// What a program has just added, such as a copy of another shelf.
void placeNewShelf(Call& call, SO& shelf, float height)
{
    const bool hasRoom = hangShelf(shelf, height);
    if (!hasRoom)
        removeAdded(call.player, shelf);
    explainUnless(hasRoom, call);
}

// Of its upper side.
void setHeight(Call& call, std::string_view text)
{
    if (SO* const shelf = selectedShelf(call.player)) {
        if (takeAdded(call.player, *shelf))
            return placeNewShelf(call, *shelf, lengthArgument(call, text) * Millimetres - sizeOf(*shelf).z);
        const Vect3 place = shelf->getPosition();
        const float bottom = lengthArgument(call, text) * Millimetres - sizeOf(*shelf).z,
                    way = freeWayOf(*shelf).clamp(bottom - place.z);
        moveSelectedShelf(call, *shelf, clampShelfZ(*shelf, place + Vect3{0, 0, way}),
                          shelf->getOrientation());
    }
}

void setThickness(Call& call, std::string_view text)
{
    if (const SO* const shelf = selectedShelf(call.player)) {
        const float room = sizeOf(*shelf).z - freeWayOf(*shelf).low;
        const float thickness =
            std::min(Range{0.1f, 100}.clamp(lengthArgument(call, text)) * Millimetres, room);
        ShelfChange change;
        change.thickness = thickness;
        change.position =
            clampShelfZ(*shelf, shelf->getPosition() + Vect3{0, 0, sizeOf(*shelf).z - thickness});
        changeShelf(call, change);
    }
}

Str getInclination(Call& call)
{
    const SO* const shelf = selectedShelf(call.player);
    return shelf ? formatDegrees(shelf->getOrientation().y, 3) : Str();
}

void setInclination(Call& call, std::string_view text)
{
    constexpr Range Angles{-Pi / 3, Pi / 3};
    if (SO* const shelf = selectedShelf(call.player))
        moveSelectedShelf(call, *shelf, shelf->getPosition(),
                          withComponent(shelf->getOrientation(), 1, Angles.clamp(parseDegrees(text))));
}

Str getMaxFacings(Call& call)
{
    const SO* const shelf = selectedShelf(call.player);
    if (!shelf)
        return {};
    const std::optional<int> most = maxFacings(*shelf);
    return most ? intToText(*most) : "-";
}

void setMaxFacings(Call& call, std::string_view text)
{
    const bool isNumber = !text.empty() && isDigit(text.front());
    ShelfChange change;
    change.maxFacings = isNumber ? std::min(textToInt(text), 1000) : -1;
    changeShelf(call, change);
}

Str getColor(Call& call)
{
    const std::optional<Vect3> color = selectedShelfColor(call.player);
    return color ? formatColor(Color24::fromFloats(*color)) : Str();
}

Str pickColor(Call& call)
{
    const Vect3 now = selectedShelfColor(call.player).value_or(Color24::rgb(128, 128, 128).toFloats());
    if (const auto chosen = call.player.askForColor(Color24::fromFloats(now)))
        setSelectedShelfMaterial(call.player, chosen->toFloats(), isSelectedShelfTransparent(call.player));
    return {};
}

void setTransparent(Call& call, std::string_view text)
{
    setSelectedShelfMaterial(call.player, selectedShelfColor(call.player).value_or(Vect3{1, 1, 1}),
                             flagArgument(text));
}

} // namespace

std::vector<CommandWord> planoShelfWords()
{
    constexpr Range Sizes{10, 500};
    const std::vector<CommandWord> words = commandsFor<Planogram>({
        getLength(
            "GetShelfDist", [](const SO& shelf) { return shelf.getPosition().z + sizeOf(shelf).z; },
            "How high the upper side of the selected shelf is."),
        getLength("GetShelfWidth", [](const SO& shelf) { return sizeOf(shelf).y; }),
        getLength("GetShelfDepth", [](const SO& shelf) { return sizeOf(shelf).x; }),
        getLength("GetShelfThickness", [](const SO& shelf) { return sizeOf(shelf).z; }),
        getLength("GetShelfFrontMargin", frontOffset,
                  "How far behind the edge of the selected shelf products stand."),
        getLength("GetShelfDistanceFromBack", mountBackOffset),
        getLength("GetShelfLateralOffset", mountSideOffset),
        function("GetShelfInclination", getInclination),
        function("GetShelfMaxFacings", getMaxFacings,
                 "How many columns of products the selected shelf may carry."),
        function("GetShelfColor", getColor),
        function("GetTransparentShelf",
                 [](Call& call) { return success(isSelectedShelfTransparent(call.player)); }),
        setter(
            "SetShelfDist length", setHeight,
            "Moves the selected shelf, as far as there is room for it and what stands on it. Hangs a new one "
            "on its bay."),
        setLength("SetShelfWidth length", &ShelfChange::width, Sizes),
        setLength("SetShelfDepth length", &ShelfChange::depth, Sizes),
        setter(
            "SetShelfThickness length", setThickness,
            "Makes the selected shelf thinner, or thicker as far as there is room below it. Its upper side "
            "stays where it is."),
        setLength("SetShelfFrontMargin length", &ShelfChange::frontMargin, {-100, 500}),
        setLength("SetShelfDistanceFromBack length", &ShelfChange::distanceFromBack, {0, 500}),
        setLength("SetShelfLateralOffset length", &ShelfChange::lateralOffset, {-500, 500}),
        setter("SetShelfInclination degrees", setInclination),
        setter("SetShelfMaxFacings integer", setMaxFacings,
               "How many columns of products the selected shelf may carry. What is no number takes the limit "
               "away."),
        function("PickShelfColor", pickColor),
        setter("SetTransparentShelf 0 or 1", setTransparent),
    });
    return idleAtTimes(words, [](Call& call) -> std::string_view {
        return selectedShelf(call.player) ? "" : "No shelf is selected";
    });
}

} // namespace qorin
