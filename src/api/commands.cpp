#include "api/commands.h"

namespace qorin {

std::vector<Command> joined(std::vector<Command> commands, const std::vector<Command>& more)
{
    commands.insert(commands.end(), more.begin(), more.end());
    return commands;
}

} // namespace qorin
