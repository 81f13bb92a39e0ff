// A macro can be attached to any key: it then plays before or after what the key does itself. The operator holds the
// macro's key and the other one for two seconds; with a delete key in place of the macro's he takes it off again.

#pragma once

void noteMacros();  // before the first of two keys does its work: it may play another one, which the keypad then shows
void checkMacroKeys(unsigned firstPressed, unsigned secondPressed);  // both held now
