// Brings the graphics layer up: one display, the input service with keyboard, touch screen and USB mouse, and the
// fonts. Each user counts; a device that is missing stops the task that wanted it, for there is no menu without it.
#include "platform/graphics/config.h"

namespace {

struct GraphicsDevice {
    u32 arguments[3];
    const char* name;
    ugl_device* (*create)(u32, u32, u32);
    ugl_mode mode;
};
// The empty last entry ends the loop in openDisplays(), which stops at a null `create`. The touch
// driver scales to 640 by 480 on its own, so another size here needs a change there too.
const GraphicsDevice graphics_config[]{
    {{0, 0, 0}, "PC-BIOS-16bit", uglPcBiosDevCreate, {640, 480, 16, 60, 1, 1}},
    {},
};

enum Message : unsigned { MODE = 2, INPUT_SERVICE = 3, POINTER = 4, KEYBOARD = 5, FONT = 7, DISPLAY = 9 };

// Changed only under the task lock. It rises before the devices are there, so it can't tell
// whether they are ready; `initialized` does that.
int initCount = 0;
bool initialized = false;
ugl_device* graphicsDevID = nullptr;
ugl_input_service* inputServiceID = nullptr;
ugl_input_dev* keyboardDevID = nullptr;
ugl_input_dev* pointerDevID = nullptr;
ugl_input_dev* usbPointerDevID = nullptr;
ugl_font_driver* fontDevID = nullptr;

// Answers the last mode that was set.
ugl_mode openDisplays()
{
    ugl_mode mode{};
    for (const GraphicsDevice* device = graphics_config; device->create; ++device) {
        const auto& [first, second, third] = device->arguments;
        graphicsDevID = device->create(first, second, third);
        if (!graphicsDevID)
            uglLog(UGL_FATAL | DISPLAY, "Graphics device <%s> did not initialize\n", device->name);
        mode = device->mode;
        if (uglModeSet(graphicsDevID, &mode) == -1)
            uglLog(UGL_FATAL | MODE, "Output mode not supported - width = %d, height = %d\n",
                   static_cast<int>(mode.width), static_cast<int>(mode.height));
        uglRegistryAdd(UGL_DISPLAY_DEVICE, nullptr, graphicsDevID, 0);
    }
    return mode;
}

// Adds the device to inputServiceID, so the service must be created first. If the device doesn't
// open and uglLog() comes back, the answer is null, which closeInput() later skips.
ugl_input_dev* openInput(const char* name, const ugl_input_driver& driver, ugl_registry_kind kind, Message message)
{
    ugl_input_dev* device = uglInputDevOpen(name, &driver);
    if (!device) {
        uglLog(UGL_FATAL | message, "%s", name);
        return nullptr;
    }
    uglInputDevAdd(inputServiceID, device);
    uglRegistryAdd(kind, nullptr, device, 0);
    return device;
}

// Takes the first entry of the kind, whichever device it holds. Touch screen and USB mouse are
// both UGL_POINTER, so it takes the two calls for them together to remove both entries.
void removeFirst(ugl_registry_kind kind)
{
    if (ugl_registry_entry* entry = uglRegistryFind(kind, nullptr, nullptr, nullptr))
        uglRegistryRemove(entry);
}

void closeInput(ugl_input_dev* device, ugl_registry_kind kind)
{
    if (!device)
        return;
    uglInputDevClose(device);
    removeFirst(kind);
}

}  // namespace

// clang-format off
const ugl_font_desc* const uglBMFFontData[]{
    &uglBMFFont_Courier_10, &uglBMFFont_Courier_12, &uglBMFFont_Courier_14,
    &uglBMFFont_Courier_18, &uglBMFFont_Courier_24, &uglBMFFont_Courier_8,
    &uglBMFFont_Courier_Bold_10, &uglBMFFont_Courier_Bold_12, &uglBMFFont_Courier_Bold_14,
    &uglBMFFont_Courier_Bold_18, &uglBMFFont_Courier_Bold_24, &uglBMFFont_Courier_Bold_8,
    &uglBMFFont_Helvetica_10, &uglBMFFont_Helvetica_12, &uglBMFFont_Helvetica_14,
    &uglBMFFont_Helvetica_18, &uglBMFFont_Helvetica_24, &uglBMFFont_Helvetica_8,
    &uglBMFFont_Helvetica_Bold_10, &uglBMFFont_Helvetica_Bold_12, &uglBMFFont_Helvetica_Bold_14,
    &uglBMFFont_Helvetica_Bold_18, &uglBMFFont_Helvetica_Bold_24, &uglBMFFont_Helvetica_Bold_8,
    nullptr,
};
// clang-format on
int uglBMFGlyphCacheSize = -1;
void* uglBMFGlyphCachePoolId = nullptr;

