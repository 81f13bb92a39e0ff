// What the operator works on may be out of use for a while, because a colleague has changed the effect or the recorder.
// Another object stands in for it then, and the first one comes back with its use. The touch screen and the positioner
// both ask here, so they are always at the same one.

#pragma once

#include "com/core/types.h"

TCmdDestObj inUse(TCmdDestObj object);
