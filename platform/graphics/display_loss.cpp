#include "platform/graphics/window.h"
#include "platform/io/io.h"
#include "platform/kernel/host.h"

#include <X11/Xlib.h>
#include <dlfcn.h>
#include <pthread.h>

namespace {

int endThread(Display*)
{
    kernel::interrupt([] { printErr("the display has gone; the panel goes on without its window\n"); });
    pthread_exit(nullptr);
}

}  // namespace

void screen::outliveDisplay()
{
    void* const library = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);  // loaded when SDL has chosen X11
    if (void* const function = library ? dlsym(library, "XSetIOErrorHandler") : nullptr)
        reinterpret_cast<decltype(&XSetIOErrorHandler)>(function)(endThread);
}