int uglInitialize()
{
    uglOSTaskLock();
    // The first caller gets 0 and brings everything up; a second one gets 1 and only waits. The
    // lock keeps two tasks from both reading 0.
    const int users = initCount++;
    uglOSTaskUnlock();
    if (users > 0) {
        while (!initialized)
            uglOSTaskDelay(100);
        return 0;
    }

    uglRegistryInit();
    const ugl_mode mode = openDisplays();
    // The last pixel counts, not the size: 640 by 480 gives {0, 0, 639, 479}. So the displays have
    // to be opened before the input service.
    const ugl_rect confine{0, 0, static_cast<int>(mode.width) - 1, static_cast<int>(mode.height) - 1};
    inputServiceID = uglInputServiceCreate(&confine, 0);
    if (!inputServiceID)
        uglLog(UGL_FATAL | INPUT_SERVICE, "%s", "");
    uglRegistryAdd(UGL_INPUT_SERVICE, graphicsDevID, inputServiceID, 0);

    keyboardDevID = openInput("/pcConsole/0", uglPcKbdDriver, UGL_KEYBOARD, KEYBOARD);
    uglInputKbdMapSet(inputServiceID, keyboardDevID, &uglKbdMap_us);
    // Opening the touch screen resets its calibration to raw limits of 0 to 1023 without a swap of
    // the axes, so any other calibration has to be applied after this.
    pointerDevID = openInput("/pointer/0", uglPs2TsDriver, UGL_POINTER, POINTER);
    usbPointerDevID = openInput("/usbMo/0", uglUsbPtrDriver, UGL_POINTER, POINTER);

    fontDevID = uglBMFFontDriverCreate(graphicsDevID);
    if (!fontDevID)
        uglLog(UGL_FATAL | FONT, "BMF Font");
    uglRegistryAdd(UGL_FONT_DRIVER, graphicsDevID, fontDevID, 0);
    uglRegistryAdd(UGL_WINDOW_MANAGER, nullptr, wwmEnginePtr, 0);
    // Comes last, since it lets go the tasks that wait above: earlier, they would go on while
    // devices are still missing.
    initialized = true;
    return 0;
}

int uglDeinitialize()
{
    uglOSTaskLock();
    // Of two users the first to leave gets 1 here and returns; the last gets 0 and takes
    // everything down.
    const int users = --initCount;
    uglOSTaskUnlock();
    if (users > 0)
        return 0;

    removeFirst(UGL_WINDOW_MANAGER);
    if (fontDevID) {
        uglFontDriverDestroy(fontDevID);
        removeFirst(UGL_FONT_DRIVER);
    }
    if (inputServiceID) {
        closeInput(pointerDevID, UGL_POINTER);
        closeInput(usbPointerDevID, UGL_POINTER);
        closeInput(keyboardDevID, UGL_KEYBOARD);
        uglInputServiceDestroy(inputServiceID);
        removeFirst(UGL_INPUT_SERVICE);
    }
    // Searches afresh after each removal until none is left, so it destroys every registered
    // display, not just the one in graphicsDevID.
    while (ugl_registry_entry* entry = uglRegistryFind(UGL_DISPLAY_DEVICE, nullptr, nullptr, nullptr)) {
        uglGraphicsDevDestroy(static_cast<ugl_device*>(entry->device));
        uglRegistryRemove(entry);
    }
    uglRegistryDeinit();
    initialized = false;
    return 0;
}

int uglFreeMemoryPool()
{
    // The pool stays while anybody still counts as a user. A second call fails as well, since pMem
    // is null by then.
    if (!pMem || initCount != 0)
        return -1;
    // The default pool is unset before the release, or later allocations could still draw on freed
    // memory.
    uglMemDefaultPoolSet(nullptr);
    uglMemFree(pMem);
    pMem = nullptr;
    return 0;
}
