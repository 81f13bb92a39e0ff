// The window of the host, for the display alone.
#pragma once

struct ugl_bitmap;

namespace screen {

/// Hands the window a finished picture; does nothing without a window. Never waits.
void present(const ugl_bitmap& picture);

}  // namespace screen
