#include "menu/widgets/page_window.h"

#include "menu/widgets/text.h"
#include "platform/graphics/config.h"
#include "platform/kernel/kernel.h"
#include "platform/toolkit/application.h"
#include "platform/toolkit/display.h"

#include <utility>

ugl_bitmap* CYMWindowBase::m_bmpBuffer = nullptr;

// --- title: also leads to the diagnosis when something is wrong ---

class CYMWindowBase::CYMDlgTitleButton : public CYMButtonBase {
public:
    CYMDlgTitleButton() : CYMButtonBase(330, 10, 300, 30, new ZafStringData(""), 0, nullptr, FONT_14)
    {
        SetTextColor(ZAF_CLR_BLACK);
        updateDisplay();
    }

    void updateDisplay()
    {
        CYMMenuHost* host = CYMMenuHost::s_host;
        const CYMMenuHost::EWarning now = host ? host->Warning() : CYMMenuHost::NO_WARNING;
        if (std::exchange(m_warning, now) != now)
            CYMButtonBase::Event(S_REDISPLAY);
    }

    void ButtonPressed() override
    {
        if (m_warning != CYMMenuHost::NO_WARNING && CYMMenuHost::s_host)
            CYMMenuHost::s_host->ShowDiagnosis();
    }

    ZafEventType Draw(const ZafEventStruct&, ZafEventType code) override
    {
        ZafRegionStruct region = BeginDraw();
        ZafPaletteStruct palette = Palette(ZAF_PM_TEXT, PaletteState());
        palette.fore = ZAF_CLR_BLACK;
        palette.back = ZAF_CLR_WHITE;
        palette.font = GetFont(FONT_14);
        display->SetPalette(palette);
        constexpr int BORDER = 2, ICON = 32;
        display->Rectangle(region.left, region.top, region.right, region.bottom, BORDER, true);
        const bool hasIcons = m_warning != CYMMenuHost::NO_WARNING;
        const int room = region.Width() - (hasIcons ? 2 * ICON : 8);
        ZafStringData title(Text());
        int width = 0, height = 0;
        CalcTextSize(&title, width, height, display);
        if (width > room) {
            palette.font = GetFont(FONT_10);  // rather smaller than cut off
            display->SetPalette(palette);
        }
        CutText(&title, room, display);
        display->Text(region.left, region.top, region.right, region.bottom, title.Text(), -1, hzCenter, vtCenter);
        if (hasIcons)
            if (const ZafBitmapStruct* icon =
                    ReadBMPFromFile(m_warning == CYMMenuHost::ERRORS ? "warning.bmp" : "warningRed.bmp", 1))
                for (const int left : {0, 268})
                    display->Bitmap(region.left + left, region.top, *icon);
        EndDraw();
        return code;
    }

protected:
    ZafBitmapStruct* GetBgdBitmap(bool) override { return nullptr; }

private:
    CYMMenuHost::EWarning m_warning = CYMMenuHost::NO_WARNING;
};

// --- window ---

CYMWindowBase::CYMWindowBase() : CYMWindowBase(0, 0, 640, 480) { Add(m_title = new CYMDlgTitleButton); }

CYMWindowBase::CYMWindowBase(int left, int top, int width, int height) : ZafWindow(left, top, width, height)
{
    SetBackgroundColor(GetColor(COLOR_PAGE));
}

void CYMWindowBase::UpdateDlgTitle()
{
    if (m_title)
        m_title->SetText(GetDlgTitle());
}

bool CYMWindowBase::IsTitle(const ZafWindowObject& object) const { return &object == m_title; }

void CYMWindowBase::UpdateWarning()
{
    if (m_title)
        m_title->updateDisplay();
}

ZafEventType CYMWindowBase::Event(const ZafEventStruct& event)
{
    return Navigate(event.type) ? event.type : ZafWindow::Event(event);
}

ZafEventType CYMWindowBase::Draw(const ZafEventStruct&, ZafEventType code)
{
    DrawGround(*this, BeginDraw(), GetColor(COLOR_PAGE));
    EndDraw();
    return code;
}

// --- screen ---

namespace {

// The menu draws into a bitmap of its own, which is copied to the screen a few times a second.
struct Screen {
    explicit Screen(ZafScreenDisplay& display)
        : device(display.Device()), gc(uglGcCreate(device)), page(display.CreateOSBitmap(640, 480))
    {
        display.SetDrawBitmap(page.get());
        uglCursorImageGet(device, &pointer);
        uglCursorOff(device);
        under = std::make_unique<ugl_bitmap>(pointer->width, pointer->height);
    }
    Screen(const Screen&) = delete;
    Screen& operator=(const Screen&) = delete;
    ~Screen() { uglGcDestroy(gc); }

    void Copy()
    {
        int x = 0, y = 0;
        const bool isMouse = lastPs2ModeAbsolute == 0;
        const int right = pointer->width - 1, bottom = pointer->height - 1;
        uglBatchStart(gc);
        if (isMouse) {
            uglCursorPositionGet(device, &x, &y);
            uglBitmapBlt(gc, page.get(), x, y, x + right, y + bottom, under.get(), 0, 0);
            uglBitmapBlt(gc, pointer, 0, 0, right, bottom, page.get(), x, y);
        }
        uglBitmapBlt(gc, page.get(), 0, 0, 639, 479, UGL_DISPLAY, 0, 0);
        if (isMouse)
            uglBitmapBlt(gc, under.get(), 0, 0, right, bottom, page.get(), x, y);
        uglBatchEnd(gc);
    }

    ugl_device* device;
    ugl_gc* gc;
    std::unique_ptr<ugl_bitmap> page, under;
    ugl_bitmap* pointer = nullptr;
};

}  // namespace

void CYMWindowBase::UpdateGraphics()
{
    constexpr int PAUSE_TICKS = 5;
    static std::unique_ptr<Screen> screen;
    static s64 lastCopy = 0;
    if (!screen) {
        auto* real = dynamic_cast<ZafScreenDisplay*>(display);
        if (!real)
            return;
        screen = std::make_unique<Screen>(*real);
        m_bmpBuffer = screen->page.get();
    }
    if (ticksSince(lastCopy) <= PAUSE_TICKS)
        return;
    screen->Copy();
    lastCopy = ticksUp();
}
