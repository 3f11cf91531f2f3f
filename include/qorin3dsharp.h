/* The C interface of qorin3dsharp: an interactive 3D player in a window of your program.
 *
 *     void *player = CreateQorinPlayer(window, onEvent, NULL, "/home/me/models");
 *     char16_t *result = QorinPlayerDo(player, "Material GetCount");
 *     QorinFreeText(result);
 *     DestroyQorinPlayer(player);
 *
 * THREADS. Make every call from one thread: the one that runs your windows and their event loop. Callbacks
 * come on that thread too, either inside one of your calls or from your event loop. A call from another
 * thread does nothing but write why into the trace, see ERRORS; QorinFreeText alone may come from anywhere.
 *
 * EVENT LOOP. The player lives on your loop and has none of its own. Qt, GTK and GLib programs need do
 * nothing. A program with a bare X11 loop, or any other, calls this often (every few milliseconds, or
 * whenever it is idle), and while it returns true:
 *
 *     g_main_context_iteration(NULL, FALSE);
 *
 * It comes from <glib.h>: the package libglib2.0-dev, and glib-2.0 for pkg-config.
 *
 * While a dialog of the player is open, such as a message box or one that asks for a file, that call returns
 * only when the user has closed it, and so does a QorinPlayerDo that has opened one. GLib's sources run
 * meanwhile, but the rest of your loop does not: your own windows stand still, unless a g_timeout_add sees to
 * them. Menus do not stop your loop.
 *
 * STATEMENTS. The guide explains them all: docs/statements.md in the source, and once installed
 * share/doc/qorin3dsharp/statements.md.
 *
 * TEXT. What you pass is UTF-8; bytes that are not valid UTF-8 are read as Windows-1252. Callbacks get UTF-8.
 * Results are UTF-16.
 *
 * ERRORS. A result alone does not always tell whether its statement has failed. One that fails
 *
 *     to read something  answers an empty text;
 *     to set a property  answers the value that the property keeps (success answers the former one);
 *     to make or find    answers "null" in place of an index;
 *     to do all else     answers "0" in place of "1", or an empty text.
 *
 * To see what went wrong, set the environment variable QORIN_TRACE to the name of a file before you make
 * players: they write every statement, result, event and error there, and why a player could not be made.
 *
 * YOUR PROCESS. No exception leaves the library, and it never ends the process. It keeps your locale, and
 * writes nothing to the standard output. Once loaded it stays loaded: dlclose does not remove it. Exit on the
 * thread of the players, be they destroyed or not. A process that you fork has none of the library's threads:
 * it may only call exec or _exit.
 */
#ifndef QORIN3DSHARP_H
#define QORIN3DSHARP_H

#ifndef __cplusplus
#include <uchar.h> /* char16_t */
#endif

#if defined(__GNUC__)
#define QORIN_API __attribute__((visibility("default")))
#else
#define QORIN_API
#endif

#ifdef __cplusplus
extern "C" {
#endif

/* The player tells something: a word, often followed by a blank and more. `hostWindow` is the window that the
 * player was made in. The text is valid until you return. The returned value has no meaning yet; return 0.
 * You may do anything here, also run an event loop, send statements and destroy the player that calls. */
typedef int (*QorinEventCallback)(void* hostWindow, const char* eventText);

/* The player asks for the password of a model that is to be opened. Return it, or null when you have none; it
 * is copied at once. Both arguments belong to the player: leave them alone. You may do anything here, as in
 * the other callback, such as ask the user in a dialog. */
typedef const char* (*QorinTextCallback)(void* control, void* destination);

/* Makes a player that fills `hostWindow` and follows its size.
 *
 * `hostWindow` is the native id of a window, as a pointer-sized value:
 *   Qt         (void *)widget->winId()
 *   GTK 3, 4   (void *)gdk_x11_window_get_xid(...), (void *)gdk_x11_surface_get_xid(...)
 *   X11        (void *)window
 *   Tk         frame.winfo_id(), after frame.update()
 *
 * A Qt program that puts its window on top of all others later on calls
 * window->windowHandle()->setFlag(Qt::WindowStaysOnTopHint), and in Qt 5 does not hide it afterwards. After
 * window->setWindowFlag, Qt 6.4 paints nothing more in your own widgets beside the player, and Qt 5 loses the
 * player.
 *
 * In GTK 3, take a realized widget that has a window of its own, such as a GtkDrawingArea.
 *
 * In GTK 4 that is the whole window, since its widgets have none of their own, and the player would cover
 * them all. So make and map an X window of your own where the player is to be (XCreateSimpleWindow, with that
 * id as parent), move it with your layout, and hand over that one. Its place and size are
 * gtk_widget_compute_bounds plus gtk_native_get_surface_transform, times gtk_widget_get_scale_factor. Unmap
 * it while its tab is hidden.
 *
 * Windows of other toolkits must be on the X server that DISPLAY names; under Wayland that is Xwayland. The
 * window must have reached the server, so call XSync or gdk_display_sync after you have made it. With
 * QT_QPA_PLATFORM=offscreen only the widgets of a Qt program can be used, and no display is needed.
 *
 * In all but Qt programs, the player has the keyboard from a click in it until the next one beside it. To
 * take it back yourself, call XSetInputFocus for your window, or focus_force in Tk; gtk_window_present may
 * not do it.
 *
 * A plain X window gets a ClientMessage not only when the user closes it, but also when he clicks into the
 * player, which then asks for the keys. So see whether it is WM_DELETE_WINDOW.
 *
 * Both callbacks may be null. `startText` is the folder that relative paths in statements start from; null
 * stands for an empty text. It is copied.
 *
 * Returns a handle for the functions below, or null when there can be no player (QORIN_TRACE tells why):
 *   - no display can be reached, or `hostWindow` is no window there;
 *   - the program has a QCoreApplication or QGuiApplication, but no QApplication;
 *   - the call comes from another thread than the one that Qt runs on;
 *   - memory ran out.
 *
 * Destroy the player before its window. Where the window goes first, the player stays usable but unseen, and
 * its handle must still be destroyed. */
QORIN_API void* CreateQorinPlayer(void* hostWindow, QorinEventCallback eventCallback,
                                  QorinTextCallback textCallback, const char* startText);

/* Runs one statement and returns its result, which is an empty text where there is nothing to say and where
 * the player is null or destroyed, or lives on another thread; see ERRORS for statements that fail. Null only
 * when memory ran out.
 *
 * The result ends with a zero. Its length in bytes, without that zero, is in the 32 bits before its first
 * character, since a result may itself hold zeros. Free it with QorinFreeText. */
QORIN_API char16_t* QorinPlayerDo(void* player, const char* statement);

/* Removes the player from its window. No callback comes afterwards. A null handle, or one that was destroyed
 * already, is ignored: handles are never used again. */
QORIN_API void DestroyQorinPlayer(void* player);

/* Frees a result of QorinPlayerDo. Null is ignored. */
QORIN_API void QorinFreeText(char16_t* text);

#ifdef __cplusplus
}
#endif

#endif
