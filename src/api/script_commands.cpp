// The class "Script".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "scene/qor_script.h"

namespace qorin {

namespace {

Str runCode(Call& call, QorScript& script)
{
    // Which may delete the script.
    call.player.runScript(script.getCode(), {script.getUniverse()->findFolders(), call.guest});
    return "1";
}

} // namespace

const CommandClass& scriptCommands()
{
    static const CommandClass commands = nodeClass(
        "Script", &QorUniverse::scripts, "SCRIPT",
        {
            property("Code", as::text, &QorScript::getCode, &QorScript::setCode,
                     "Statements with semicolons or line breaks between them. One that begins with ! shows "
                     "its result in a message box."),
            elementFunction("Run", "0", runCode,
                            "Runs the code before it answers. What the statements in it answer is lost."),
        });
    return commands;
}

} // namespace qorin
