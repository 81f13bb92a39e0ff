// A module that the kernel's test loads by path.

#include "platform/kernel/shell.h"

static int greet(int number) { return 100 + number; }
SHELL_COMMAND(greet);

extern "C" [[gnu::visibility("default")]] int exportedGreeting() { return 42; }

int plainGreeting() { return 43; }

static const int task = taskSpawn("fromModule", 0, 0, 1000, greet, 1);
