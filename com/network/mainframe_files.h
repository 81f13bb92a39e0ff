// The files that describe the installation. The mainframe serves them by TFTP; the panel writes each under the same
// name, where an object takes its contents in.

#pragma once

// False when the name of the application isn't told or is none for a path. Ends early once the attachment is given up.
bool loadMainframeFiles(const bool& isGivenUp);
