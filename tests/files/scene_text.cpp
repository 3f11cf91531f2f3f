#include "tests/files/scene_text.h"

#include "api/command_classes.h"
#include "core/numbers.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr std::string_view OfPlayers[] = {
    "3DSImporter", "DXFImporter", "Camera", "Plano", "Player",           "Renderer", "SO",
    "Scene",       "Snapshot",    "Stage",  "Tool",  "ToolsPreferences", "UI",       "View"};

// Whose elements are parts of an element of another class, which must be the current one.
struct Part {
    std::string_view word, whole;
};
constexpr Part Parts[] = {{"Vertex", "Mesh"},
                          {"Face", "Mesh"},
                          {"ColorMapStrip", "ColorMap"},
                          {"SolidTextureComponent", "SolidTexture"},
                          {"ChildHook", "Object"},
                          {"HotSegment", "Object"},
                          {"HotSpot", "Object"},
                          {"Instance", "Object"},
                          {"ParentHook", "Object"}};

// What functions tell.
constexpr Part Facts[] = {{"GetMetadata Creator", "Model"},    {"GetMetadata Title", "Model"},
                          {"GetAbsolutePosition", "Instance"}, {"GetAbsoluteOrientation", "Instance"},
                          {"GetStats PolygonCount", "Object"}, {"GetUID", "Object"}};

using Visit = std::function<void(const ToldElement&)>;

void visitClass(FakePlayer& player, const CommandClass& commands, const Str& before, const Visit& visit)
{
    const Str& word = commands.getWord();
    player.run(before);
    if (commands.getUsage() == word)
        return visit({commands, before, word + ' '});
    const int count = std::stoi(player.run(word + " GetCount"));
    for (int i = 0; i < count; ++i) {
        const Str index = intToText(i);
        visit({commands, before, word + '[' + index + "] "});
        for (const Part& part : Parts)
            if (part.whole == word)
                visitClass(player, *findCommandClass(part.word), word + " SetCurrent " + index, visit);
    }
}

} // namespace

void visitElements(FakePlayer& player, const Visit& visit)
{
    for (const CommandClass* const commands : commandClasses())
        if (std::ranges::find(OfPlayers, commands->getWord()) == std::end(OfPlayers) &&
            std::ranges::find(Parts, commands->getWord(), &Part::word) == std::end(Parts))
            visitClass(player, *commands, {}, visit);
}

Str textOf(FakePlayer& player)
{
    Str text;
    const auto tell = [&](const Str& question) { text += question + ": " + player.run(question) + '\n'; };
    visitElements(player, [&](const ToldElement& element) {
        element.visitProperties([&](const Str& property, std::string_view) { tell(property); });
        for (const Part& fact : Facts)
            if (fact.whole == element.commands.getWord())
                tell(element.words + Str(fact.word));
    });
    return text;
}

} // namespace qorin
