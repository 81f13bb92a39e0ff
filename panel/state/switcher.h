// What the switcher offers that the panel must know of.

#pragma once

bool isMEAvailable(int me);   // 4, the half M/E, always is
bool hasFourthKeyer(int me);  // a whole one
bool isLayered(int me);       // its transition works in layers
