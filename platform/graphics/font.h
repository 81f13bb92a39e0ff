// Fonts: one sans and one monospaced face, embedded by the build, so that no picture depends on the host's fonts.
// Texts are ISO 8859-1.
#pragma once

#include "platform/graphics/graphics.h"

#include <array>
#include <string>
#include <string_view>

// Of a text from a shell or a PC. One that has other letters stays as it is.
std::string fromUtf8(std::string_view text);

struct ugl_font_desc {
    const char* family;
    int pixels;
    bool bold;
};

// uglBMFFont_Courier_10, uglBMFFont_Helvetica_Bold_24 and so on
#define UGL_FONT_SIZES(name, family, bold)                                   \
    inline constexpr ugl_font_desc uglBMFFont_##name##_8{family, 8, bold};   \
    inline constexpr ugl_font_desc uglBMFFont_##name##_10{family, 10, bold}; \
    inline constexpr ugl_font_desc uglBMFFont_##name##_12{family, 12, bold}; \
    inline constexpr ugl_font_desc uglBMFFont_##name##_14{family, 14, bold}; \
    inline constexpr ugl_font_desc uglBMFFont_##name##_18{family, 18, bold}; \
    inline constexpr ugl_font_desc uglBMFFont_##name##_24{family, 24, bold};
UGL_FONT_SIZES(Courier, "Courier", false)
UGL_FONT_SIZES(Courier_Bold, "Courier", true)
UGL_FONT_SIZES(Helvetica, "Helvetica", false)
UGL_FONT_SIZES(Helvetica_Bold, "Helvetica", true)
#undef UGL_FONT_SIZES

struct ugl_font_driver;

// Takes the fonts of `uglBMFFontData` (config.h); null on failure.
ugl_font_driver* uglBMFFontDriverCreate(ugl_device* device);
int uglFontDriverDestroy(ugl_font_driver* driver);

// A font ready to draw with. What it measures is what it draws.
struct ugl_font {
    int width(std::string_view text) const;

    int height;                   // from one line to the next: glyphs stay inside
    int ascent;                   // from the top of the line to the baseline
    std::array<u8, 256> advance;  // pixels to the next character
    struct Glyph {
        s8 left, top;  // of the coverage, from the pen position at the top of the line
        u8 width, height;
        std::vector<u8> coverage;  // 0 to 255 for each pixel
    };
    std::array<Glyph, 256> glyphs;
};

// One of the fonts that a font driver has taken, valid for good; null for an unknown family or size.
const ugl_font* uglFontFind(const char* family, int pixels, bool bold);
