// What all widgets draw with: the menus' fonts and colours, and the pictures on "/bitmaps". Everything is made at its
// first use and stays; pictures belong to these functions.
#pragma once

#include "platform/toolkit/types.h"

class ZafBitmapStruct;
class ZafDisplay;
class ZafWindowObject;

// All are bold.
enum EFont { FONT_FIXED_14, FONT_FIXED_18, FONT_10, FONT_14, FONT_18 };

enum EColor {
    COLOR_KEY,    // transparent in pictures
    COLOR_FRAME,  // frames and popups
    COLOR_PAGE,
};

// The display's handle, -1 for a font that it refused. A number beyond the table means FONT_14.
signed char GetFont(EFont font);
// An entry of the palette. A number beyond the table means COLOR_PAGE.
u8 GetColor(EColor color);
// An entry that shows the colour, made if there is none yet.
u8 FindColor(int red, int green, int blue);

// Reads "/bitmaps/" and the name: an uncompressed picture of 24 bits a pixel. One that was read before is shared. Null
// on failure.
ZafBitmapStruct* ReadBMPFromFile(const char* name, u8 reportMissing);
// What lies behind all pages; null if there is none.
ZafBitmapStruct* GetBgndBMP();
// 0 to 514; null for patterns without a picture.
ZafBitmapStruct* GetWipePatternBMP(int pattern);

// Fills the region in the display's colours, with round corners: bit 0 top left, 1 top right, 2 bottom left, 3 bottom
// right.
void RoundedRect(const ZafRegionStruct& region, ZafDisplay* display, int radius, int corners);

// Fills a region of an object with what lies behind it: the picture of all pages if that has the pages' colour, else
// the colour. `linesAbove`: the region stands for one that begins so much further up.
void DrawGround(const ZafWindowObject& object, const ZafRegionStruct& region, u8 color, int linesAbove = 0);

// Cells in a row share a frame, which only the first and the last one close at their sides.
enum EBorderType { BORDER_THIN, BORDER_CLOSED, BORDER_LEFT, BORDER_MIDDLE, BORDER_RIGHT };
// Inside the region, if wanted with the display's background in it. Answers what a closed one leaves free.
ZafRegionStruct DrawBlackBorder(const ZafRegionStruct& region, ZafDisplay* display, EBorderType type, bool isFilled);

// The body of popups and dialogs: round, with a dark rim.
void DrawPanel(const ZafRegionStruct& region, ZafDisplay* display);

// Puts a picture into a region that may be smaller than it: what is too much is taken out of its middle.
void DrawFitted(const ZafRegionStruct& region, ZafDisplay* display, const ZafBitmapStruct& picture);
