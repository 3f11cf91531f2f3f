#include "tests/host/crossing/story.h"

#include <QDeadlineTimer>
#include <QRegularExpression>

#include <algorithm>
#include <vector>

namespace crossing {

namespace {

constexpr int TimeToShorten = 120'000; // milliseconds

const std::vector<Vocabulary::State> States = {
    {"Player RefreshDisplay 0", "Player RefreshDisplay 1"},
    {"Player Visible 0", "Player Visible 1"},
    {"hide", "show"},
    {"minimise", "show"},
    {"size {small}", "size 320,240"},
    {"View FullScreen 1", "View FullScreen 0"},
    {"Animation Recording 1; Animation CurrentFrame {frame}", "Animation Recording 0"},
    {"Animation LastFrame 1000000; Animation Play", "Animation Stop"},
    {"Tool SetCurrent '{Tool}'; press {point}; move {point}", "release"},
    {"take {in hand}; move {point}", "release"},
    {"take {in hand}; move {point}", "key Escape; release"},
    {"Script New; Script[0] Code '!Player GetVersion'; Script[0] Run", ""},
    {"Model OpenAsync 'SERVER'", "serve"},
    {"Model AddAsync 'SERVER'", "serve"},
    {"Player SetPlanoEnabled 1", "Player SetPlanoEnabled 0"},
    {"Player SetPlanoEnabled 1; Plano NewProject; Plano AddBay; Plano AddBay", "Player SetPlanoEnabled 0"},
    {"{planogram}; stock {point}; stock {point}", "Player SetPlanoEnabled 0"},
    {"{planogram}; stock {point}; stock {point}; Plano ToggleSchematicView",
     "Plano ToggleSchematicView; Player SetPlanoEnabled 0"},
    {"Player SetUndoEnabled 0", "Player SetUndoEnabled 1"},
    {"Model DropObject part.qmo,0.2,0.4,0.5", ""},
    {"Model DropObject part.qmo,0,1,0; View RunCommand 'SOAccess'",
     "Object SetCurrent 0; Object SetCurrent 'Bay'"},
    {"other Instance[{index}] Material Main:{index}", "other Instance[{index}] Material null"},
    {"Instance[{index}] Material Other:{index}", "Instance[{index}] Material null"},
    {"on {event} turn", ""},
    {"on {event} {action}", ""},
    {"Camera Perspective 0", "Camera Perspective 1"},
    {"Camera Stereo 1", "Camera Stereo 0"},
    {"Renderer Shading {shading}", "Renderer Shading Textured"},
    {"View {symbols}Visible 1", "View {symbols}Visible 0"},
    {"hold Control", "lift Control"},
    {"Model Tooltip 'Here'", "Model Tooltip ''"},
};

const QStringList Actions = {
    "Model New",
    "Model Open 'shelf.qmo'",
    "Model Open 'part.qmo'",
    "Model Open 'cut.qmo'",
    "Model Add 'part.qmo'",
    "Model OpenAsync 'shelf.qmo'; serve",
    "Model OpenAsync 'SERVER'; serve",
    "Model OpenAsync 'SERVER'; {new scene}; turn; remember; serve; same",
    "Model Save 'shelf.qmo'",
    "Object[{object}] Save '{model}.qmo'",
    "Model DropObject {model}.qmo,0,1,0",
    "Model Undo",
    "Player SetUndoEnabled 1; release; turn; remember; {step}; undo",
    "Player SetUndoEnabled 1; release; turn; remember; {step}; undo",
    "SO Destroy",
    "Instance[{index}] Delete",
    "Instance New {object}",
    "Instance[{index}] Position {real},{real},{real}",
    "Object[{object}] {movement}",
    "Object {movement}",
    "Instance SetCurrent {index}",
    "Object SetCurrent {index}",
    "{list}[{index}] Copy",
    "{list}[{index}] Delete",
    "{list} {tidy}",
    "{Property}",
    "{Property}",
    "{Property}",
    "View RunCommand '{Command}'",
    "Tool SetCurrent '{Tool}'",
    "Tool SetCurrent '{Tool}'; press {point}; move {point}; release",
    "Tool SetCurrent '{mover}'; press {point}; move {point}; release",
    "press {point}; move {point}; release",
    "Tool SetCurrent '{mover}'; press {point}; move {point}; turn; remember; {shrink}; turn; same; show; "
    "size 320,240",
    "press {point}; move {point}; key Escape; release",
    "Tool SetCurrent '{planner}'; release; turn; remember; press {point}; move {point}; turn; key "
    "Escape; release; turn; same",
    "press {point}; release",
    "press {point}; release",
    "menu {point}; key Escape",
    "take {in hand}; move {point}; release; turn",
    "{in hand}; press {point}; release; take {in hand}; release; turn", // also beside the window
    "{object class} Drop {point}",
    "Background SetColor {color}",
    "Camera DefaultView",
    "size {size}; turn; size 320,240",
    "key {key}",
    "paint {point}",
    "Model Open 'door.qmo'; move {point}; rest; Model Open 'shelf.qmo'",
    "Plano AddBay",
    "stock {point}",
    "UI SetActivity {planner}; press {point}; release; {planning}",
    "Player SetUndoEnabled 1; UI SetActivity {planner}; press {point}; release; turn; remember; {planning}; "
    "undo",
    "UI SetActivity {planner}; press {point}; move {point}; turn; {planning}; move {point}; turn; key "
    "{key}; release",
    "take Plano AddGenericProduct; move {point}; release; turn",
    "other quit",
    "on {event} quit",
    "turn",
    "other {action}",
};

// What may stand for a word in braces, beside the guide's own.
const Words OurWords = {
    {"action", Actions},
    {"step",
     {"Tool SetCurrent '{Tool}'; press {point}; move {point}; release",
      "Tool SetCurrent '{mover}'; press {point}; move {point}; release",
      "Tool SetCurrent '{Tool}'; press {point}; release", "SO Destroy",
      "take {in hand}; move {point}; release; turn", "View RunCommand '{Command}'"}},
    {"planogram",
     {"Player SetPlanoEnabled 1; Player SetUndoEnabled 1; Plano NewProject; Plano AddBay; Plano AddBay; "
      "UI SetActivity PlanoSODragWorldYZ; Camera DefaultView; turn"}},
    {"planning",
     {"Plano SetProdName Tea", "Plano SetProdWidth {length}", "Plano SetProdHeight {length}",
      "Plano SetProdDepth {length}", "Plano SetProdCount {integer}", "Plano RotateProductLeft",
      "Plano SetShelfDist {length}", "Plano SetShelfWidth {length}", "Plano SetShelfDepth {length}",
      "Plano SetShelfThickness 5", "Plano SetShelfInclination 20", "Plano SetShelfMaxFacings {integer}",
      "Plano SetShelfLateralOffset 10", "Plano AddBay", "Plano EnforceConstraints", "SO Destroy",
      "SO Destroy; Plano EnforceConstraints", "Instance Delete"}},
    {"length", {"5", "15", "40", "90"}},
    {"model", {"part", "object"}},
    {"new scene", {"Model New", "Model Open 'shelf.qmo'"}},
    {"movement", {"Center", "Rotate X", "Rotate Y", "Rotate Z", "Scale 0.1", "Scale 3"}},
    {"shrink", {"size {small}", "hide", "minimise"}},
    {"point", {"{x},{y}"}},
    {"x", {"20", "60", "100", "130", "160", "190", "220", "250", "300"}},
    {"y", {"15", "40", "70", "100", "120", "140", "170", "200", "225"}},
    {"size", {"{x},{y}", "{small}"}},
    {"small", {"3,2", "320,8", "8,240", "1,1"}},
    {"index", {"0", "1", "2", "3", "4", "5"}},
    {"frame", {"1", "5", "20"}},
    {"color", {"1,0,0", "0,0,0", "0.5,0.7,1", "255,255,255"}},
    {"shading", {"Wireframe", "Flat", "Realistic"}},
    {"symbols", {"ParentHooks", "ChildHooks", "HotSpots", "HotSegments", "Lights"}},
    {"event", {"ToolActionStarting", "ToolActionFinished", "ToolClickStarting", "ModelOpened", "Refresh"}},
    {"key", {"Escape", "Escape", "Delete", "Space", "Up", "A", "Control", "Shift"}},
    {"object", {"'Box'", "'Packets'", "'Bay'", "'Lamp'"}},
    {"object class", {"Material[{index}]", "Color[{index}]", "Object[{index}]"}},
    {"list",
     {"Color", "Material", "Object", "Instance", "Picture", "Script", "LightSource", "ParentHook",
      "ChildHook"}},
    {"tidy", {"New", "Simplify", "DeleteAllUnused"}},
    {"mover",
     {"InstanceFrontalPlaneMove", "InstanceHorizontalPlaneMove", "InstanceRotate", "InstanceSizing",
      "InstanceDragDrop", "InstanceMoveSingleAxis"}},
    {"planner",
     {"PlanoSODragWorldYZ", "PlanoSODragWorldYZ", "PlanoMoveShelfWorldZ", "PlanoMoveBay", "PlanoPlaneMoveBay",
      "PlanoRotateBay", "InstanceSizing"}},
    {"in hand",
     {"Material[{index}] DragDrop", "Color[{index}] DragDrop", "Object[{object}] DragDrop",
      "Object DragDropPath 'part.qmo','Packets'"}},

    // What the reference says that properties take.
    {"real", {"0", "0.2", "0.5", "1", "2", "-1"}},
    {"degrees", {"0", "30", "90", "-45"}},
    {"integer", {"0", "1", "2", "7"}},
    {"'text'", {"''", "'Tea'", "'It''s'"}},
    {"'length'", {"'20'", "'60'"}},
    {"'percentage'", {"'50'"}},
    {"'column'", {"'A'", "'-'"}},
};

template <class Choices>
const auto& chooseFrom(const Choices& choices, qorin::Dice& dice)
{
    return choices[dice.below(static_cast<std::uint32_t>(std::size(choices)))];
}

class Teller {
public:
    Teller(const Vocabulary& vocabulary, std::uint32_t seed) : vocabulary_(vocabulary), dice_(seed) {}

