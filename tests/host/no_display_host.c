/* A program in C that has no display to show a player on: it gets null, reads why, and goes on. */
#define _GNU_SOURCE
#include <qorin3dsharp.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

int main(void)
{
    char path[] = "/tmp/no_display_XXXXXX", line[200] = "";
    FILE* trace = fdopen(mkstemp(path), "r");
    void* player;
    char16_t* result;

    setenv("QORIN_TRACE", path, 1);
    player = CreateQorinPlayer((void*)1, NULL, NULL, "");
    result = QorinPlayerDo(player, "Player GetVersion");
    if (player || !result || result[0])
        return 1;
    QorinFreeText(result);
    DestroyQorinPlayer(player);

    if (!trace || !fgets(line, sizeof line, trace) || !strstr(line, "DISPLAY"))
        return 2;
    fclose(trace);
    unlink(path);
    puts("still alive");
    return 0;
}
