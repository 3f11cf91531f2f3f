#include "api/commands.h"

namespace qorin {

std::vector<CommandWord> joined(std::vector<CommandWord> commands, const std::vector<CommandWord>& more)
{
    commands.insert(commands.end(), more.begin(), more.end());
    return commands;
}

} // namespace qorin