    Story tell()
    {
        for (const QString& line : vocabulary_.beginning)
            say(line, ++deed_);
        for (int scenes = 0; scenes < vocabulary_.scenes; ++scenes)
            tellScene();
        return story_;
    }

private:
    void tellScene()
    {
        struct Entered {
            const Vocabulary::State* state;
            int deed;
        };
        std::vector<Entered> entered;
        for (std::uint32_t states = dice_.below(4); states > 0; --states) {
            entered.push_back({&chooseFrom(vocabulary_.states, dice_), ++deed_});
            say(entered.back().state->enter, deed_);
            act();
        }
        act();
        for (; !entered.empty(); entered.pop_back())
            say(entered.back().state->leave, entered.back().deed);
        say("check", ++deed_);
    }

    void act()
    {
        for (std::uint32_t actions = dice_.below(3); actions > 0; --actions)
            say(chooseFrom(vocabulary_.actions, dice_), ++deed_);
    }

    // What nobody has explained is a number, such as a "width".
    const QString& meaningOf(const QString& word)
    {
        for (const Words* const words : {&vocabulary_.words, &guide()})
            if (const auto meanings = words->find(word); meanings != words->end())
                return chooseFrom(*meanings, dice_);
        return chooseFrom(vocabulary_.words.find("real").value(), dice_);
    }

