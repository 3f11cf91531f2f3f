#include "plano/tool_catalogue.h"

#include "core/angles.h"
#include "core/numbers.h"
#include "core/tab_fields.h"
#include "plano/elements.h"

#include <algorithm>

namespace qorin {

namespace {

using Hook = ToolHook;
constexpr Hook::Coordinate Low{0, 0}, Middle{0.5f, 0}, High{1, 0};

constexpr Hook child(int hookClass, Hook::Coordinate x, Hook::Coordinate z, bool isFree = true)
{
    return {Hook::Child, hookClass, x, Middle, z, isFree};
}

constexpr Hook parent(int hookClass, Hook::Coordinate x, Hook::Coordinate z, bool isFree = true)
{
    return {Hook::Parent, hookClass, x, Middle, z, isFree};
}

struct KnownTool {
    std::string_view propType;
    ToolKind kind;
};

const std::vector<KnownTool>& knownTools()
{
    using namespace plano_hook;
    constexpr Hook::Coordinate JustBelow{0, -0.1f};
    constexpr float Attraction = -150; // this hook takes what comes near
    static const std::vector<KnownTool> tools = {
        {"DIVIDER",
         {false,
          {child(ShelfFront, {0, -5.1f}, Low), child(ShelfFront, {0, -5.1f}, {0.2375f, 0}),
           child(ShelfFront, {0, -5.1f}, {0.475f, 0}), child(ShelfFront, {0, -5.1f}, {0.7125f, 0}),
           child(ShelfFront, {0, -5.1f}, {0.95f, 0})}}},
        {"DIVIDER2", {true, {child(ShelfFront, {0, 15}, {0.865f, 0})}}},
        {"SHELF STRIP", {false, {child(ShelfStrip, Low, {0.75f, 0}, false), parent(Sticker, High, Middle)}}},
        {"STICKER", {false, {child(Sticker, Low, Middle)}}},
        {"SHELF TALKER", {true, {child(ShelfFront, {0.376f, 0}, {0.75f, 0})}}},
        {"STAND", {false, {child(ShelfBack, Low, Low), parent(Display, Middle, High)}}},
        {"LAYING2", {false, {child(Display, Middle, Low)}}},
        {"PRESENTER",
         {true, {child(Display, Middle, JustBelow), parent(DisplaySlope, {0.84f, 0}, {0, 1}, false)}}},
        {"METALSHELF",
         {true,
          {child(Display, Middle, JustBelow, false),
           parent(Display, {0.5f, -18}, {0, 78}),
           {Hook::Parent, TiltedPeg, {0, 5}, Middle, {0.5f, 140}, false, 0, Attraction},
           {Hook::Parent, Sticker, {1, -23}, Middle, {0, 40.5f}, true, toRadians(30)}}}},
    };
    return tools;
}

bool isDisplay(const QorObject& tool)
{
    return hasPropType(tool, "ONDISPLAY") || hasPropType(tool, "ACRILYCDISPLAY");
}

// A display hangs by any of these, unless its catalogue names others, and carries what that says.
ToolKind makeDisplay(const ToolKind* listed)
{
    using namespace plano_hook;
    ToolKind kind = listed ? *listed : ToolKind();
    const auto isChild = [](const Hook& hook) { return hook.kind == Hook::Child; };
    if (std::none_of(kind.hooks.begin(), kind.hooks.end(), isChild))
        kind.hooks.insert(kind.hooks.begin(),
                          {child(Display, Middle, Low), child(DisplaySlope, High, Low, false),
                           child(DisplayPlace, Middle, Low, false)});
    return kind;
}

Hook::Coordinate parseCoordinate(std::string_view text)
{
    const std::size_t offset = text.find_first_of("+-", 1);
    return {textToFloat(text.substr(0, offset)),
            offset == std::string_view::npos ? 0 : textToFloat(text.substr(offset))};
}

} // namespace

void ToolHook::addTo(QorObject& stub, const Box3& tool) const
{
    const Vect3 position{x.in(tool.min.x, tool.max.x), y.in(tool.min.y, tool.max.y),
                         z.in(tool.min.z, tool.max.z)};
    if (kind == Child)
        stub.addChildHook(hookClass, position, {0, tilt, 0}, false, isFree).setParameter(parameter);
    else
        stub.addParentHook(hookClass, position, {0, tilt, 0}, !isFree).setParameter(parameter);
}

ToolCatalogue::ToolCatalogue(std::string_view text)
{
    while (!text.empty()) {
        const std::string_view line = cutLine(text);
        const auto field = [&](int number) { return tabField(line, number).value_or(""); };
        const bool isParent = field(3) == "parent";
        if (!isParent && field(3) != "child")
            continue;
        ToolKind& kind = kinds_[Str(field(1))];
        kind.isFixed = field(2) == "1";
        kind.hooks.push_back({isParent ? ToolHook::Parent : ToolHook::Child, textToInt(field(4)),
                              parseCoordinate(field(5)), parseCoordinate(field(6)), parseCoordinate(field(7)),
                              field(9) == "1", toRadians(textToFloat(field(8)))});
    }
}

std::optional<ToolKind> ToolCatalogue::findKind(const QorObject& tool) const
{
    const auto listed = [&](std::string_view key) -> const ToolKind* {
        const auto found = kinds_.find(tool.getUserDataValue(key));
        return found == kinds_.end() ? nullptr : &found->second;
    };
    if (isDisplay(tool))
        return makeDisplay(listed("reference"));
    for (const KnownTool& known : knownTools())
        if (hasPropType(tool, known.propType))
            return known.kind;
    const ToolKind* const kind = listed("propType");
    return kind ? std::optional(*kind) : std::nullopt;
}

} // namespace qorin
