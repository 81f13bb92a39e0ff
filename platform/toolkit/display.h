// What widgets draw with. Between BeginDraw and EndDraw of an object all coordinates are the object's.
#pragma once

#include "platform/toolkit/types.h"

#include <array>
#include <memory>
#include <vector>

class ZafBitmapStruct;
struct ugl_bitmap;
struct ugl_device;
struct ugl_font;
struct ugl_gc;

// A line or border of width w covers (w - 1) / 2 pixels before its coordinate and w / 2 behind it; one that would
// cross the edge of the clip region is moved inside. Borders and lines have the foreground colour, areas the
// background's.
class ZafDisplay {
public:
    virtual ~ZafDisplay() = default;

    // Font -1 picks the handle. Weight 1 is bold. -1 for an unknown family or size. Handles 0 and 1 always exist.
    virtual signed char AddFont(signed char font, const char* family, int pixels, int weight, int slant, int pitch) = 0;
    // Color 254 takes the first free entry from 16 on; when all are taken, the nearest existing one.
    virtual u8 AddColor(u8 color, int red, int green, int blue) = 0;
    virtual void ColorInfo(u8 color, int& red, int& green, int& blue) = 0;

    // These hold until changed or EndDraw.
    virtual void SetPalette(const ZafPaletteStruct& palette) = 0;
    virtual void SetForeground(u8 color, u8 mono = ZAF_MONO_NULL) = 0;
    virtual void SetBackground(u8 color, u8 mono = ZAF_MONO_NULL) = 0;
    virtual void SetLineStyle(int line) = 0;
    // Narrows the drawing.
    virtual void SetClipRegion(const ZafRegionStruct& region) = 0;

    // Width 0: no border.
    virtual void Rectangle(int left, int top, int right, int bottom, int width, bool fill) = 0;
    // Width -1 is 1.
    virtual void Line(int x1, int y1, int x2, int y2, int width) = 0;
    // The sector of the ellipse in the box, in degrees counter-clockwise from 3 o'clock.
    virtual void Ellipse(int left, int top, int right, int bottom, int start, int end, int width, bool fill) = 0;
    // `xy` holds column and line of each point in turn.
    virtual void Polygon(int points, const int* xy, int width, bool fill, bool close) = 0;

    // One line of text, placed in the box but cut only by the clip region. Length -1: all; hot key -1: none. Fill
    // paints the box in the background colour first.
    virtual void Text(int left, int top, int right, int bottom, const char* text, int length, ZafHzJustify horizontal,
                      ZafVtJustify vertical, int hotKey = -1, bool fill = false) = 0;
    // From (0, 0), in the font now set.
    virtual ZafRegionStruct TextSize(const char* text, int length = -1) = 0;
    virtual int TextSpacing() const { return 2; }  // vertical

    // Unscaled, without transparent pixels; `part` draws only that rectangle of it.
    virtual void Bitmap(int column, int line, const ZafBitmapStruct& bitmap, const ZafRegionStruct* part = nullptr) = 0;
    // Makes the form that is copied fast. Bitmap does it itself if needed.
    virtual void ConvertToOSBitmap(ZafBitmapStruct& bitmap) = 0;
};

// The real one. Draws into a bitmap of its own and shows it after each painting, until SetDrawBitmap gives it another:
// then its owner copies that to the screen.
class ZafScreenDisplay : public ZafDisplay {
public:
    explicit ZafScreenDisplay(ugl_device* device);
    ~ZafScreenDisplay() override;

    ugl_device* Device() const { return m_device; }
    ugl_bitmap* CreateOSBitmap(int width, int height);
    void SetDrawBitmap(ugl_bitmap* bitmap);

    signed char AddFont(signed char font, const char* family, int pixels, int weight, int slant, int pitch) override;
    u8 AddColor(u8 color, int red, int green, int blue) override;
    void ColorInfo(u8 color, int& red, int& green, int& blue) override;
    void SetPalette(const ZafPaletteStruct& palette) override;
    void SetForeground(u8 color, u8 mono) override;
    void SetBackground(u8 color, u8 mono) override;
    void SetLineStyle(int line) override;
    void SetClipRegion(const ZafRegionStruct& region) override;
    void Rectangle(int left, int top, int right, int bottom, int width, bool fill) override;
    void Line(int x1, int y1, int x2, int y2, int width) override;
    void Ellipse(int left, int top, int right, int bottom, int start, int end, int width, bool fill) override;
    void Polygon(int points, const int* xy, int width, bool fill, bool close) override;
    void Text(int left, int top, int right, int bottom, const char* text, int length, ZafHzJustify horizontal,
              ZafVtJustify vertical, int hotKey, bool fill) override;
    ZafRegionStruct TextSize(const char* text, int length) override;
    void Bitmap(int column, int line, const ZafBitmapStruct& bitmap, const ZafRegionStruct* part) override;
    void ConvertToOSBitmap(ZafBitmapStruct& bitmap) override;

    // --- for BeginDraw and EndDraw: all in coordinates of the screen ---

    // Draws from `origin` on, inside `visible`. Lines are kept inside `area`.
    void Push(const ZafPositionStruct& origin, const ZafRegionStruct& area, const ZafRegionStruct& visible);
    void Pop();
    // Copies the own bitmap to the screen.
    void Show();

private:
    struct State;
    struct Entry {
        u8 red, green, blue;
        bool taken;
    };
    State& Top();
    int ColorOf(u8 color) const;
    const ugl_font& FontOf(signed char font) const { return *m_fonts[m_fonts.size() > std::size_t(font) ? font : 0]; }
    void Convert(const ZafBitmapStruct& bitmap) const;

    ugl_device* m_device;
    ugl_gc* m_gc = nullptr;
    std::unique_ptr<ugl_bitmap> m_own;
    ugl_bitmap* m_bitmap;
    std::vector<State> m_states;
    std::vector<const ugl_font*> m_fonts;
    std::array<Entry, 256> m_palette;
    unsigned m_paletteVersion = 1;
};
