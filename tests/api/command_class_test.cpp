#include "api/commands.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

// A player shows a change of the scene by a new frame, and a host by storing the model.
TEST(CommandClass, ChangesNoVersionWhereItOnlyAnswers)
{
    FakePlayer player;
    player.run("Color New");
    player.run("Color New");
    player.run("Color SetCurrent 0");
    player.run("Background Color 0");
    const struct {
        const char* statement;
        const char* answer;
        bool isInquiry;
    } cases[] = {
        {"Color Delete", "0", false},        {"Color Delete", "0", true},
        {"Color[1] Delete", "1", true},      {"Color DeleteAllUnused", "1", true},
        {"Color Simplify", "1", true},       {"ColorMap DeleteAllUnused", "0", false},
        {"Color RGB 1,1,1", "1,1,1", false},
    };
    for (const auto& [statement, answer, isInquiry] : cases) {
        const auto before = player.universe.getChangeId();
        player.settings.inquiryOnly = isInquiry;
        EXPECT_EQ(player.run(statement), answer) << statement;
        EXPECT_EQ(player.universe.getChangeId(), before) << statement;
    }
    EXPECT_EQ(player.run("Color GetCurrent"), "0");
}

struct LoggingPlayer : FakePlayer {
    void log(std::string_view line) override { lastLine = line; }
    Str lastLine;
};

// Runs a function of a class that no player has.
Str run(const CommandClass& commands, LoggingPlayer& player, std::string_view function,
        std::string_view arguments = {})
{
    Call call(player, arguments);
    call.function = function;
    commands.run(call);
    return call.result;
}

TEST(CommandClass, MayExistOnlySometimesAndIgnoreUnknownWords)
{
    const CommandClass commands =
        ClassCommands<IQorinApplication>("Plan", [](Call& call) { return &call.player; },
                                         {function("GetTask", [](Call&) { return Str("7"); })})
            .existsWhen([](Call& call) { return call.player.getSettings().planogram; })
            .ignoringUnknownWords();
    LoggingPlayer player;
    EXPECT_EQ(run(commands, player, "GetTask"), "");
    EXPECT_EQ(player.lastLine, " : Unknown class \"Plan\"");

    player.lastLine.clear();
    player.settings.planogram = true;
    EXPECT_EQ(run(commands, player, "GetTask"), "7");
    EXPECT_EQ(run(commands, player, "Frobnicate"), "");
    EXPECT_EQ(player.lastLine, "");
}

// A list that belongs to no universe, and a colour that is taken with its strength and answered without.
struct Tool : Node {
    using Node::Node;
    std::pair<Vect3, float> tint;
};

TEST(CommandClass, MayBeAboutAnyListAndAnswerLessThanItTakes)
{
    static List<Tool> tools;
    static Tool* current = &tools.addTail(std::make_unique<Tool>("Move"));
    tools.addTail(std::make_unique<Tool>("Turn"));

    using Tint = std::pair<Vect3, float>;
    static const ValueType<Tint, Vect3> tint = {
        "real,real,real,real",
        [](Call& call) -> std::optional<Tint> {
            const auto color = as::vector3.parse(call);
            const auto strength = color && expectComma(call) ? as::real.parse(call) : std::nullopt;
            return strength ? std::optional(Tint{*color, *strength}) : std::nullopt;
        },
        as::vector3.format};
    const CommandClass commands =
        ClassCommands<Tool>("Tool[index]", selectByPosition,
                            {property(
                                "Tint", tint, [](const Tool& tool) { return tool.tint.first; },
                                [](Tool& tool, const Tint& value) { tool.tint = value; })})
            .withList([](Call&) -> const ListBase& { return tools; }, [](Call&) { return current; },
                      [](Call&, Tool* tool) { current = tool; });

    LoggingPlayer player;
    EXPECT_EQ(run(commands, player, "SetCurrent", "'Turn'"), "1");
    EXPECT_EQ(run(commands, player, "GetCurrent"), "1");
    EXPECT_EQ(run(commands, player, "Tint", "1,0.5,0,0.25"), "0,0,0");
    EXPECT_EQ(run(commands, player, "Tint", "1,1,1"), "1,0.5,0");
    EXPECT_EQ(current->tint.second, 0.25f);
}

} // namespace
} // namespace qorin
