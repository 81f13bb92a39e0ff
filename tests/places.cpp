/*
 * Turns the folders given by the build into linkable constants.
 */
#include "tests/places.h"

const char* const PICTURES = PICTURES_FOLDER;
const char* const PROTOCOL_MODULES = PROTOCOLS_FOLDER;
const char* const LOOKS = LOOKS_FOLDER;
