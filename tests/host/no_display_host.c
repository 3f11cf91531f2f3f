/* A program in C that has no display to show a player on: it gets null and goes on. */
#include <qorin3dsharp.h>
#include <stdio.h>

int main(void)
{
    void* player = CreateQorinPlayer((void*)1, NULL, NULL, "");
    char16_t* result = QorinPlayerDo(player, "Player GetVersion");
    if (player || !result || result[0])
        return 1;
    QorinFreeText(result);
    DestroyQorinPlayer(player);
    puts("still alive");
    return 0;
}
