// The disk of an HD mainframe, with the clips and stills of its recorder, lies at "/mfhdd".
#pragma once

// Mounts it, unless that is done for this mainframe; `anew`: in any case. False: it isn't there. Waits some seconds for
// a mainframe that is silent.
bool mountMainframeDisk(bool anew);
// The same in a task of its own, so that the menu goes on.
void remountMainframeDisk();
