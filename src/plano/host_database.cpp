#include "plano/host_database.h"

#include "workspace/i_qorin_application.h"

namespace qorin {

namespace {

template <class Append>
bool queue(IQorinApplication& player, std::string_view shown, Append append)
{
    if (!append(player.getDatabase().commands)) {
        player.log("Prohibited database statement \"" + Str(shown) + '"');
        return false;
    }
    player.requestTick();
    return true;
}

} // namespace

bool queueDBCommand(IQorinApplication& player, std::string_view statement, std::string_view status)
{
    return queue(player, statement,
                 [&](DBCommandSequence& commands) { return commands.append(statement, status); });
}

bool queueGenCommand(IQorinApplication& player, std::string_view name, std::string_view arguments,
                     std::string_view status)
{
    return queue(player, name, [&](DBCommandSequence& commands) {
        return commands.appendGenCommand(name, arguments, status);
    });
}

} // namespace qorin
