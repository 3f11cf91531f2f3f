#include "docs/property_facts.h"

#include "api/command_class.h"
#include "api/command_classes.h"
#include "qorin3dsharp.h"

#include <QString>

#include <algorithm>
#include <stdexcept>

namespace qorin {

namespace {

// An element of every class that has any. There is a second instance, with a material: some properties are
// about how that lies.
constexpr const char* scene[] = {
    "Model New",
    "Object[0] Delete",    // which is none of the host's
    "WorkLight[0] Delete", // nor is that
    "Object New",
    "Object New",
    "Object SetCurrent 0",
    "Instance New 1",
    "Instance New 1",
    "ParentHook New",
    "ChildHook New",
    "HotSpot New",
    "HotSegment New",
    "Color New",
    "Script New",
    "Picture New",
    "LightSource New",
    "RealisticLight New",
    "WorkLight New",
    "NoiseGenerator New",
    "ColorMap New",
    "ColorMap SetCurrent 0",
    "ColorMapStrip New",
    "SolidTexture New",
    "SolidTexture SetCurrent 0",
    "SolidTextureComponent New",
    "Mesh New",
    "Mesh SetCurrent 0",
    "Vertex New",
    "Face New",
    "Material New",
    "Instance[1] Material 0",
};

std::vector<Str> split(std::string_view text)
{
    std::vector<Str> parts;
    while (!text.empty())
        parts.emplace_back(cutAt(text, ','));
    return parts;
}

Str join(const std::vector<Str>& parts, std::string_view separator)
{
    Str text;
    for (const Str& part : parts)
        text.append(&part == &parts.front() ? "" : separator).append(part);
    return text;
}

bool isNumber(std::string_view type)
{
    return type == "real" || type == "integer" || type == "degrees" || type == "'length'" ||
           type == "'percentage'";
}

// The index of an element says nothing about a default.
Str describeDefault(std::string_view type, const Str& value)
{
    const bool isElement = findCommandClass(before(type, ' '));
    if (value.empty() || (isElement && value != "null"))
        return {};
    return type.starts_with('\'') ? '\'' + value + '\'' : value;
}

Str describeRange(const Str& low, const Str& high)
{
    if (low == high) // both empty, or the number cannot be set by itself
        return {};
    if (low.empty())
        return "up to " + high;
    return high.empty() ? "from " + low : low + " to " + high;
}

} // namespace

AskedPlayer::AskedPlayer()
    : player_(CreateQorinPlayer(reinterpret_cast<void*>(window_.winId()), nullptr, nullptr, nullptr))
{
    if (!player_)
        throw std::runtime_error("There is no player to ask");
    run("Player SetPlanoEnabled 1");
    run("ToolsPreferences MaxWalkSpeed 0"); // as it is without planograms
}

AskedPlayer::~AskedPlayer() { DestroyQorinPlayer(player_); }

Str AskedPlayer::run(const Str& statement)
{
    char16_t* const result = QorinPlayerDo(player_, statement.c_str());
    const Str text = QString::fromUtf16(result).toStdString();
    QorinFreeText(result);
    return text;
}

void AskedPlayer::makeScene()
{
    for (const char* const statement : scene)
        run(statement);
}

PropertyFacts AskedPlayer::ask(const CommandClass& commands, const CommandEntry& property)
{
    makeScene();
    const bool hasElements = commands.getUsage() != commands.getWord();
    for (const char* const selector : {"[0] ", "[1] "}) {
        const Str words = commands.getWord() + (hasElements ? selector : " ") + Str(property.getWord());
        const Str value = run(words);
        if (!value.empty())
            return {findRange(words, property.type, split(value)), describeDefault(property.type, value)};
    }
    return {};
}

// The parts of a value mostly share one range.
Str AskedPlayer::findRange(const Str& property, std::string_view type, const std::vector<Str>& value)
{
    const std::vector<Str> types = split(type);
    if (types.size() != value.size() || !std::all_of(types.begin(), types.end(), isNumber))
        return {};
    std::vector<Str> ranges;
    for (std::size_t part = 0; part < value.size(); ++part) {
        const Str high = findLimit(property, value, part, "");
        Str low = findLimit(property, value, part, "-");
        if (low == high && !low.empty()) // the sign does not count
            low = setPart(property, value, part, "0");
        ranges.push_back(describeRange(low, high));
    }
    const bool areEqual =
        std::all_of(ranges.begin(), ranges.end(), [&](const Str& range) { return range == ranges.front(); });
    return areEqual ? ranges.front() : join(ranges, ", ");
}

// Where two values far out become the same one, there is a limit. Angles, for one, are turned back instead.
Str AskedPlayer::findLimit(const Str& property, const std::vector<Str>& value, std::size_t part,
                           const Str& sign)
{
    const Str limit = setPart(property, value, part, sign + "1000000000000000");
    const bool isAnyInteger = limit == "2147483647" || limit == "-2147483648";
    const bool isLimit = !isAnyInteger && limit == setPart(property, value, part, sign + "3000000000000000");
    return isLimit ? limit : Str();
}

// Answers what becomes of the number.
Str AskedPlayer::setPart(const Str& property, std::vector<Str> value, std::size_t part, const Str& number)
{
    makeScene(); // some properties move others
    value[part] = number;
    run(property + ' ' + join(value, ","));
    return split(run(property)).at(part);
}

} // namespace qorin
