// Stands in front of the player's library, as an older version would, and hangs shelves lower than that.
#include <dlfcn.h>
#include <qorin3dsharp.h>

#include <string_view>

char16_t* QorinPlayerDo(void* player, const char* statement)
{
    static const auto real = reinterpret_cast<decltype(&QorinPlayerDo)>(dlsym(RTLD_NEXT, "QorinPlayerDo"));
    const bool hangsShelf = std::string_view(statement) == "Plano SetShelfDist 60";
    return real(player, hangsShelf ? "Plano SetShelfDist 50" : statement);
}
