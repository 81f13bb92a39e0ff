// The screen: its device, off-screen bitmaps and what copies them to it.
//
// Everything is drawn into memory with 16 bits a pixel (5 red, 6 green, 5 blue). The display is the picture last copied
// to `UGL_DISPLAY`; a window of the host may show it, see screen.h. All rectangles include their right and bottom edge.
// An int result is 0, or -1 on failure.
#pragma once

#include "platform/kernel/numbers.h"

#include <cstddef>
#include <cstdio>
#include <vector>

struct ugl_rect {
    int left, top, right, bottom;

    bool operator==(const ugl_rect&) const = default;
};

// --- bitmaps ---

// A picture in memory, cleared to black. Copying one shares nothing.
struct ugl_bitmap {
    ugl_bitmap(int columns, int rows);

    u16* row(int y) { return pixels.data() + static_cast<std::size_t>(y) * stride; }
    const u16* row(int y) const { return pixels.data() + static_cast<std::size_t>(y) * stride; }
    // Makes a pixel transparent: copies leave it out. The first call costs a byte for each pixel.
    void clear(int x, int y);
    // To be called after writing pixels directly.
    void changed();
    bool opaque(int x, int y) const { return mask.empty() || maskRow(y)[x]; }
    const u8* maskRow(int y) const { return mask.data() + static_cast<std::size_t>(y) * stride; }

    int width, height;
    int stride;  // pixels from a row to the next
    std::vector<u16> pixels;
    std::vector<u8> mask;  // 0 transparent; empty: all pixels are opaque
    u64 version;           // two bitmaps of the same version have the same contents
};

inline constexpr ugl_bitmap* UGL_DISPLAY = nullptr;

// --- display device ---

struct ugl_device;
struct ugl_gc;

struct ugl_mode {
    u32 width, height, depth, refresh, monitor, flags;
};

// Answers the display, or null on failure. The arguments are 0.
ugl_device* uglPcBiosDevCreate(u32, u32, u32);
int uglGraphicsDevDestroy(ugl_device* device);
// 640 x 480 at 16 bits is the only mode.
int uglModeSet(ugl_device* device, const ugl_mode* mode);

ugl_gc* uglGcCreate(ugl_device* device);
int uglGcDestroy(ugl_gc* gc);
// The display shows what is copied between start and end as one picture.
int uglBatchStart(ugl_gc* gc);
int uglBatchEnd(ugl_gc* gc);
// Copies a rectangle, clipped at both bitmaps, without the source's transparent pixels. Destination `UGL_DISPLAY` is
// the screen: copying an unchanged bitmap to it again costs nothing.
int uglBitmapBlt(ugl_gc* gc, ugl_bitmap* source, int left, int top, int right, int bottom, ugl_bitmap* destination,
                 int x, int y);

// --- pointer: drawn by the menu itself, never by the device ---

// The image belongs to the device and has transparent pixels; its top left corner is the point it shows.
int uglCursorImageGet(ugl_device* device, ugl_bitmap** image);
int uglCursorOff(ugl_device* device);
int uglCursorPositionGet(ugl_device* device, int* x, int* y);

// --- JPEG ---

struct ugl_jpeg;

struct ugl_jpeg_mode {
    u32 mode, quality, smoothing;
};

// Null without a device. One encoder may be kept and used again.
ugl_jpeg* uglJpegInit(ugl_device* device);
void uglJpegDeinit(ugl_jpeg* encoder);
int uglJpegModeSet(ugl_jpeg* encoder, const ugl_jpeg_mode* mode);
// Writes a part of a bitmap as a baseline picture; -1 for a null stream or a failed write.
int uglJpegFromDDB(ugl_jpeg* encoder, ugl_bitmap* bitmap, const ugl_rect* part, FILE* file);

// --- registry of devices ---

enum ugl_registry_kind {
    UGL_INPUT_SERVICE = 1,
    UGL_KEYBOARD = 2,
    UGL_POINTER = 3,
    UGL_DISPLAY_DEVICE = 4,
    UGL_FONT_DRIVER = 8,
    UGL_WINDOW_MANAGER = 10,
};

struct ugl_registry_entry {
    int kind;
    void* owner;
    void* device;
};

int uglRegistryInit();
int uglRegistryDeinit();
ugl_registry_entry* uglRegistryAdd(int kind, void* owner, void* device, int zero);
// With (kind, 0, 0, 0) it answers the first entry of that kind, or null.
ugl_registry_entry* uglRegistryFind(int kind, void* owner, void* device, void* zero);
int uglRegistryRemove(ugl_registry_entry* entry);

// --- tasks, memory, log ---

// These two are the kernel's preemption lock.
int uglOSTaskLock();
int uglOSTaskUnlock();
int uglOSTaskDelay(int ms);

// Zero-filled memory or null; the pool is null.
void* uglMemCalloc(void* pool, std::size_t count, std::size_t size);
int uglMemFree(void* memory);
int uglMemDefaultPoolSet(void* pool);
// The preset memory block of the layer. There is none.
extern void* pMem;

inline constexpr unsigned UGL_FATAL = 3u << 24;  // class of a message, in its code
// A message of the fatal class is printed and suspends the calling task for good; others are only printed.
[[gnu::format(printf, 2, 3)]] void uglLog(unsigned code, const char* text, ...);

// The window manager engine that is registered with the devices. There is no such task here.
extern void* const wwmEnginePtr;
