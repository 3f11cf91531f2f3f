/* A program in C with a plain X11 window and a GLib loop, which is what a GTK program is to the player.
 *
 * An argument is a command that is run while the player shows, for example to take a screenshot. */
#define _GNU_SOURCE
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <dlfcn.h>
#include <glib.h>
#include <locale.h>
#include <qorin3dsharp.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#define CHECK(condition)                                                                                     \
    do {                                                                                                     \
        if (!(condition)) {                                                                                  \
            fprintf(stderr, "line %d: not so: %s\n", __LINE__, #condition);                                  \
            exit(1);                                                                                         \
        }                                                                                                    \
    } while (0)

static Display* display;
static Window window;

static int errorCount;

static int onXError(Display* where, XErrorEvent* error)
{
    (void)error;
    errorCount += where == display;
    return 0;
}

static Window paneWindow(void)
{
    Window root, parent, *children = NULL, pane = None;
    unsigned count = 0;
    if (XQueryTree(display, window, &root, &parent, &children, &count) && count == 1)
        pane = children[0];
    if (children)
        XFree(children);
    return pane;
}

static gboolean paneHasSize(unsigned width, unsigned height)
{
    Window root, pane = paneWindow();
    int x = 1, y = 1;
    unsigned w = 0, h = 0, border, depth;
    return pane && XGetGeometry(display, pane, &root, &x, &y, &w, &h, &border, &depth) && x == 0 && y == 0 &&
           w == width && h == height;
}

static gboolean paneIsSmall(void) { return paneHasSize(400, 300); }
static gboolean paneIsLarge(void) { return paneHasSize(640, 480); }

static gboolean paneIsVisible(void)
{
    XWindowAttributes attributes;
    return paneWindow() && XGetWindowAttributes(display, paneWindow(), &attributes) &&
           attributes.map_state == IsViewable;
}

/* In its far corner, where the picture ends. */
static gboolean paneShowsRed(void)
{
    XImage* image = XGetImage(display, paneWindow(), 639, 479, 1, 1, AllPlanes, ZPixmap);
    const gboolean isRed = image && (XGetPixel(image, 0, 0) & 0xffffff) == 0xff0000;
    if (image)
        XDestroyImage(image);
    return isRed;
}

static gboolean paneHasFocus(void)
{
    Window focus;
    int revert;
    XGetInputFocus(display, &focus, &revert);
    return focus == paneWindow();
}

/* A window on the screen besides that of the host. */
static gboolean menuIsOpen(void)
{
    Window root, parent, *children = NULL;
    XWindowAttributes attributes;
    unsigned count = 0;
    gboolean isOpen = FALSE;
    if (!XQueryTree(display, DefaultRootWindow(display), &root, &parent, &children, &count))
        return FALSE;
    while (count-- > 0)
        isOpen |= children[count] != window && XGetWindowAttributes(display, children[count], &attributes) &&
                  attributes.map_state == IsViewable && attributes.width > 1;
    if (children)
        XFree(children);
    return isOpen;
}

static gboolean menuIsClosed(void) { return !menuIsOpen(); }

static gboolean paneIsGone(void) { return paneWindow() == None; }

static gboolean wake(gpointer unused)
{
    (void)unused;
    return G_SOURCE_CONTINUE;
}

/* Runs the loop until the condition holds. The limit only ends a test that has failed. */
static gboolean waitFor(gboolean (*condition)(void))
{
    const gint64 limit = g_get_monotonic_time() + 20 * G_USEC_PER_SEC;
    while (!condition()) {
        if (g_get_monotonic_time() > limit)
            return FALSE;
        g_main_context_iteration(NULL, TRUE);
    }
    return TRUE;
}

static void runFor(int milliseconds)
{
    const gint64 end = g_get_monotonic_time() + milliseconds * (G_USEC_PER_SEC / 1000);
    while (g_get_monotonic_time() < end)
        g_main_context_iteration(NULL, TRUE);
}

static void openWindow(void)
{
    window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 400, 300, 0, 0, 0xffffff);
    XMapWindow(display, window);
    XSync(display, False);
}

int main(int argc, char** argv)
{
    char before[16], after[16];
    char* locale;
    void* player;

    /* Not what the environment says, which is what Qt goes by. */
    if (!setlocale(LC_NUMERIC, "de_DE.UTF-8"))
        puts("de_DE.UTF-8 is missing, so nothing is said about decimal commas");
    locale = strdup(setlocale(LC_ALL, NULL));
    snprintf(before, sizeof before, "%.2f", 1.5);

    display = XOpenDisplay(NULL);
    CHECK(display);
    XSetErrorHandler(onXError);
    g_timeout_add(5, wake, NULL);

    CHECK(!CreateQorinPlayer((void*)0x7fffff, NULL, NULL, NULL));

    openWindow();
    player = CreateQorinPlayer((void*)window, NULL, NULL, NULL);
    CHECK(player);
    CHECK(waitFor(paneIsSmall));
    CHECK(waitFor(paneIsVisible));
    XResizeWindow(display, window, 640, 480);
    CHECK(waitFor(paneIsLarge));
    QorinFreeText(QorinPlayerDo(player, "Background SetColor 1,0,0"));
    CHECK(waitFor(paneShowsRed));

    CHECK(system("xdotool mousemove 100 100 click 1") == 0);
    CHECK(waitFor(paneHasFocus));
    CHECK(system("xdotool key a") == 0);

    /* This loop goes on while a menu is open. */
    CHECK(menuIsClosed());
    CHECK(system("xdotool click 3") == 0);
    CHECK(waitFor(menuIsOpen));
    runFor(300);
    CHECK(menuIsOpen());
    CHECK(system("xdotool key Escape") == 0);
    CHECK(waitFor(menuIsClosed));
    if (argc > 1)
        CHECK(system(argv[1]) == 0);

    DestroyQorinPlayer(player);
    CHECK(waitFor(paneIsGone));

    /* The window goes first. */
    player = CreateQorinPlayer((void*)window, NULL, NULL, NULL);
    CHECK(player);
    CHECK(waitFor(paneIsVisible));
    XDestroyWindow(display, window);
    XSync(display, False);
    while (g_main_context_iteration(NULL, FALSE))
        ;
    openWindow();
    QorinFreeText(QorinPlayerDo(player, "Player GetVersion"));
    DestroyQorinPlayer(player);
    player = CreateQorinPlayer((void*)window, NULL, NULL, NULL);
    CHECK(player);
    CHECK(waitFor(paneIsVisible));

    /* The process is as it was: its numbers, its X errors, and no second GTK inside a GTK program. */
    snprintf(after, sizeof after, "%.2f", 1.5);
    CHECK(strcmp(before, after) == 0);
    CHECK(strcmp(setlocale(LC_ALL, NULL), locale) == 0);
    free(locale);
    errorCount = 0;
    XMapWindow(display, 0x7fffff);
    XSync(display, False);
    CHECK(errorCount == 1);
    CHECK(!dlopen("libgtk-3.so.0", RTLD_LAZY | RTLD_NOLOAD));
    printf("%s before and after\n", after);
    return 0;
}
