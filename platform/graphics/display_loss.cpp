#include "platform/graphics/window.h"
#include "platform/io/io.h"
#include "platform/kernel/host.h"

#include <X11/Xlib.h>
#include <atomic>
#include <dlfcn.h>
#include <pthread.h>

namespace {

std::atomic<bool> isLost = false;

int endThread(Display*)
{
    isLost = true;
    kernel::interrupt(
        [] { printErr("the display has gone; the panel goes on without its windows until it is started again\n"); });
    pthread_exit(nullptr);
}

}  // namespace

void screen::outliveDisplay()
{
    void* const library = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);  // loaded when SDL has chosen X11
    if (void* const function = library ? dlsym(library, "XSetIOErrorHandler") : nullptr)
        reinterpret_cast<decltype(&XSetIOErrorHandler)>(function)(endThread);
}

void screen::loseDisplay() { endThread(nullptr); }

bool screen::isDisplayLost() { return isLost; }
