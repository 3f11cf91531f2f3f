#include "tests/host/compare/cases.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>

namespace compare {

using crossing::Story;
using crossing::Vocabulary;

namespace {

QStringList readLines(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        qFatal("%s cannot be read", qPrintable(path));
    return QString::fromUtf8(file.readAll()).split('\n');
}

// In front of an arrow, which tells what they are to answer. Small letters are for what a user does.
QStringList statementsIn(const QString& path)
{
    QStringList statements = {"Model New"};
    for (const QString& line : readLines(path))
        if (!line.startsWith('#') && line.contains("=>") && !line[0].isLower())
            statements << line.section("=>", 0, 0).trimmed();
    return statements;
}

QStringList examplesOfGuide()
{
    QStringList statements = {"Model New"};
    for (const QString& line : readLines(REFERENCE))
        if (line.startsWith("    "))
            for (const QString& part : line.split(';'))
                statements << part.section(" -> ", 0, 0).trimmed();
    return statements;
}

// In millimetres, and in a window in which the lines below find boards and products.
const Vocabulary& planning()
{
    static const Vocabulary words = {
        .states = {{"hold Control", "lift Control"},
                   {"UI SetActivity {planner's tool}", "UI SetActivity PlanoSODragWorldYZ"},
                   {"Plano SetAntiCollision 0", "Plano SetAntiCollision 1"},
                   {"Plano SchematicViewStyle 1; Plano ToggleSchematicView", "Plano ToggleSchematicView"},
                   {"Plano SaveAnalysisFile 1; Plano SaveSummaryReport 1\n"
                    "Plano AAReferenceColumn 'A'; Plano AACategoryColumn 'B'; Plano AAQuantityColumn 'C'",
                    ""},
                   {"Plano AAValueColumn 'D'", "Plano AAValueColumn '-'"},
                   {"Player SetUndoEnabled 1", ""}},
        .actions =
            {"take Model PlanoDragDropObject {item}.qmo; move {x},{y}; release",
             "take Model PlanoDragDropObject {item}.qmo; move {x},{y}; release",
             "take Model PlanoDragDropObject {item}.qmo; right {x},{y}; move {x},{y}; release",
             "take Plano AddGenericProduct; move {x},{y}; release",
             "press {x},{y}; move {x},{y}; release",
             "press {x},{y}; move {x},{y}; release",
             "press {x},{y}; move {x},{y}; key Escape; release",
             "press {x},{y}; release",
             "press {x},{y}; release; Plano {of what is selected}",
             "hold Control; press {x},{y}; release; press {x},{y}; release; lift Control\n"
             "menu {x},{y}; choose {arrangement}",
             "Instance SetCurrent {instance}; Plano {of what is selected}",
             "Instance SetCurrent {instance}; Plano {of what is selected}",
             "Instance SetCurrent {instance}; SO Destroy; Plano EnforceConstraints",
             "Plano AddBay",
             "Plano AppendProjectFromString <Model SaveToString>",
             "Plano PriceListFile 'sales.txt'; Plano ReferenceColumn 'A'; Plano RetailPriceColumn 'D'\n"
             "Plano QuantityColumn 'C'; Plano ComputeTurnover",
             "menu {x},{y}; choose {command}",
             "menu {x},{y}; choose Assortment Analysis\ntype sales.txt\ntype tables.html",
             "menu {x},{y}; choose New Generation Report\ntype report.html",
             "Plano SaveReport\ntype report.html",
             "Model Undo",
             "Model Save 'shop.qmo'; Model Open 'shop.qmo'"},
        .words = {{"item", {"tea", "tea", "tall", "tool", "tool"}},
                  {"x", {"60", "140", "200", "260", "320", "380", "440", "500", "580"}},
                  {"y", {"60", "100", "145", "200", "240", "275", "320", "360", "390", "430"}},
                  {"instance", {"1", "2", "3", "4", "5", "6", "7", "8"}},
                  {"planner's tool",
                   {"PlanoSODragWorldYZ", "PlanoMoveShelfWorldZ", "PlanoMoveBay", "PlanoPick",
                    "PlanoFontSize"}},
                  {"of what is selected",
                   {"SetShelfDist {length}", "SetShelfThickness {thickness}", "SetShelfWidth {length}",
                    "SetShelfDepth {length}", "SetShelfInclination -10", "SetProdName Soup",
                    "SetProdWidth {thickness}", "SetProdCount {thickness}", "RotateProductLeft",
                    "GetProdName", "SetTransparentShelf 1"}},
                  {"length", {"20", "45", "60", "100"}},
                  {"thickness", {"1", "3", "5", "10"}},
                  {"arrangement",
                   {"Align Left", "Align Right", "Align Top", "Align Bottom", "Space Horizontally",
                    "Hanging on Pegs", "Delete"}},
                  {"command",
                   {"Delete", "Undo", "View All", "Orthographic View", "Fit Bay Width", "Use for New Bays",
                    "Resize Item", "Hanging on Pegs", "Resting on Shelves"}},
                  {"tool",
                   {"METALSHELF", "PRESENTER", "DIVIDER2", "DIVIDER", "SHELF TALKER", "SHELF STRIP"}}},
        .beginning = {"size 640,480",
                      "box tea.qmo 60,90,140 type=product,reference=4711,name=Tea,stackable=1,target=2",
                      "box tall.qmo 80,100,420 type=product,reference=4712,name=Oil",
                      "box tool.qmo 100,200,60 type=tool,propType={tool}",
                      "write sales.txt "
                      "Article\\tGroup\\tPieces\\tRevenue\\n4711\\tTea\\t100\\t500\\n4712\\tOil\\t20\\t300",
                      "Player SetPlanoEnabled 1; Plano NewProject; Plano SetBayNumberOfShelves 4",
                      "Plano AddBay; Camera DefaultView; UI SetActivity PlanoSODragWorldYZ",
                      "take Model PlanoDragDropObject {item}.qmo; move {x},{y}; release"},
        .scenes = 2};
    return words;
}

// Scenes in several folders, which share pictures and lead to each other.
const Vocabulary& authoring()
{
    static const Vocabulary words = {
        .states = {{"Model SavePictures 0", "Model SavePictures 1"},
                   {"ToolsPreferences Experiencing 0", "ToolsPreferences Experiencing 1"}},
        .actions =
            {"Picture New; Picture[{index}] FileName '{picture}'",
             "Picture New; Picture[{index}] FileName '{picture}'; Model Save '{scene}'",
             "Material[{index}] Texture {index}", "Picture Simplify; Picture DeleteAllUnused",
             "Script New; Script[0] Code '{code}'; Instance[{index}] {moment}Script 0; Model Save '{scene}'",
             "Script New; Script[0] Code '{code}'; Model {moment}Script 0; Model Save '{scene}'",
             "Model Open '{scene}'", "Model Open '{scene}'; move {x},{y}; turn", "Model Add '{scene}'",
             "Model Add '{scene}'; Picture Simplify", "Model DropObject {scene},0,1,0",
             "Model Save '{scene}'", "move {x},{y}", "press {x},{y}; release",
             "take Material[{index}] DragDrop; right {x},{y}; move {x},{y}; release",
             "take Material[{index}] DragDrop; move {x},{y}; release"},
        .words = {{"picture", {"pictures/oak.png", "pictures/wall.png", "../../pictures/oak.png"}},
                  {"scene", {"day/a/room.qmo", "day/b/room.qmo", "hall.qmo"}},
                  {"code",
                   {"Model Open ''{scene}''", "Model Open ''room.qmo''", "Model Add ''{scene}''",
                    "Player Tell ''Here''", "SO Destroy"}},
                  {"moment", {"OnClick", "OnMouseDown", "OnMouseOut", "OnMouseOver", "OnMouseUp"}},
                  {"index", {"0", "1", "2", "3"}},
                  {"x", {"60", "100", "130", "160", "190", "220", "250"}},
                  {"y", {"40", "70", "100", "120", "140", "170", "200"}}},
        .beginning = {"Snapshot RenderToPath 'pictures/oak.png'; Snapshot RenderToPath 'pictures/wall.png'",
                      "Model Save 'hall.qmo'; Model Save 'day/a/room.qmo'; Model Save 'day/b/room.qmo'"},
        .scenes = 2};
    return words;
}

} // namespace

Story toStory(const QStringList& lines)
{
    Story story;
    for (const QString& line : lines)
        story.push_back({line, static_cast<int>(story.size())});
    return story;
}

std::vector<Story> writtenStories()
{
    std::vector<Story> stories = {toStory(examplesOfGuide())};
    const QDir folder(STATEMENTS_FOLDER);
    for (const QString& name : folder.entryList({"*.txt"}))
        stories.push_back(toStory(statementsIn(folder.filePath(name))));
    return stories;
}

Story tellStory(std::uint32_t seed)
{
    const Vocabulary* const all[] = {&planning(), &authoring(), &planning(), &crossing::allThatMayHappen()};
    return crossing::tellStory(*all[seed % std::size(all)], seed);
}

} // namespace compare
