// The class "Script".
#include "api/command_classes.h"
#include "api/node_commands.h"
#include "scene/qor_script.h"

namespace qorin {

namespace {

Str runCode(Call& call, QorScript& script)
{
    call.player.runScript(script.getCode()); // which may delete the script
    return "1";
}

} // namespace

const CommandClass& scriptCommands()
{
    static const CommandClass commands =
        nodeClass("Script", &QorUniverse::scripts, "SCRIPT",
                  {
                      property("Code", as::text, &QorScript::getCode, &QorScript::setCode),
                      elementFunction("Run", "0", runCode),
                  });
    return commands;
}

} // namespace qorin
