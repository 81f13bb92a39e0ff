#include "platform/electronics/display_font.h"

static DisplayLines decode(const bmf_font_desc& font)
{
    DisplayLines result{};
    const unsigned char* glyph = font.pages[0];
    while (glyph[2] || glyph[3]) {
        const int code = glyph[1], width = glyph[4], height = glyph[5], top = font.ascent - glyph[6];
        const unsigned char* const dots = glyph + 7;
        for (int dot = 0; dot < width * height; dot++) {
            const int line = top + dot / width;
            if (0 <= line && line < int(result[code].size()))
                result[code][line] = u16(result[code][line] << 1 | (dots[dot / 8] >> (7 - dot % 8) & 1));
        }
        glyph = dots + (width * height + 7) / 8;
    }
    return result;
}

const DisplayLines& displayLines()
{
    static const DisplayLines lines = decode(BMFFont_Courier_12);
    return lines;
}
