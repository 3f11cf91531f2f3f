/* A viewer for models: a host in C, with no toolkit around the player.
 *
 *     viewer shop.qmo
 *
 * Drag to turn the model, and click to be told what is there. Escape closes the window. Anywhere else it
 * builds with: cc viewer.c $(pkg-config --cflags --libs qorin3dsharp x11 glib-2.0) */
#include <X11/Xlib.h>
#include <glib-unix.h>
#include <qorin3dsharp.h>
#include <stdio.h>
#include <stdlib.h>

static void* player;
static GMainLoop* loop;
static Atom closing;

/* Runs a statement, which is made as by printf. The answer stays until the next one. */
G_GNUC_PRINTF(1, 2) static const char* ask(const char* format, ...)
{
    static char* answer;
    va_list arguments;
    va_start(arguments, format);
    char* statement = g_strdup_vprintf(format, arguments);
    va_end(arguments);
    char16_t* result = QorinPlayerDo(player, statement);
    g_free(statement);
    g_free(answer);
    answer = g_utf16_to_utf8((const gunichar2*)result, -1, NULL, NULL, NULL);
    QorinFreeText(result);
    return answer;
}

static int onEvent(void* hostWindow, const char* text)
{
    (void)hostWindow;
    int instance;
    if (g_str_equal(text, "KeyDown 27")) /* Escape */
        g_main_loop_quit(loop);
    else if (sscanf(text, "Clicked %d", &instance) == 1) /* what the scripts below tell */
        g_print("%s\n", ask("Object[%d] Name", atoi(ask("Instance[%d] Object", instance))));
    return 0;
}

/* Messages come from the window manager, when the user closes the window, and from the player inside, which
 * asks for the keys when he clicks there. */
static gboolean onWindowEvent(gint connection, GIOCondition condition, void* display)
{
    (void)connection, (void)condition;
    while (XPending(display)) {
        XEvent event;
        XNextEvent(display, &event);
        if (event.type == ClientMessage && (Atom)event.xclient.data.l[0] == closing)
            g_main_loop_quit(loop);
    }
    return G_SOURCE_CONTINUE;
}

int main(int argc, char** argv)
{
    Display* display = XOpenDisplay(NULL);
    if (argc != 2 || !display) {
        g_printerr(display ? "Usage: viewer MODEL\n" : "There is no display\n");
        return 1;
    }
    Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 800, 600, 0, 0, 0);
    closing = XInternAtom(display, "WM_DELETE_WINDOW", False);
    XSetWMProtocols(display, window, &closing, 1);
    XStoreName(display, window, argv[1]);
    XMapWindow(display, window);
    XSync(display, False); /* now the player can find it */

    loop = g_main_loop_new(NULL, FALSE);
    g_unix_fd_add(ConnectionNumber(display), G_IO_IN, onWindowEvent, display);
    player = CreateQorinPlayer((void*)window, onEvent, NULL, ".");
    if (!player) {
        g_printerr("There can be no player; QORIN_TRACE=trace.txt tells why\n");
        return 1;
    }

    GString* file = g_string_new(argv[1]);
    g_string_replace(file, "'", "''", 0); /* a quote inside quotes */
    if (!g_str_equal(ask("Model Open '%s'", file->str), "OK")) {
        g_printerr("%s is no model\n", argv[1]);
        return 1;
    }
    g_string_free(file, TRUE);
    const int count = atoi(ask("Instance GetCount"));
    for (int i = 0; i < count; ++i) {
        const int script = atoi(ask("Script New"));
        ask("Script[%d] Code 'Player Tell ''Clicked %d'''", script, i);
        ask("Instance[%d] OnClickScript %d", i, script);
    }
    ask("Tool SetCurrent 'CameraOrbit'");
    ask("Camera DefaultView");

    g_main_loop_run(loop);
    DestroyQorinPlayer(player);
    XCloseDisplay(display);
    return 0;
}
