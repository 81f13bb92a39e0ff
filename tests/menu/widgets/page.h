// A page as the menus have it, to see widgets on.
#pragma once

#include "menu/widgets/drawing.h"
#include "platform/graphics/screen.h"
#include "platform/toolkit/display.h"
#include "tests/menu/menu.h"

struct TestPage : ZafWindow {
    TestPage() : ZafWindow(0, 0, 640, 480) { SetBackgroundColor(GetColor(COLOR_PAGE)); }
    ~TestPage() override { windowManager->Subtract(this); }

    ZafEventType Draw(const ZafEventStruct&, ZafEventType code) override
    {
        BeginDraw();
        display->Bitmap(0, 0, *GetBgndBMP());
        EndDraw();
        return code;
    }
};

inline void settle(ZafApplication& application)
{
    kernel::settle();
    while (application.Pass()) {
    }
}

// Remembers the texts that are drawn while it is the toolkit's display.
class Notebook : public ZafScreenDisplay {
public:
    Notebook() : Notebook(static_cast<ZafScreenDisplay*>(ZafWindowObject::display)) {}
    ~Notebook() override { ZafWindowObject::display = m_real; }

    void Text(int left, int top, int right, int bottom, const char* text, int length, ZafHzJustify horizontal,
              ZafVtJustify vertical, int hotKey, bool fill) override
    {
        m_lines += (m_lines.empty() ? "" : "|") + (length < 0 ? std::string(text) : std::string(text, length));
        ZafScreenDisplay::Text(left, top, right, bottom, text, length, horizontal, vertical, hotKey, fill);
    }
    std::string Drawn(ZafWindowObject& object, ZafEventType code = S_REDISPLAY)
    {
        m_lines.clear();
        object.Draw(S_REDISPLAY, code);
        return m_lines;
    }

private:
    explicit Notebook(ZafScreenDisplay* real) : ZafScreenDisplay(real->Device()), m_real(real)
    {
        ZafWindowObject::display = this;
    }

    ZafScreenDisplay* m_real;
    std::string m_lines;
};
