// Where the build has put what tests need beside their program. Only places.cpp is compiled with these paths, so that the
// compiler cache serves all other files in each work tree.

#pragma once

extern const char* const PICTURES;          // the menus' bitmaps
extern const char* const PROTOCOL_MODULES;  // for devices on serial lines
extern const char* const LOOKS;             // how controls and pages have to look
