// What a player and the host's database have to say to each other. It belongs to the player, and not to its
// planogram mode: what has been asked is answered when the host gets to it, whatever it shows by then.
#pragma once

#include "plano/db_command_sequence.h"
#include "plano/db_dialogues.h"

namespace qorin {

struct HostDatabase {
    DBCommandSequence commands;
    DBDialogues dialogues;
};

// Statements for the host's database. They wait while planogram mode is off. False for one that the host
// would take apart wrongly, which the error log then tells.
bool queueDBCommand(IQorinApplication& player, std::string_view statement, std::string_view status = {});
bool queueGenCommand(IQorinApplication& player, std::string_view name, std::string_view arguments,
                     std::string_view status = {});

} // namespace qorin
