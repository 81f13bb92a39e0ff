/*
 * Draws into bitmaps and checks the pixels, first as small patterns of text, then as the picture
 * on the screen and as a JPEG read back. on() makes a canvas of a whole bitmap and dots() writes a
 * bitmap as text; drawPage() makes the page that the screen and JPEG tests use, both of which look
 * at its pixel 150,140. The drawing tests work on bitmaps alone, while those of fonts and screen
 * need the graphics layer and run inside onScreen().
 */
#include "platform/graphics/draw.h"
#include "platform/graphics/screen.h"
#include "platform/io/io.h"
#include "tests/platform/graphics/board.h"

#include <jpeglib.h>

namespace {

// The last column and row are included, so this is 640 by 480.
constexpr ugl_rect SCREEN{0, 0, 639, 479};
constexpr int WHITE = 0xFFFF, BLUE = draw::color(30, 106, 183);

draw::Canvas on(ugl_bitmap& bitmap)
{
    // Without the -1 the canvas would reach one pixel beyond the bitmap each way.
    const ugl_rect all{0, 0, bitmap.width - 1, bitmap.height - 1};
    return {&bitmap, 0, 0, all, all};
}

// The bitmap as text: a line for each row, '.' for black and '#' for everything else.
std::string dots(const ugl_bitmap& bitmap)
{
    // Every row ends in a space, the last one too, so expected patterns need it at their end.
    std::string text;
    for (int y = 0; y < bitmap.height; ++y, text += ' ')
        for (int x = 0; x < bitmap.width; ++x)
            text += bitmap.row(y)[x] ? '#' : '.';
    return text;
}

void drawPage(ugl_bitmap& page)
{
    const draw::Canvas canvas = on(page);
    draw::rectangle(canvas, SCREEN, {0, draw::color(90, 159, 228)}, 0, true);
    // The pixel 150,140 lies at its centre, well away from the border and the text.
    draw::ellipse(canvas, {100, 100, 199, 179}, 0, 360, {WHITE, BLUE}, 3, true);
    draw::text(canvas, 300, 200, "Transition", *uglFontFind("Helvetica", 18, true), WHITE);
}

}  // namespace

TEST(Drawing, LinesAndBordersCoverTheirPixels)
{
    struct Case {
        const char* what;
        std::function<void(const draw::Canvas&, const draw::Pen&)> draw;
        const char* dots;
    };
    const Case cases[]{
        {"a border of 1",
         [](auto& c, auto& pen) {
             draw::rectangle(c, {1, 1, 4, 3}, pen, 1, false);
         },
         "...... .####. .#..#. .####. ...... "},
        {"a border of 2 is moved inside where it would cross the edge",
         [](auto& c, auto& pen) {
             // A stroke of 2 covers its own pixel and the next one to the right or below. At
             // column 5 it would need column 6, so it moves to 4 and 5.
             draw::rectangle(c, {0, 0, 5, 4}, pen, 2, false);
         },
         "###### ###### ##..## ###### ###### "},
        {"the same, drawn one pixel smaller",
         [](auto& c, auto& pen) {
             // Here the right stroke starts at 4 and fits as it is, which gives the same picture.
             draw::rectangle(c, {0, 0, 4, 3}, pen, 2, false);
         },
         "###### ###### ##..## ###### ###### "},
        {"a line outside stays outside", [](auto& c, auto& pen) { draw::line(c, 0, 5, 5, 5, pen, 1); },
         "...... ...... ...... ...... ...... "},
        {"a line of 3", [](auto& c, auto& pen) { draw::line(c, 2, 2, 4, 2, pen, 3); },
         "...... .##### .##### .##### ...... "},
        {"slanted", [](auto& c, auto& pen) { draw::line(c, 5, 0, 1, 4, pen, 1); },
         ".....# ....#. ...#.. ..#... .#.... "},
        {"dotted", [](auto& c, draw::Pen pen) { pen.dotted = true, draw::line(c, 0, 0, 5, 0, pen, 1); },
         "####.. ...... ...... ...... ...... "},
        {"checked",
         [](auto& c, draw::Pen pen) {
             // The pen is taken by value, as the one passed in is const.
             pen.checked = true, draw::rectangle(c, {0, 0, 5, 1}, pen, 0, true);
         },
         ".#.#.# #.#.#. ...... ...... ...... "},
        {"clipped and moved",
         [](draw::Canvas c, auto& pen) {
             // The clip isn't moved with the canvas: the line starts at column 2 and ends at the
             // clip's column 3. Of its two rows, 1 and 2, only the first is inside.
             c.x = 2, c.clip = {0, 0, 3, 1}, draw::line(c, 0, 1, 9, 1, pen, 2);
         },
         "...... ..##.. ...... ...... ...... "},
    };
    for (const Case& each : cases) {
        ugl_bitmap bitmap(6, 5);
        each.draw(on(bitmap), {WHITE, draw::NONE});
        EXPECT_EQ(dots(bitmap), each.dots) << each.what;
    }
}

TEST(Drawing, CopiesLeaveTransparentPixelsOut)
{
    ugl_bitmap picture(3, 1), page(4, 1);
    draw::rectangle(on(picture), {0, 0, 2, 0}, {0, WHITE}, 0, true);
    // The picture is now white, transparent, white. Drawn at -1 its first pixel falls off the
    // page, the second leaves column 0 alone and the third lands in column 1.
    picture.clear(1, 0);
    draw::bitmap(on(page), -1, 0, picture, {0, 0, 2, 0});
    EXPECT_EQ(dots(page), ".#.. ");
    // The source area reaches past the picture and is cut down to its last pixel, which goes to
    // column 3.
    draw::bitmap(on(page), 3, 0, picture, {2, 0, 9, 9});
    EXPECT_EQ(dots(page), ".#.# ");
}

TEST(Fonts, KeepTheMetricsThatLayoutsRelyOn)
{
    onScreen([](ugl_device*, ugl_input_service*) {
        // Size asked for, height of a line, and width of a Courier character.
        const int rows[][3]{{8, 10, 5}, {10, 12, 6}, {12, 14, 7}, {14, 17, 8}, {18, 21, 11}, {24, 28, 14}};
        for (const auto& [pixels, height, advance] : rows)
            for (const char* family : {"Courier", "Helvetica"})
                for (const bool bold : {false, true}) {
                    const ugl_font* font = uglFontFind(family, pixels, bold);
                    ASSERT_NE(font, nullptr);
                    EXPECT_EQ(font->height, height);
                    // Each of the five characters is one byte and, in Courier, equally wide: at
                    // size 14 they take 5 * 8 = 40. Helvetica's widths vary, so it is excused.
                    EXPECT_TRUE(family[0] == 'H' || font->width("Key\xB7\xB0") == 5 * advance);
                    for (const auto& glyph : font->glyphs)
                        EXPECT_LE(glyph.top + glyph.height, height) << "a redrawn line must cover all of its text";
                    EXPECT_GT(font->width("\xB0"), 0);
                }
        // An unknown size or family gives null, not the nearest font.
        EXPECT_EQ(uglFontFind("Helvetica", 13, true), nullptr);
        EXPECT_EQ(uglFontFind("Times", 14, true), nullptr);
        // A caption of a standard button: 84 pixels are its usable width.
        EXPECT_NEAR(uglFontFind("Helvetica", 18, true)->width("Transition"), 87, 4);
    });
}

TEST(Screen, ShowsCopiesAndCostsNothingWhenNothingChanged)
{
    onScreen([](ugl_device* device, ugl_input_service*) {
        ugl_gc* gc = uglGcCreate(device);
        const auto copy = [&](ugl_bitmap& page) { uglBitmapBlt(gc, &page, 0, 0, 639, 479, UGL_DISPLAY, 0, 0); };
        ugl_bitmap page(640, 480), again(640, 480);
        drawPage(page);
        copy(page);
        const unsigned copies = screen::copies();
        const screen::Picture shown = screen::picture();
        // The index is (y * 640 + x) * 3, plus 2 for blue. 183 in five bits is 183 / 8 = 22, which
        // widened to eight bits is 22 * 8 + 22 / 4 = 181, or 0xB5.
        EXPECT_EQ(shown.rgb[(140 * 640 + 150) * 3 + 2], 0xB5) << "blue in five bits";

        drawPage(again);
        // The same page, an equal one drawn separately and an area outside the page: none of them
        // may count as a copy.
        copy(page);
        copy(again);
        uglBitmapBlt(gc, &page, 640, 0, 700, 479, UGL_DISPLAY, 0, 0);  // nothing of the page lies there
        EXPECT_EQ(screen::copies(), copies);
        EXPECT_EQ(screen::picture(), shown) << "the same drawing gives the same picture";

        // The pointer: saved, drawn, copied, taken away, as one picture for each change.
        ugl_bitmap *pointer = nullptr, under(12, 19);
        ASSERT_EQ(uglCursorImageGet(device, &pointer), 0);
        // The page is restored before the batch ends, so the copy inside it must take the pixels
        // at once for the pointer to show. `under` has the pointer's size, 12 by 19, and keeps
        // what the pointer covers.
        uglBatchStart(gc);
        uglBitmapBlt(gc, &page, 50, 50, 61, 68, &under, 0, 0);
        uglBitmapBlt(gc, pointer, 0, 0, 11, 18, &page, 50, 50);
        copy(page);
        uglBitmapBlt(gc, &under, 0, 0, 11, 18, &page, 50, 50);
        uglBatchEnd(gc);
        EXPECT_EQ(screen::copies(), copies + 1);
        EXPECT_NE(screen::picture(), shown);
        // The page has its old pixels back, so copying it removes the pointer.
        copy(page);
        EXPECT_EQ(screen::picture(), shown);
        uglGcDestroy(gc);
    });
}

TEST(Screen, IsSavedAsJpegWithItsColours)
{
    onScreen([](ugl_device* device, ugl_input_service*) {
        ugl_bitmap page(640, 480);
        drawPage(page);
        ugl_jpeg* encoder = uglJpegInit(device);
        const ugl_jpeg_mode mode{1, 100, 30};
        uglJpegModeSet(encoder, &mode);
        // Without a file the encoder reports failure.
        EXPECT_EQ(uglJpegFromDDB(encoder, &page, &SCREEN, nullptr), -1);
        FILE* file = io::fopen("/flash/shot.jpg", "w");
        ASSERT_NE(file, nullptr);
        EXPECT_EQ(uglJpegFromDDB(encoder, &page, &SCREEN, file), 0);
        // Closing writes out what is still buffered, before the file is opened again for reading.
        std::fclose(file);
        uglJpegDeinit(encoder);

        file = io::fopen("/flash/shot.jpg", "r");
        std::vector<unsigned char> bytes(1 << 20);
        bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file));
        std::fclose(file);
        jpeg_decompress_struct decoder;
        jpeg_error_mgr errors;
        // The error handler has to be in place before the decoder is created, since creating it
        // can already report errors.
        decoder.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&decoder);
        jpeg_mem_src(&decoder, bytes.data(), bytes.size());
        jpeg_read_header(&decoder, TRUE);
        jpeg_start_decompress(&decoder);
        ASSERT_EQ(decoder.output_width, 640u);
        ASSERT_EQ(decoder.output_height, 480u);
        std::vector<JSAMPLE> line(640 * 3);
        JSAMPROW row = line.data();
        // Lines can only be read in order, each over the last, so after 141 of them `line` holds
        // row 140.
        for (int y = 0; y <= 140; ++y)
            jpeg_read_scanlines(&decoder, &row, 1);
        // The rest of the image is left unread, so decoding is aborted, not finished.
        jpeg_abort_decompress(&decoder);
        jpeg_destroy_decompress(&decoder);
        const int wanted[]{30, 106, 183};
        // The tolerance covers the bits lost in the page's colours and the loss from JPEG itself.
        for (int part = 0; part < 3; ++part)
            EXPECT_NEAR(line[150 * 3 + part], wanted[part], 8);
    });
}
