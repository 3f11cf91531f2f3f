// Lets go of the library while a player lives, as a plug-in does that forgets to destroy it. The pane still
// gets its events, so its code must still be there.
#include <QApplication>
#include <QWidget>
#include <dlfcn.h>
#include <qorin3dsharp.h>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QWidget window;
    window.show();

    void* library = dlopen(argv[1], RTLD_NOW | RTLD_LOCAL);
    if (!library)
        return 1;
    const auto create = reinterpret_cast<decltype(&CreateQorinPlayer)>(dlsym(library, "CreateQorinPlayer"));
    if (!create || !create(reinterpret_cast<void*>(window.winId()), nullptr, nullptr, nullptr))
        return 2;
    dlclose(library);

    window.resize(400, 300);
    window.grab();
    QApplication::processEvents();
    return 0;
}
