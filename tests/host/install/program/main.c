#include <qorin3dsharp.h>
#include <stddef.h>

/* No window, no player; but the header, the library and all that it needs were found. */
int main(void) { return CreateQorinPlayer(NULL, NULL, NULL, NULL) != NULL; }
