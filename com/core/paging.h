// Long lists in the shell come page by page.

#pragma once

// 1: the operator has seen enough.
int PressQEnterToQuit();
