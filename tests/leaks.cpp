// Leaks that the sanitizer is not to tell: what libraries keep until the program ends.
#include <sanitizer/lsan_interface.h>

const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }
