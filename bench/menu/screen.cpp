// What it costs to draw a button and to show the screen. A button may take 0.2 ms, all in all.
#include "platform/graphics/draw.h"

#include <benchmark/benchmark.h>

namespace {

// The corners belong to the rectangle: 0 to 639 and 0 to 479 are the 640 by 480 pixels of the
// page.
constexpr ugl_rect SCREEN{0, 0, 639, 479};

// The device stands before the context because members are made in this order and uglGcCreate
// needs it. The canvas keeps the address of `page`, so a copy of a Screen would still draw into
// the first one's page.
struct Screen {
    Screen() { uglBMFFontDriverCreate(device); }

    ugl_device* device = uglPcBiosDevCreate(0, 0, 0);
    ugl_gc* gc = uglGcCreate(device);
    ugl_bitmap page{640, 480}, key{90, 70};
    draw::Canvas canvas{&page, 100, 100, SCREEN, SCREEN};
};

void drawButton(Screen& screen)
{
    const ugl_font& font = *uglFontFind("Helvetica", 18, true);
    draw::bitmap(screen.canvas, 0, 0, screen.key, {0, 0, 89, 69});
    draw::text(screen.canvas, 10, 14, "Auto", font, 0xFFFF);
    draw::text(screen.canvas, 8, 35, "Trans", font, 0xFFFF);
}

void button(benchmark::State& state)
{
    Screen screen;
    screen.key.clear(0, 0);  // round corners
    for (auto _ : state)
        drawButton(screen);
}
BENCHMARK(button);

void roundFrame(benchmark::State& state)
{
    Screen screen;
    for (auto _ : state)
        draw::ellipse(screen.canvas, {0, 0, 21, 19}, 90, 180, {0, 0x1B56}, 0, true);
}
BENCHMARK(roundFrame);

void copyOfAChangedScreen(benchmark::State& state)
{
    Screen screen;
    int color = 0;
    for (auto _ : state) {
        // Only 100 pixels change, but the whole page is copied. The mask keeps the colour within
        // 16 bits, so it differs from that of the round before.
        draw::rectangle(screen.canvas, {0, 0, 9, 9}, {0, ++color & 0xFFFF}, 0, true);
        uglBitmapBlt(screen.gc, &screen.page, 0, 0, 639, 479, UGL_DISPLAY, 0, 0);
    }
}
BENCHMARK(copyOfAChangedScreen);

void copyOfAnUnchangedScreen(benchmark::State& state)
{
    Screen screen;
    // Nothing draws between the copies, so only the first can find something new.
    for (auto _ : state)
        uglBitmapBlt(screen.gc, &screen.page, 0, 0, 639, 479, UGL_DISPLAY, 0, 0);
}
BENCHMARK(copyOfAnUnchangedScreen);

}  // namespace
