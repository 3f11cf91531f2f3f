// Speaks to two players as hosts do, in statements that mostly make sense. The input is lines, and each of
// them is a statement or a frame: its bytes choose from the tables of the command language, one after the
// other, and a line at its end goes on choosing what comes first. So a changed byte changes one statement.
//
// To see the statements of an input, run it with STATEMENTS=1 in the environment.
#include "../event_loop.h"
#include "api/command_class.h"
#include "api/command_classes.h"
#include "core/numbers.h"
#include "core/trace.h"
#include "platform/color_dialog.h"
#include "platform/desktop.h"
#include "platform/file_dialog.h"
#include "platform/message_box.h"
#include "platform/popup_menu.h"
#include "player/live_players.h"
#include "player/qorin_player_application.h"
#include "scene/preparation.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "view/qorin_view.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <span>

namespace qorin {
namespace {

void require(bool holds, std::string_view expectation, std::string_view about)
{
    if (holds)
        return;
    std::fprintf(stderr, "%s: %s\n", Str(expectation).c_str(), Str(about).c_str());
    std::abort();
}

class Line {
public:
    explicit Line(std::span<const std::uint8_t> bytes) : rest_(bytes) {}

    std::size_t choose(std::size_t count)
    {
        if (rest_.empty())
            return 0;
        const std::uint8_t byte = rest_.front();
        rest_ = rest_.subspan(1);
        return byte % count;
    }
    template <class Choices>
    auto chooseFrom(const Choices& choices)
    {
        return choices[choose(std::size(choices))];
    }

    int scripts = 0;

private:
    std::span<const std::uint8_t> rest_;
};

Str makeStatement(Line& line);

Str quoted(std::string_view text)
{
    Str quoted = "'";
    for (const char c : text)
        quoted.append(c == '\'' ? 2 : 1, c);
    return quoted + "'";
}

Str makeElement(Line& line)
{
    static constexpr std::string_view elements[] = {"0",    "1",   "0",   "1",     "2",  "3",
                                                    "null", "'a'", "'b'", "'A:B'", "-1", "2147483647"};
    return Str(line.chooseFrom(elements));
}

// A name, or a script. Every script around a quote doubles it, so a line has only a few of them.
Str makeText(Line& line)
{
    static constexpr std::string_view names[] = {"a", "b", "", "it's", "A:B", "\xC3\xA9\xFF"};
    const std::size_t choice = line.choose(std::size(names) + 4);
    if (choice < std::size(names))
        return quoted(names[choice]);
    if (++line.scripts > 6)
        return {};
    Str script;
    for (std::size_t count = choice - std::size(names) + 1; count > 0; --count)
        script += makeStatement(line) + ';';
    return qorin::quoted(script);
}

Str makeNumber(Line& line)
{
    static constexpr std::string_view numbers[] = {
        "0",   "1",    "2",     "-1",     "0.5",   "3",   "-0",         "90",          "0.001",
        "100", "1e-7", "1e-30", "-1e-45", "1e19",  "3e3", "3.4e38",     "-3.4e38",     "1e999",
        "nan", "-7.3", "180",   "12345",  "1e-20", "",    "2147483647", "-2147483648", "null"};
    return Str(line.chooseFrom(numbers));
}

// `type` is what the reference says: "Picture or player:Picture", "real,real", "0 or 1".
Str makeArgument(Line& line, std::string_view type)
{
    if (const std::size_t comma = type.find(','); comma != type.npos)
        return makeArgument(line, type.substr(0, comma)) + ',' + makeArgument(line, type.substr(comma + 1));
    if (const std::size_t next = type.find(" or "); next != type.npos)
        return makeArgument(line, line.choose(2) ? type.substr(0, next) : type.substr(next + 4));
    if (type.starts_with("player:"))
        return (line.choose(2) ? "A:" : "B:") + makeElement(line);
    if (type.starts_with('\''))
        return makeText(line);
    if (type == "element" || findCommandClass(type))
        return makeElement(line);
    const bool isWord = type == "0" || type == "1" || toLower(type.front()) != type.front();
    return isWord ? Str(type) : makeNumber(line);
}

Str makeStatement(Line& line)
{
    const CommandClass& commands = *line.chooseFrom(commandClasses());
    const CommandEntry entry = line.chooseFrom(commands.getCommands()).entry;
    if (entry.getWord() == "Save")
        return {}; // nothing here writes files
    Str statement = commands.getWord();
    if (line.choose(2))
        statement += '[' + makeElement(line) + ']';
    statement.append(" ").append(entry.getWord());
    std::string_view arguments = entry.usage;
    cutAt(arguments, ' ');
    const std::string_view type = entry.type.empty() ? arguments : entry.type;
    if (const std::size_t manner = line.choose(8); manner == 7)
        statement += ' ' + makeNumber(line) + makeText(line);
    else if (manner > 0 && !type.empty())
        statement += ' ' + makeArgument(line, type);
    return statement;
}

// The host does what events tell it: it runs a statement, or destroys the player that the event comes from.
struct Host : IQorinPlayerControl {
    void signal(const Str& eventText) override
    {
        hasLoop = true;
        if (eventText == "b") {
            if (const LivePlayers::Player player = livePlayers().remove(handle))
                player->close();
        } else if (const LivePlayers::Player player = livePlayers().find(handle)) {
            player->doCommand(before(eventText, ';'));
        }
    }
    const Str& getInitText() const override { return folder; }
    Str askText() override { return {}; }

