// The glyphs come from FreeType, at the exact pixel size, from faces that the build puts into the module. All glyphs of
// a font are made when it is first asked for, in about 2 ms; after that drawing a text only blends pixels.
#include "platform/graphics/config.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <memory>

// The assembler puts the font files in, named by the build.
#define EMBED(name, file)                                                                                             \
    asm(".pushsection .rodata\n.balign 16\n" #name ":\n.incbin \"" file "\"\n" #name "End:\n.byte 0\n.popsection\n"); \
    extern "C" [[gnu::visibility("hidden")]] const unsigned char name[], name##End[];
// Each use gives two symbols around one file's bytes, so the size is `fontSansEnd - fontSans`. The
// byte after the end label belongs to no font.
EMBED(fontSans, FONT_SANS)
EMBED(fontSansBold, FONT_SANS_BOLD)
EMBED(fontMono, FONT_MONO)
EMBED(fontMonoBold, FONT_MONO_BOLD)
#undef EMBED

namespace {

struct Face {
    std::string_view family;
    bool bold;
    // The end is one past the last byte.
    const unsigned char *begin, *end;
};
const Face FACES[]{
    {"Courier", false, fontMono, fontMonoEnd},
    {"Courier", true, fontMonoBold, fontMonoBoldEnd},
    {"Helvetica", false, fontSans, fontSansEnd},
    {"Helvetica", true, fontSansBold, fontSansBoldEnd},
};

// The layouts of the menus rely on these.
struct Metrics {
    // The pixel size is the key. `monospaced` is the advance of every printable character of a
    // Courier face; other families take theirs from the face.
    int pixels, lineHeight, monospaced;
};
// These are the sizes that UGL_FONT_SIZES declares. A size without a row here makes load() answer
// null.
constexpr Metrics METRICS[]{{8, 10, 5}, {10, 12, 6}, {12, 14, 7}, {14, 17, 8}, {18, 21, 11}, {24, 28, 14}};

struct Loaded {
    // The address also tells the driver whether it has already taken this font.
    const ugl_font_desc* description;
    std::unique_ptr<ugl_font> font;  // null until it is asked for
};
// Outlives every font driver. The vector may move its entries as it grows, but the fonts stay
// where they are, so pointers from uglFontFind stay valid.
std::vector<Loaded> loaded;

ugl_font::Glyph glyphOf(const FT_GlyphSlot slot, int ascent, int lineHeight)
{
    const FT_Bitmap& bitmap = slot->bitmap;
    ugl_font::Glyph glyph;
    // Accents above the line are cut: lines lie close together, and a redrawn one must not leave pixels behind.
    const int top = std::max(ascent - slot->bitmap_top, 0);
    // Rows to leave out at the top. With an ascent of 11 and a bitmap_top of 13, `top` is 0
    // instead of -2 and 2 rows are skipped; of 14 rows, 12 remain.
    const int skipped = top - (ascent - slot->bitmap_top);
    // Cuts at the bottom of the line as well. A glyph that would start below the line gets height
    // 0 rather than a negative one.
    const int height = std::clamp(static_cast<int>(bitmap.rows) - skipped, 0, std::max(lineHeight - top, 0));
    glyph.left = static_cast<s8>(slot->bitmap_left);
    glyph.top = static_cast<s8>(top);
    glyph.width = static_cast<u8>(bitmap.width);
    glyph.height = static_cast<u8>(height);
    for (int row = 0; row < height; ++row) {
        // FreeType's rows may be padded, so the step is the pitch while only `width` bytes are
        // copied.
        const unsigned char* from = bitmap.buffer + static_cast<std::ptrdiff_t>(row + skipped) * bitmap.pitch;
        glyph.coverage.insert(glyph.coverage.end(), from, from + bitmap.width);
    }
    return glyph;
}

std::unique_ptr<ugl_font> load(const ugl_font_desc& description)
{
    const auto face = std::find_if(std::begin(FACES), std::end(FACES), [&](const Face& candidate) {
        return candidate.family == description.family && candidate.bold == description.bold;
    });
    const auto metrics = std::find_if(std::begin(METRICS), std::end(METRICS),
                                      [&](const Metrics& row) { return row.pixels == description.pixels; });
    if (face == std::end(FACES) || metrics == std::end(METRICS))
        return nullptr;

    FT_Library library;
    if (FT_Init_FreeType(&library) != 0)
        return nullptr;
    // Releasing the library releases its faces too, so `outlines` needs no release of its own on
    // any return below.
    const std::unique_ptr<std::remove_pointer_t<FT_Library>, FT_Error (*)(FT_Library)> owner(library, FT_Done_FreeType);
    FT_Face outlines;
    // FreeType reads the embedded bytes in place and doesn't copy them. They are part of the
    // module and so outlast the face.
    if (FT_New_Memory_Face(library, face->begin, face->end - face->begin, 0, &outlines) != 0 ||
        FT_Set_Pixel_Sizes(outlines, 0, static_cast<unsigned>(metrics->pixels)) != 0)
        return nullptr;

    auto font = std::make_unique<ugl_font>();
    font->height = metrics->lineHeight;
    // The space that the face itself doesn't use is shared by both sides.
    const double perUnit = static_cast<double>(metrics->pixels) / outlines->units_per_EM;
    // The descender is negative below the baseline. With 1000 units, ascender 900 and descender
    // -200, 10 pixels give 9 above and 2 below; in a line of 12 the ascent is 0.5 + 9 + 0.5 = 10.
    const double above = outlines->ascender * perUnit, below = -outlines->descender * perUnit;
    font->ascent = static_cast<int>((metrics->lineHeight - above - below) / 2 + above + 0.5);
    const bool monospaced = face->family == "Courier";
    for (unsigned code = 0; code < 256; ++code) {
        // The other codes are control characters: they keep advance 0 and an empty glyph. ISO
        // 8859-1 codes equal their Unicode numbers, so they go to FreeType unchanged.
        const bool printable = (code >= 0x20 && code < 0x7F) || code >= 0xA0;
        font->advance[code] = 0;
        if (!printable || FT_Load_Char(outlines, code, FT_LOAD_RENDER | FT_LOAD_TARGET_NORMAL) != 0)
            continue;
        // FreeType counts in 64ths of a pixel: 448 is 7 pixels.
        font->advance[code] = static_cast<u8>(monospaced ? metrics->monospaced : outlines->glyph->advance.x >> 6);
        // The slot is overwritten by the next FT_Load_Char, so the coverage is copied now.
        font->glyphs[code] = glyphOf(outlines->glyph, font->ascent, font->height);
    }
    return font;
}

}  // namespace

// Only a handle: the fonts themselves are in `loaded`.
struct ugl_font_driver {};

ugl_font_driver* uglBMFFontDriverCreate(ugl_device* device)
{
    if (!device)
        return nullptr;
    // The list ends with a null pointer. Fonts taken by an earlier driver are skipped, which keeps
    // their finished glyphs.
    for (const ugl_font_desc* const* next = uglBMFFontData; *next; ++next)
        if (std::none_of(loaded.begin(), loaded.end(), [&](const Loaded& old) { return old.description == *next; }))
            loaded.push_back({*next, nullptr});
    return new ugl_font_driver;
}

int uglFontDriverDestroy(ugl_font_driver* driver)
{
    delete driver;
    return driver ? 0 : -1;
}

const ugl_font* uglFontFind(const char* family, int pixels, bool bold)
{
    for (Loaded& entry : loaded) {
        const ugl_font_desc& description = *entry.description;
        if (std::string_view(description.family) != family || description.pixels != pixels || description.bold != bold)
            continue;
        // A failed load leaves the entry null, so the next call tries again.
        if (!entry.font)
            entry.font = load(description);
        return entry.font.get();
    }
    return nullptr;
}

int ugl_font::width(std::string_view text) const
{
    int sum = 0;
    for (const char character : text)
        sum += advance[static_cast<unsigned char>(character)];
    return sum;
}

std::string fromUtf8(std::string_view text)
{
    std::string all;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const auto first = static_cast<u8>(text[at]);
        // Only the lead bytes 0xC2 and 0xC3 encode 0x80 to 0xFF, the upper half of ISO 8859-1.
        const bool isPair = (first & 0xFE) == 0xC2 && at + 1 < text.size() && (text[at + 1] & 0xC0) == 0x80;
        if (first >= 0x80 && !isPair)
            return std::string(text);
        // For 0xC3 0xA9, the low byte of 0xC3 << 6 is 0xC0, and with the low six bits 0x29 it
        // becomes 0xE9. The increment steps over the second byte.
        all += isPair ? static_cast<char>(first << 6 | (text[++at] & 0x3F)) : text[at];
    }
    return all;
}