    void say(QString text, int deed)
    {
        static const QRegularExpression inBraces("\\{([^{}]+)\\}");
        for (QRegularExpressionMatch word; (word = inBraces.match(text)).hasMatch();)
            text.replace(word.capturedStart(), word.capturedLength(), meaningOf(word.captured(1)));
        for (const QString& line : text.split('\n', Qt::SkipEmptyParts))
            story_.push_back({line, deed});
    }

    const Vocabulary& vocabulary_;
    qorin::Dice dice_;
    Story story_;
    int deed_ = 0;
};

Story without(const Story& story, int firstDeed, int count)
{
    Story rest;
    std::ranges::copy_if(story, std::back_inserter(rest), [=](const Line& line) {
        return line.deed < firstDeed || line.deed >= firstDeed + count;
    });
    return rest;
}

} // namespace

Story tellStory(const Vocabulary& vocabulary, std::uint32_t seed) { return Teller(vocabulary, seed).tell(); }

const Vocabulary& allThatMayHappen()
{
    static const Vocabulary all = [] {
        Words words = OurWords;
        words["Property"] = guide()["Property"];
        // They are states, or about the pictures that tell whether all is well.
        words["Property"].removeIf([](const QString& property) {
            return property.startsWith("Player ") || property.startsWith("Snapshot ");
        });
        return Vocabulary{States, Actions, words};
    }();
    return all;
}

Story shorten(Story story, const std::function<bool(const Story& part)>& isLikeThat)
{
    const QDeadlineTimer limit(TimeToShorten);
    const int deeds = story.empty() ? 0 : story.back().deed + 1;
    for (int count = deeds / 2; count > 0; count /= 2)
        for (int deed = 0; deed < deeds && !limit.hasExpired(); deed += count)
            if (const Story shorter = without(story, deed, count);
                shorter.size() < story.size() && isLikeThat(shorter))
                story = shorter;
    return story;
}

} // namespace crossing