    const Str folder = "/nowhere";
    void* handle = nullptr;
    bool hasLoop = false;
};

class Player {
public:
    explicit Player(std::string_view name)
    {
        auto host = std::make_unique<Host>();
        host_ = host.get();
        player_ = std::make_shared<QorinPlayerApplication>(std::move(host), [](IQorinApplication& made) {
            return std::make_unique<QorinView>(nullptr, made);
        });
        host_->handle = livePlayers().add(player_);
        player_->getSettings().name = name;
    }
    ~Player()
    {
        livePlayers().remove(host_->handle);
        player_->close();
    }
    Player(const Player&) = delete;
    Player& operator=(const Player&) = delete;

    // From here on, events reach the host while the statement runs that fires them.
    void startLoop()
    {
        waitFor([this] { return host_->hasLoop; });
    }

    bool isAlive() const { return livePlayers().find(host_->handle) != nullptr; }

    void run(const Str& statement)
    {
        static const bool isShown = std::getenv("STATEMENTS");
        if (isShown)
            std::fprintf(stderr, "%s  %s", player_->getSettings().name.c_str(), statement.c_str());
        const Str result = player_->doCommand(statement);
        if (isShown)
            std::fprintf(stderr, "  =>  %s\n", result.c_str());
        // Texts may hold anything, but only those that are scripts do.
        const Str numbers = result.find(';') == Str::npos ? ',' + result + ',' : Str();
        for (const char* const odd : {",nan,", ",inf,", ",-inf,", ",-0,"})
            require(numbers.find(odd) == Str::npos, "A result is no number", statement);
        // What was added is the last element.
        const std::string_view word = before(before(statement, ' '), '[');
        if (textToInt(result) > 0 && (statement.ends_with(" New") || statement.ends_with(" Copy")) &&
            word != "Model")
            require(player_->doCommand(Str(word) + " GetCount") == intToText(textToInt(result) + 1),
                    "The last index and the count differ", statement);
    }

    // Something of everything, so that most statements have something to act on. Some things need others that
    // come later in the alphabet.
    void fillScene()
    {
        for (int round = 0; round < 2; ++round)
            for (const CommandClass* const commands : commandClasses())
                if (commands->getWord() != "Model")
                    for (const std::string_view function : {" New 1", " SetCurrent 0"})
                        player_->doCommand(commands->getWord() + Str(function));
        player_->doCommand("Object[1] Shape 0");
        player_->doCommand("Instance SetCurrent 0"); // shown anew, an object has no current one
    }

    void prepareFrame()
    {
        QorUniverse& universe = *player_->getUniverse();
        finishUniverseLoad(universe);
        for (const QorObject& object : universe.objects) {
            const Box3& box = object.getBox();
            const bool isEmpty = box.min.x == Box3::Far;
            require(isEmpty || (box.valid() && std::isfinite(box.largestExtent())), "A box has no size",
                    object.getName());
        }
    }

private:
    Host* host_;
    std::shared_ptr<QorinPlayerApplication> player_;
};

// Answers what players ask, since nobody is there who clicks. Events arrive meanwhile, as beneath real
// dialogs.
void answerDialogs()
{
    const auto runLoop = [] { QCoreApplication::processEvents(); };
    replaceMessageBoxes([=](const MessageBox&) { return runLoop(), Answer::Yes; });
    replaceFileDialogs([=](const FileDialog&) { return runLoop(), Str(); });
    replaceColorDialogs([=](Color24 now) { return runLoop(), now; });
    replacePopupMenus([=](const Menu&) { return runLoop(), 0; });
}

} // namespace
} // namespace qorin

extern "C" int LLVMFuzzerInitialize(int* /*count*/, char*** /*arguments*/)
{
    using namespace qorin;
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    require(joinDesktop(), "There is no desktop", "offscreen");
    answerDialogs();
    setTraceListener([](std::string_view message) {
        require(message.find(" has failed") == message.npos, "An exception", message);
    });
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    using namespace qorin;
    Player a("A"), b("B");
    a.fillScene();
    if (size > 0 && data[0] % 8 == 0) // it takes some milliseconds
        a.startLoop();
    const auto endsLine = [](std::uint8_t byte) { return byte >= 240; };
    for (const std::uint8_t *next = data, *const end = data + size; next < end;) {
        const std::uint8_t* const lineEnd = std::find_if(next, end, endsLine);
        Line line({next, lineEnd});
        next = lineEnd + (lineEnd < end);
        const std::size_t choice = line.choose(16);
        Player& player = choice % 8 == 7 ? b : a;
        if (!player.isAlive())
            continue;
        if (choice < 14)
            player.run(makeStatement(line));
        else
            player.prepareFrame();
    }
    return 0;
}
